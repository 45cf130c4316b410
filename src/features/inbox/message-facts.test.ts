/*
 * Pins down when an AI rewrite may take the place of what somebody typed. Pairs of texts go
 * through the comparison of facts, which runs one way: what the typed text says must turn up in
 * the rewrite. Single replies then go through the check that tells talk about the message from the
 * message itself.
 */
import { expect, test } from 'vitest';
import { _polishFactsIntact, _polishIsMeta } from './message-facts';

test.each([
  [
    'can do monday the 8th at 8am, $1,450 inc gst',
    'Can do Monday the 8th at 8am. $1450 including GST.',
  ],
  ['be there tues 10.30', "I'll be there Tuesday at 10:30."],
  ['weds or thurs arvo', 'Wednesday or Thursday afternoon.'],
  ['about $ 50 each', 'About $50 each.'],
])('a rewrite of "%s" keeps its facts', (before, after) => {
  expect(_polishFactsIntact(before, after)).toBe(true);
});

// A fact is used up once it's matched, so two 4s need two 4s. Times count as written: '8:00' isn't
// '8'. 'maybe' yields the month 'may', which 'Perhaps' lacks.
test.each([
  ['can do monday 8am', 'I can do Monday at 9am.'],
  ['can do monday 8am', 'I can do Monday at 8:00am.'],
  ['be there at 8am', 'I will be there at 8pm.'],
  ['that is $1,450', 'That is $1,540.'],
  ['unit 4 then unit 4 again', 'Unit 4, twice.'],
  ['see you tues', 'See you Thursday.'],
  ['start 3 feb', 'We start on 3 March.'],
  ['maybe thursday arvo', 'Perhaps Thursday afternoon.'],
])('a rewrite of "%s" that says "%s" has lost one', (before, after) => {
  expect(_polishFactsIntact(before, after)).toBe(false);
});

// An opening such as 'I’d be happy to' needs a word about the task near it: 'help with that' makes
// it meta, 'come on Monday' doesn't.
test.each([
  ["Sorry, I can't rewrite this because it isn't a message.", true],
  ['I’d be happy to help with that! What should it say?', true],
  ['It looks like this is a draft.', true],
  ['Could you provide the customer’s name?', true],
  ['This appears to be an internal note.', true],
  ['Hi Sam, the tap is *fixed*.', true],
  ['Sorry about the delay yesterday. I can come at 8am.', false],
  ['I cannot get access to the unit before Tuesday.', false],
  ['I’d be happy to come on Monday.', false],
  ['I’ll provide the actual price once I’ve seen the roof.', false],
])('"%s" is about the message: %s', (reply, isMeta) => {
  expect(_polishIsMeta(reply, 'tap is fixed')).toBe(isMeta);
});

test('emphasis counts as writing where the person used it', () => {
  expect(_polishIsMeta('The tap is *fixed*.', 'tap is *fixed*')).toBe(false);
});
