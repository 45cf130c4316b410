/*
 * Checks which saved customer a prefill leads to, and which address is picked for somebody to
 * read. The customers are put into the shared list that the matcher searches, so a row hands over
 * nothing but the prefill. Both tables name the case first and end in plain values: an id, null
 * for nobody, or an address.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Customer } from '#core/types';
import { hold } from '#data/lists';
import { type CustomerPrefill, matchPrefillCustomer, readAddress } from './prefill-matching';

/**
 * Order matters here: the agency stands before the group whose name begins with its own, so a
 * search that took the first partial match would fail two rows.
 */
const customers: Customer[] = [
  { id: 'nameless', name: '', email: 'front@desk.example' },
  { id: 'ann', name: 'Ann', email: 'ann@gmail.com' },
  { id: 'kelby', name: 'Kelby Roofing Pty Ltd', email: 'office@kelby.example' },
  { id: 'harbour', name: 'Harbour Line' },
  { id: 'abc', name: 'ABC' },
  { id: 'li', name: '李明' },
  { id: 'agency', name: 'Bayside Property' },
  { id: 'group', name: 'Bayside Property Group Pty Ltd' },
];

beforeEach(() => {
  hold('custs', customers);
});

// Most null rows guard against a match that is too eager. "Ann Lund" holds the whole word "ann",
// but one word of a longer name isn't enough without an address from the same house.
test.each<[string, CustomerPrefill, string | null]>([
  ['the id before any name', { customerId: 'abc', customerName: 'Ann' }, 'abc'],
  ['a name in any case', { customerName: ' ANN ' }, 'ann'],
  ['part of a longer name', { customerName: 'kelby roofing' }, 'kelby'],
  ['a longer name than the saved one', { customerName: 'Harbour Line Apartments' }, 'harbour'],
  ['the whole name before a part of it', { customerName: 'Bayside Property Group' }, 'group'],
  ['the longest part', { customerName: 'Bayside Property Group Chermside' }, 'group'],
  ['a name in another script', { customerName: '李明' }, 'li'],
  ['nobody by a part of a word', { customerName: 'Joanne Reed' }, null],
  [
    'nobody by one word of their name when the address is another one',
    { customerName: 'Ann Nguyen', senderEmail: 'ann.nguyen@gmail.com' },
    null,
  ],
  ['one word of a name', { customerName: 'Ann Nguyen', senderEmail: 'ANN@gmail.com' }, 'ann'],
  ['nobody in another script', { customerName: '王' }, null],
  ['a colleague at the same firm', { senderEmail: 'jo@kelby.example' }, 'kelby'],
  ['a firm by its domain', { senderEmail: 'jo@harbourline.example' }, 'harbour'],
  ['nobody by a short name', { senderEmail: 'jo@abc.example' }, null],
  ['a known address at a mail provider', { senderEmail: 'Ann@Gmail.com' }, 'ann'],
  ['no stranger at the same mail provider', { senderEmail: 'bob@gmail.com' }, null],
  ['no first name for a fuller one', { customerName: 'Ann Lund' }, null],
  ['no other branch', { customerName: 'Kelby Tiling', senderEmail: 'jo@kelby.example' }, null],
  ['nobody by nothing', {}, null],
])('finds %s', (_what, prefill, id) => {
  expect(matchPrefillCustomer(prefill)?.id ?? null).toBe(id);
});

// Only the letters before the @ count: "No-Reply+7" becomes "noreply", while "noreplacement" lacks
// the y and passes.
test.each(['noreply@a.example', 'No-Reply+7@a.example', 'jobs.do_not_reply@a.example'])(
  'nobody reads what is sent to %s',
  (address) => {
    expect(readAddress(address, 'noreplacement@a.example')).toBe('noreplacement@a.example');
  },
);
