/*
 * Checks both halves of reading a work order: getting one JSON object out of the AI's reply, and
 * turning that answer into a prefill with the right customer. The second half depends on the
 * customers held in the lists, so they are set before each test and some tests replace them. The
 * AI itself is mocked.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { WorkOrderAnswer, WorkOrderPrefill } from '#core/work-order';
import { hold } from '#data/lists';
import { _aiProxy } from '#services/ai';
import { _woPrefillFromAI, readWorkOrder } from './scan-answer';

vi.mock('#services/ai', async (original) => ({
  ...(await original<object>()),
  _aiProxy: vi.fn(),
}));

beforeEach(() => {
  hold('custs', [
    { id: 'c_1', name: 'Body Corporate for Bay Towers', email: 'bay@example.com', phone: '07 1' },
    { id: 'c_2', name: 'Lund Realty', email: 'desk@lund.example' },
  ]);
});

// Only the fields named in a row are compared. In the first one the tenant's number goes into the
// site contact alone, while `phone` stays empty because the answer has no general number.
test.each<[string, WorkOrderAnswer, Partial<WorkOrderPrefill>]>([
  [
    'the tenant’s phone never becomes the customer’s',
    { tenant: 'Mia', tenant_phone: '0491 570 157', order_no: '77', details: 'Fix it' },
    { siteContact: 'Mia — 0491 570 157', phone: '', notes: 'Work Order #77\nFix it' },
  ],
  [
    'without a tenant whoever gives access is on site',
    { contact: 'Joe', phone: '0491 570 158', tenant: null },
    { siteContact: 'Joe — 0491 570 158', phone: '0491 570 158' },
  ],
  [
    'the customer that the document names beats the sender',
    { customer: 'Bay Towers', address: '1 Bay St' },
    { customerId: 'c_1', custEmail: 'bay@example.com', clientPhone: '07 1', address: '1 Bay St' },
  ],
  [
    'with nobody known in the document the sender tells',
    { customer: null },
    { customerId: 'c_2', from: 'Lund Realty' },
  ],
])('%s', (_rule, answer, expected) => {
  expect(_woPrefillFromAI(answer, '', 'desk@lund.example')).toMatchObject(expected);
});

// With 'Sea Views' as the customer, the sender's address is recognised as the tenant's and
// dropped, so the stored Elif isn't matched. With no customer named, the address stays and finds
// her.
test('the tenant who passes the agency’s order on isn’t the customer, whoever asks for work is', () => {
  hold('custs', [{ id: 'c_3', name: 'Elif Demir', email: 'elif.d@gmail.com' }]);
  const answer = { customer: 'Sea Views', tenant: 'Elif Demir', details: 'Ring Elif Demir' };
  const read = (customer: string | null) =>
    _woPrefillFromAI({ ...answer, customer }, 'From Elif Demir', 'elif.d@gmail.com');
  expect(read('Sea Views')).toMatchObject({ customerId: '', from: 'Sea Views', senderEmail: '' });
  expect(read(null)).toMatchObject({ customerId: 'c_3', from: 'Elif Demir' });
});

// 'Ms Elif Demir' and 'Elif Demir' count as one person, so an order from a business loses its
// customer and the sender decides: Lund Realty, or nobody for an unknown business. From her own
// address she remains the customer.
test('whom an agency’s order names as the customer and as the tenant is the tenant', () => {
  hold('custs', [
    { id: 'c_2', name: 'Lund Realty', email: 'desk@lund.example' },
    { id: 'c_3', name: 'Elif Demir', email: 'elif.d@gmail.com' },
  ]);
  const answer = { customer: 'Elif Demir', tenant: 'Ms Elif Demir', phone: '0491 570 158' };
  const read = (sender: string) => _woPrefillFromAI(answer, 'For Elif Demir', sender);
  expect(read('jo@lund.example')).toMatchObject({ customerId: 'c_2', from: 'Lund Realty' });
  expect(read('jo@else.example')).toMatchObject({ customerId: '', from: '' });
  expect(read('elif.d@gmail.com')).toMatchObject({ customerId: 'c_3', from: 'Elif Demir' });
});

// The JSON is cut from the first brace to the last, which drops the fence and the chatter. Two
// objects in a row make one cut that doesn't parse, so neither is picked.
test.each<[string, object | string]>([
  ['Here: ```json\n{"work":"Fix\\ntap"}\n``` done', { answer: { work: 'Fix\ntap' } }],
  ['{"work":"Fix tap"} {"work":"Hang door"}', 'Could not read this document'],
  ['It is too dark.', 'Could not read this document'],
])('of "%s" it reads %j', async (text, expected) => {
  vi.mocked(_aiProxy).mockResolvedValueOnce({ content: [{ type: 'text', text }] });
  // Turning a failure into its message lets one comparison cover answers and errors alike.
  const reading = readWorkOrder({ type: 'text', text: '' }).catch(
    (failure: Error) => failure.message,
  );
  expect(await reading).toEqual(expected);
});
