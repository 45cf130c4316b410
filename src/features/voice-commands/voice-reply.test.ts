/*
 * Checks the two steps that turn the text of an AI's answer into an intent: finding the JSON
 * within whatever surrounds it, then reading each detail as the kind it has to be. Anything
 * unusable must become null, 'other' or nothing at all, and never an exception.
 */
import { expect, test } from 'vitest';
import { _voiceExtractJson, readVoiceIntent } from './voice-reply';

// “{here}” is balanced but no JSON, so the search goes on from the next brace. In the cut-off text
// the depth never returns to 0, and nothing is parsed.
test.each<[string, string, unknown]>([
  ['plain', '{"intent":"other"}', { intent: 'other' }],
  ['in prose', 'Sure {here}:\n```json\n{"a":{"b":1}}\n```\nHope it helps :}', { a: { b: 1 } }],
  ['within what is none', '{not json {"a":1} }', { a: 1 }],
  ['with brackets and quotes in a text', '{"a":"he said \\"}\\" {"}', { a: 'he said "}" {' }],
  ['cut off', '{"a":1', null],
  ['missing', 'I can’t help with that.', null],
])('finds the object: %s', (_, text, found) => {
  expect(_voiceExtractJson(text)).toEqual(found);
});

test('finds a list, whatever braces are around it', () => {
  expect(_voiceExtractJson('{ [gists] follow: ["tap","gutter"] }', true)).toEqual([
    'tap',
    'gutter',
  ]);
});

test('takes each detail for what it has to be', () => {
  // 2026 has no 30th of February, whereas 2028 is a leap year and keeps its 29th. “yes” is no
  // boolean, so it doesn't count as consent to send.
  const answer = {
    intent: 'create_quote',
    fields: {
      customerName: ' Mary ',
      phone: 412345678,
      address: '',
      price: '$1,250.50',
      amount: 'a lot',
      sendIt: 'yes',
      gstFree: true,
      duration: '2 hours',
      date: '2026-02-30',
      visitDate: '2028-02-29',
      visitTime: '9:00',
      time: 'the arvo',
      lineItems: [{ desc: 'Gutter', qty: '12', price: { of: 1 } }, 'tap', null],
      password: 'x',
    },
    confidence: { customerName: 'low', price: 'high', phone: 7 },
  };
  // A detail that was given but can't be read is null; an unknown one such as `password` is
  // dropped altogether.
  expect(readVoiceIntent(answer)).toEqual({
    intent: 'create_quote',
    fields: {
      customerName: 'Mary',
      phone: '412345678',
      address: null,
      price: 1250.5,
      amount: null,
      sendIt: null,
      gstFree: true,
      duration: '2 hours',
      date: null,
      visitDate: '2028-02-29',
      visitTime: '09:00',
      time: null,
      lineItems: [
        { desc: 'Gutter', qty: 12, price: null, basePrice: null, markupPct: null, vl: null },
      ],
    },
    confidence: { customerName: 'low', price: 'high' },
  });
  // A list isn't accepted as the fields, and a missing confidence becomes an empty object.
  expect(readVoiceIntent({ intent: 'order_pizza', fields: [] })).toEqual({
    intent: 'other',
    fields: null,
    confidence: {},
  });
});
