import { beforeEach, expect, test } from 'vitest';
import type { Job } from '#core/types';
import { BIZ } from '#data/business';
import { hold } from '#data/lists';
import { _omwBody, omwRecipient } from './on-my-way';

const MOBILE = '0412 345 678';

beforeEach(() => {
  hold('custs', [{ id: 'c_1', name: 'Harbour Line', phone: '(02) 9123 4567' }]);
});

test.each<[string, Partial<Job>, ReturnType<typeof omwRecipient>]>([
  [
    'the person on site',
    { siteContact: `Jo ${MOBILE}`, customerName: 'Priya', phone: '0499 999 999' },
    { num: '0412345678', name: 'Jo' },
  ],
  [
    'the customer’s phone, greeting who is on site',
    { siteContact: 'Jo', phone: MOBILE },
    { num: '0412345678', name: 'Jo' },
  ],
  ['the saved customer', { customerId: 'c_1' }, { num: '0291234567', name: 'Harbour Line' }],
  ['a number without a name', { phone: MOBILE }, { num: '0412345678', name: '' }],
  ['nobody abroad', { phone: '+44 20 7946 0000', customerId: 'c_1' }, null],
  ['nobody without a number', { siteContact: 'Jo', customerName: 'Priya' }, null],
])('the text goes to %s', (_whom, job, recipient) => {
  expect(omwRecipient({ id: 'j_1', ...job })).toEqual(recipient);
});

test('the text says who comes and where to, as far as that is known', () => {
  BIZ.name = '';
  expect(_omwBody({ num: '', name: '' }, '')).toBe('Hi there - on my way now, see you shortly.');
  BIZ.name = ' Ray’s Plumbing ';
  expect(_omwBody({ num: '', name: 'Jo' }, '2 Bay St')).toBe(
    "Hi Jo, it's Ray’s Plumbing - on my way to 2 Bay St now, see you shortly.",
  );
});
