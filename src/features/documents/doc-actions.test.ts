import { expect, test } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold } from '#data/lists';
import { DOC_ACTIONS } from './doc-actions';

function buttons(doc: Partial<Doc>, status?: Job['status']): string[] {
  const job = status && { id: 'j_1', status };
  const open = { doc: { id: 'd_1', number: '1', type: 'quote', ...doc } as Doc, job };
  return DOC_ACTIONS.filter(({ when }) => !when || when(open)).map(({ label }) =>
    typeof label === 'string' ? label : label(open),
  );
}

/** What every document offers, by the word on its send button. */
const ALWAYS = ['Preview', 'Duplicate', 'Message', '+ Expense', 'Diary', 'Edit'];

test.each<[Partial<Doc>, Job['status'] | undefined, string[]]>([
  [{ status: 'draft' }, undefined, ['Mark Sent', 'Schedule', 'Invoice', 'Email Quote']],
  [{ status: 'sent' }, undefined, ['Approved', 'Schedule', 'Invoice', 'Email Quote']],
  [{ status: 'sent' }, 'quote-pending', ['Approved', 'View Job', 'Invoice', 'Email Quote']],
  [{ status: 'approved' }, undefined, ['Schedule Job', 'Email Quote']],
  [{ status: 'approved' }, 'quote-pending', ['Schedule Job', 'View Job', 'Email Quote']],
  [{ status: 'approved' }, 'confirmed', ['View Job', 'Email Quote']],
  [
    { type: 'invoice', status: 'draft' },
    'done',
    ['Record payment', 'Mark Paid', 'Mark Sent', 'Email Invoice'],
  ],
  [{ type: 'invoice', status: 'sent' }, 'done', ['Record payment', 'Mark Paid', 'Email Invoice']],
  [{ type: 'invoice', status: 'paid' }, 'paid', ['Email Invoice']],
])('%j with a job that is %s', (doc, job, expected) => {
  const shown = buttons(doc, job);
  expect(shown.filter((label) => /Xero/.test(label))).toHaveLength(doc.type === 'invoice' ? 1 : 0);
  // What a paid one charges is settled.
  const always = ALWAYS.filter((label) => label !== '+ Expense' || doc.status !== 'paid');
  expect(shown.filter((label) => !/Xero/.test(label))).toEqual([...expected, ...always]);
});

test('a visit keeps its KM button once its quote has left the Schedule, until the drive is logged', () => {
  const visit = { visitDate: '2026-06-23', siteAddress: '2 Bay St' };
  expect(buttons({ ...visit, status: 'draft' })).not.toContain('+ Log KM');
  expect(buttons({ ...visit, status: 'sent' })).toContain('+ Log KM');
  expect(buttons({ siteAddress: '2 Bay St', status: 'sent' })).not.toContain('+ Log KM');
  hold('kms', [{ id: 'k_1', date: '2026-06-23', docId: 'd_1', cardLogged: true }]);
  expect(buttons({ ...visit, status: 'sent' })).not.toContain('+ Log KM');
});

test('an invoice of a property manager’s job names whom it goes to', () => {
  hold('jobs', [{ id: 'j_rail', railRepairId: 'r_1' }]);
  const invoice = { type: 'invoice', status: 'paid', jobId: 'j_rail' } as const;
  // Their link may have ended since.
  expect(buttons(invoice)).toContain('Email Invoice');
  hold('railConnections', [{ id: 'k_1', token: 't' }]);
  expect(buttons(invoice)).toContain('Send Invoice to PM');
  hold('railConnections', [{ id: 'k_1', token: 't', name: 'Ray & Co' }]);
  expect(buttons(invoice)).toContain('Send Invoice to Ray & Co');
  expect(buttons({ ...invoice, type: 'quote' })).toContain('Email Quote');
});
