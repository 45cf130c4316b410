/*
 * Checks which customer or saved item a spoken name finds, and which names must find none. Both
 * lists are held anew before each test, and two tests then put a smaller customer list in place.
 * The order of the names matters: some rows expect the first of several that fit, others expect
 * nothing because several do.
 */
import { beforeEach, expect, test } from 'vitest';
import { hold } from '#data/lists';
import { _voiceMatchClient, _voiceProdMatch, _voiceSoundex } from './voice-names';

beforeEach(() => {
  // “Pat O’Connor Homes” stands before “Pat O’Connor”, so only the check for a whole name can pick
  // the second.
  const names = [
    'Ann',
    'Jane Brown',
    'John Smith',
    'Smith & Sons Plumbing',
    'Nite Owl Cafe',
    'Jo',
    'Dave O’Brien',
    'Mary Smith',
    'Harbor View Strata Management',
    'Pat O’Connor Homes',
    'Pat O’Connor',
    'Tom Walsh',
    'Mr & Mrs Walsh',
  ];
  hold(
    'custs',
    names.map((name, at) => ({ id: `c${at}`, name })),
  );
  // “Tap” precedes “Tap washer”, so the longer match has to win by its words, not its place. “★★★”
  // has no words, and “!!” must not equal it as one empty text equals another.
  const items = [
    'Labour per hour',
    'Pailings',
    '20 mm copper pipe',
    '190x45 treated pine',
    '10 amp power point',
    'Tap',
    'Tap washer',
    'Labour after hours',
    '★★★',
  ];
  hold(
    'prods',
    items.map((desc, at) => ({ id: `p${at}`, desc, price: 10 + at })),
  );
});

test.each([
  ['mary smith', 'Mary Smith'],
  // The first one in the book that holds the word
  ['Smith', 'John Smith'],
  ['Jo from the corner shop', 'Jo'],
  ['Night Owl Café', 'Nite Owl Cafe'],
  ['Night Owl', 'Nite Owl Cafe'],
  ['Harbour View', 'Harbor View Strata Management'],
  ['Dave Obrien', 'Dave O’Brien'],
  ['Pat Oconnor', 'Pat O’Connor'],
  ['Marie Smyth', 'Mary Smith'],
  ['O Brien', 'Dave O’Brien'],
  ['Mr Walsh', 'Mr & Mrs Walsh'],
  // Any Smith may be a Mrs.
  ['Mrs Smith', undefined],
  ['Mrs Mary Smith', 'Mary Smith'],
  ['Mr and Mrs O’Brien', 'Dave O’Brien'],
  // A part of a word is another name.
  ['Leanne', undefined],
  ['Jim', undefined],
  ['Annabel Lee', undefined],
  ['Susan Smith', undefined],
  // One sound makes another name: they're new customers.
  ['Gary', undefined],
  ['Tim', undefined],
  ['', undefined],
])('the customer who is heard as “%s” is %s', (spoken, name) => {
  // “Mrs Smith” loses its title and fits three Smiths, which is vague and gives null; plain
  // “Smith” isn't vague and takes the first.
  expect(_voiceMatchClient(spoken)?.name).toBe(name);
});

test('Joanne isn’t Ann', () => {
  // With one customer only, null can't come from a tie.
  hold('custs', [{ id: 'c1', name: 'Ann' }]);
  expect(_voiceMatchClient('Joanne')).toBeNull();
  expect(_voiceMatchClient('Anne')?.name).toBe('Ann');
});

test.each([
  ['Jo', 'Joanne Reid'],
  ['Al', 'Alan Park'],
  ['Ed Lee', 'Edward Lee'],
  ['Ed Park', undefined],
  // Either of them
  ['Ma', undefined],
  ['Dr', undefined],
])('two letters of a first name: “%s” is %s', (spoken, name) => {
  // Mary and Matt both fit “Ma”, so neither is taken. “Dr” is dropped as a title and doesn't find
  // Drew.
  const names = ['Joanne Reid', 'Alan Park', 'Edward Lee', 'Mary Walsh', 'Matt Hall', 'Drew Hall'];
  hold(
    'custs',
    names.map((name, at) => ({ id: `c${at}`, name })),
  );
  expect(_voiceMatchClient(spoken)?.name).toBe(name);
});

test.each([
  ['labour, per hour', 'Labour per hour'],
  ['labour', 'Labour per hour'],
  ['Labor', 'Labour per hour'],
  ['palings', 'Pailings'],
  ['taps', 'Tap'],
  ['replace kitchen tap', 'Tap'],
  // The one that has most of the words
  ['tap washers', 'Tap washer'],
  ['new tap washer fitted', 'Tap washer'],
  ['after hours labour', 'Labour after hours'],
  ['190 by 45 treated pine', '190x45 treated pine'],
  ['copper pipe', '20 mm copper pipe'],
  // Other goods, one letter or digit away
  ['25 mm copper pipe', undefined],
  ['140x45 treated pine', undefined],
  ['15 amp power point', undefined],
  ['tape', undefined],
  ['!!', undefined],
])('the saved item that is heard as “%s” is %s', (spoken, desc) => {
  // Words with digits must be equal once “by” is written as “x”, so 140x45 never gets the price of
  // 190x45.
  expect(_voiceProdMatch(spoken)?.desc).toBe(desc);
});

test('words that sound the same share a code', () => {
  const codes = ['night', 'nite', 'harbour', 'harbor', 'scar', 'cent', 'sent', 'Ashcraft', '42'];
  // “cent” and “sent” differ in the first letter alone, which soundsLike leaves out. In “Ashcraft”
  // the h doesn't part s and c, so their shared 2 is written once: a261.
  expect(codes.map(_voiceSoundex)).toEqual([
    'n300',
    'n300',
    'h616',
    'h616',
    's600',
    'c530',
    's530',
    'a261',
    '',
  ]);
});
