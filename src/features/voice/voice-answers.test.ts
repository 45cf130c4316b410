import { describe, expect, test } from 'vitest';
import { _voiceHybridWord, _voiceParseSaveConfirm, _voiceParseYesNo } from './voice-answers';
import { voice } from './voice-session';
import { _VOICE_TOK, _voiceEditDist, _voiceMintToken, _voiceTokenMatch } from './voice-token';

test.each([
  // heard, yes or no, save or not, draft or discard
  ['', null, null, null],
  ['…!', null, null, null],
  ['yeah', true, true, null],
  ['SEND IT!', true, null, null],
  ['yes no', false, false, 'discard'],
  ['not yet', false, false, null],
  ['later', false, null, null],
  ['keep it', null, null, 'save'],
  ['save, no', false, false, 'discard'],
  ['nowhere near goodness', null, null, null],
  ['Don’t send it', false, false, null],
  ['Don’t save it', false, false, 'discard'],
  ['do not keep it', false, false, 'discard'],
  ['save it, don’t send it', false, false, 'save'],
  ['save and send', true, true, null],
  ['don’t scrap it', false, false, null],
  ["don't", false, false, null],
  // A second thought without a no decides nothing.
  ['yes, wait', null, null, null],
  ['yeah, hold on', null, null, null],
  ['yep, cancel', null, null, null],
  ['save it, hang on', null, null, null],
  ['yes, no, wait', false, false, 'discard'],
  ['okay, scrap it', null, null, 'discard'],
  ['wait, keep it', null, false, 'save'],
])('“%s” answers', (heard, yesNo, save, draft) => {
  expect(_voiceParseYesNo(heard)).toBe(yesNo);
  expect(_voiceParseSaveConfirm(heard)).toBe(save);
  expect(_voiceHybridWord(heard)).toBe(draft);
});

describe('the two words', () => {
  test.each([
    ['meadow hammer', true],
    ['it was hammer, meadow', true],
    ['meadows 2 hammers', true],
    ['medow hamer', true],
    ['meadowhammer', true],
    ['the meadohamer', true],
    ['mead hamm', true],
    ['meadow', false],
    ['yes send it', false],
    ['ham mea', false],
  ])('“%s”: %s', (heard, matches) => {
    voice._voiceToken = { a: 'MEADOW', b: 'HAMMER', expiresAt: 0 };
    expect(_voiceTokenMatch(heard)).toBe(matches);
    voice._voiceToken = null;
    expect(_voiceTokenMatch(heard)).toBe(false);
  });

  test('no word is like another or like a command, and a pair never repeats one', () => {
    const commands = 'yes no done cancel save create send stop discard'.split(' ');
    for (const [index, word] of _VOICE_TOK.entries()) {
      const others = [...commands, ..._VOICE_TOK.slice(index + 1)];
      for (const other of others) {
        expect(_voiceEditDist(word.toLowerCase(), other.toLowerCase())).toBeGreaterThan(2);
      }
    }
    const pairs = new Set<string>();
    for (let count = 0; count < 8000; count++) {
      const { a, b } = _voiceMintToken();
      expect(a).not.toBe(b);
      pairs.add(`${a} ${b}`);
    }
    expect(pairs.size).toBe(380);
  });
});
