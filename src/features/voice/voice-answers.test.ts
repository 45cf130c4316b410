/*
 * Runs lists of spoken phrases through readAnswer, saysToSend and the two-word match, and compares
 * each result with a fixed one. The first table asks a question that takes every kind of answer,
 * so it tests the reading alone; the test after it narrows the question to one answer. The match
 * goes through the shared voice object, so its rows set a pair there and clear it again. The last
 * test checks the word list itself and the pairs drawn from it.
 */
import { describe, expect, test } from 'vitest';
import { readAnswer, saysToSend } from './voice-answers';
import { voice } from './voice-session';
import { _VOICE_TOK, _voiceEditDist, _voiceMintToken, _voiceTokenMatch } from './voice-token';

/** A question that takes everything, and says which it was. */
const TAKES = {
  yes: 'yes',
  no: 'no',
  save: 'save',
  send: 'send',
  drop: 'drop',
  another: 'another',
  later: 'later',
  fine: 'fine',
} as const;

// Each row holds one result and the texts that must give it. The last meaning decides, but can't
// take a refusal back: “yeah, nah” is a yes, then a no, and reads as no; “nah, yeah” gives
// “unclear”. “don’t send it, save it” reads as save, since naming something else after a refusal
// is allowed.
test.each<[ReturnType<typeof readAnswer>, string[]]>([
  [
    'yes',
    [
      'yes',
      'Yeah mate',
      'um, yep',
      'yeah, no worries',
      'No worries!',
      'no dramas',
      'no problem',
      'too easy',
      'yeah, she’ll be right',
      'yep, that’s right',
      'yeah all good',
      'yeah, alright',
      'yep, that’ll do mate',
      'ok, do it',
      'righto then',
      'yeah go on',
      'Yes please',
      'oh yeah, for sure mate',
    ],
  ],
  [
    'no',
    [
      'no',
      'Nup',
      'yeah, nah',
      'yeah nah mate',
      'nah, leave it',
      'nah, she’ll be right',
      'nah, all good',
      'nah, that’s fine',
      'nah, don’t worry about it',
      'yep, nope',
      'no don’t',
      'Don’t',
      'no thanks mate',
      'no good',
    ],
  ],
  [
    'save',
    [
      'save it',
      'no, save it as a draft',
      'nah just leave it as a draft',
      'draft',
      'save it, yeah',
      'yep, lock it in',
      'don’t send it, save it',
      'keep them all as drafts',
      'save it for later, thanks',
    ],
  ],
  ['send', ['send it', 'yes, send it', 'SEND IT!', 'send them off', 'send it, yeah']],
  [
    'drop',
    [
      'cancel',
      'discard that',
      'okay, scrap it',
      'scrap the draft',
      'no, bin it mate',
      'Don’t save it',
      'do not keep it',
      'no invoice',
      'that’s wrong',
      'forget about it',
    ],
  ],
  ['another', ['find another', 'no, find another one', 'yes, a different one', 'another time']],
  ['later', ['don’t send it', 'no, don’t send it yet', 'not yet', 'maybe later']],
  [
    'fine',
    ['that’s right', 'beauty', 'all good', 'All good, mate', 'go', 'right', 'it’s done', 'good.'],
  ],
  // There is an answer in it, and more.
  [
    'unclear',
    [
      'Yeah, but only a grand',
      'yeah, Thursday',
      'nah, yeah',
      'nah, no worries',
      'no, send it',
      'cancel, yeah',
      'yes, wait',
      'yep, hang on',
      'don’t scrap it',
      'yeah, turn right',
      'yeah, make it two',
      'no not that one, the other one',
      'say yes to save it or no',
      'yes and ring Dave',
    ],
  ],
  // It goes on listening.
  [
    null,
    [
      '',
      '…!',
      'um',
      'mate',
      'leave it',
      'she’ll be right',
      'turn right',
      'go back',
      'keep right',
      'at the roundabout, go straight',
      'right, mate',
      'that’s a good song',
      'good on ya',
      'save and send',
      'send it to another client',
      'Book Dave in for Friday',
      'nowhere near goodness',
      'what’s that?',
    ],
  ],
])('%s is what is meant by %j', (answer, texts) => {
  // Collecting the misread texts and comparing them with an empty list names every wrong one in a
  // row at once, where a loop of expectations would stop at the first.
  expect(texts.filter((text) => readAnswer(text, TAKES) !== answer)).toEqual([]);
});

test('what a question doesn’t take is no answer to it', () => {
  const takes = { save: 'save' } as const;
  // “yes” is an answer even where the question has no use for it, so it gives “unclear”. “all
  // good” is only a weak yes and gives null, as noise does.
  expect(['save it', 'yes', 'all good'].map((text) => readAnswer(text, takes))).toEqual([
    'save',
    'unclear',
    null,
  ]);
});

// False needs a refusal joined to the sending by nothing but filler words. “don’t forget the skip,
// and send it” has “forget” in between, so the refusal doesn't reach “send” and the result is
// true. Null means that sending isn't mentioned.
test.each([
  ['quote Mary for the gutter and email it', true],
  ['invoice the lot, don’t send them yet', false],
  ['quote Mary, I do not want to send it', false],
  ['quote Mary without sending it', false],
  ['don’t forget the skip, and send it', true],
  ['quote Mary for the gutter', null],
])('“%s” asks to send: %s', (request, sends) => {
  expect(saysToSend(request)).toBe(sends);
});

describe('the two words', () => {
  // The words may come in either order, with others around them, misspelt, run together or cut to
  // four letters. One of them alone isn't enough, nor are three letters of each.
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
    // The pair is in capitals and the texts aren't, so the match must not depend on case.
    voice._voiceToken = { a: 'MEADOW', b: 'HAMMER', expiresAt: 0 };
    expect(_voiceTokenMatch(heard)).toBe(matches);
    // Without a pair nothing may match, not even the words that have just done so.
    voice._voiceToken = null;
    expect(_voiceTokenMatch(heard)).toBe(false);
  });

  test('no word is like another or like a command, and a pair never repeats one', () => {
    const commands = 'yes no done cancel save create send stop discard'.split(' ');
    for (const [index, word] of _VOICE_TOK.entries()) {
      // Slicing from the next index compares each two words once, and keeps a word from being
      // compared with itself, which would give a distance of 0.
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
    // 380 is 20 × 19: ordered pairs of twenty different words, “A B” and “B A” counted apart. With
    // even draws, 8000 of them give each pair about 21 hits, so a missing one is very unlikely to
    // be chance.
    expect(pairs.size).toBe(380);
  });
});
