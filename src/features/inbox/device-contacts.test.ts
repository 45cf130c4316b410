/*
 * Runs pickContact against a stubbed address book and a document whose fields are plain objects,
 * so no browser is needed. Fields and globals are laid out anew before each test; a test then
 * changes one of them, picks, and compares the fields' values and the last message shown.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PhoneContact } from '#platform/phone-plugins';
import { toast } from '#ui/message-bar';
import { pickContact } from './device-contacts';

/**
 * It has both a name and a company, and two phones, so the tests show which one is taken.
 */
const contact: PhoneContact = {
  name: 'Ray Nolan',
  company: 'Nolan Strata',
  phones: ['+61 (7) 5550-1400', '0400 000 000'],
  emails: ['ray@example.com'],
  addresses: [{ street: '1 Bay St', city: 'Bardon', postcode: '4065' }],
};
/**
 * The first check isn't granted and the request is, so a plain pick goes through both steps.
 */
const book = {
  checkPermissions: vi.fn(async () => ({ contacts: 'prompt' })),
  requestPermissions: vi.fn(async () => ({ contacts: 'granted' })),
  pick: vi.fn(async (): Promise<PhoneContact | null> => contact),
};
let fields: Record<string, { value: string; dispatchEvent: () => void }>;

beforeEach(() => {
  vi.clearAllMocks();
  const field = (value: string) => ({ value, dispatchEvent: () => {} });
  fields = { phone: field('0'), name: field(''), email: field('typed@example.com') };
  vi.stubGlobal('document', { getElementById: (id: string) => fields[id] ?? null });
  vi.stubGlobal('navigator', {});
  vi.stubGlobal('phoneBridge', { Plugins: { Contacts: book } });
});

function texts(): string[] {
  return Object.values(fields).map(({ value }) => value);
}

test('a contact replaces the phone and fills what is empty', async () => {
  await pickContact('phone', 'name', 'email', 'address');
  expect(texts()).toEqual(['+61755501400', 'Nolan Strata', 'typed@example.com']);
  // The first pick ran without an address field and simply skipped it.
  fields.address = { value: '', dispatchEvent: () => {} };
  await pickContact('phone', 'name', 'email', 'address');
  expect(fields.address.value).toBe('1 Bay St, Bardon 4065');
  expect(toast).toHaveBeenLastCalledWith('Contact loaded ✓');
});

test('the browser’s picker does where the phone has no other', async () => {
  const select = vi.fn(async () => [{ name: ['Ray'], tel: ['(07) 5550 1400'], email: [] }]);
  vi.stubGlobal('phoneBridge', undefined);
  vi.stubGlobal('navigator', { contacts: { select } });
  await pickContact('phone', 'name');
  // Only spaces go from the browser's number, so its brackets stay.
  expect(texts().slice(0, 2)).toEqual(['(07)55501400', 'Ray']);
});

test.each<[string, () => void, string | undefined]>([
  [
    'a refused permission',
    () => book.requestPermissions.mockResolvedValueOnce({ contacts: 'denied' }),
    'Contacts permission needed — type manually',
  ],
  ['going back', () => book.pick.mockResolvedValueOnce(null), undefined],
  [
    'a failure',
    () => book.pick.mockRejectedValueOnce(new Error('no address book')),
    'Contacts error: no address book',
  ],
  [
    'a device without contacts',
    () => vi.stubGlobal('phoneBridge', undefined),
    'Contacts not available — type manually',
  ],
])('%s leaves the form as it is', async (_what, arrange, message) => {
  arrange();
  await pickContact('phone', 'name', 'email');
  expect(texts()).toEqual(['0', '', 'typed@example.com']);
  // Going back shows no message: the calls were cleared beforehand, so there is no last one.
  expect(vi.mocked(toast).mock.lastCall?.[0]).toBe(message);
});
