/*
 * Checks how an edited expense is merged: the form's fields at opening are compared with those at
 * saving, and only the differences go onto the stored record. The cases run expenseFields and
 * editedRecord together, without a page.
 */
import { expect, test } from 'vitest';
import { editedRecord } from '#core/records';
import type { Expense } from '#core/types';
import { expenseFields, type ExpenseTexts } from './expense-form';

const TEXTS: ExpenseTexts = {
  date: '2026-03-02',
  amount: '110',
  category: 'Subcontractors',
  gst: '10',
  note: '',
  paidTo: 'Harbour Electrical',
  subTaxNo: '51 824 753 556',
  subAddr: '1 Lake St',
};

const PAID: Expense = { id: 'e', ...expenseFields(TEXTS), _crewBy: 'c_1', _crewNew: false };

/** The expense after somebody has changed these texts in its form. */
function edited(changed: Partial<ExpenseTexts>, stored = PAID): Expense {
  return editedRecord(
    [stored],
    PAID,
    expenseFields(TEXTS),
    expenseFields({ ...TEXTS, ...changed }),
  );
}

test('an edit changes what was typed and nothing else', () => {
  // Another device has given it its receipt and its GST since the form opened.
  const stored: Expense = { ...PAID, gst: '0', receiptUrl: 'https://images.example/1.jpg' };
  // Only the amount differs between the two readings of the form, so the stored GST of '0'
  // outlives the form's older '10'.
  expect(edited({ amount: '12.5' }, stored)).toEqual({ ...stored, amount: '12.50' });
  expect(edited({ amount: '0' }).amount).toBe('0.00');
});

test('whoever was paid stays known; tax number and address are a subcontractor’s alone', () => {
  // An emptied name is left out of the fields, which keeps the stored one; a field that is present
  // but undefined is removed.
  expect(edited({ paidTo: '' }).paidTo).toBe('Harbour Electrical');
  const materials = edited({ category: 'Materials & Supplies' });
  expect(materials).toMatchObject({ paidTo: 'Harbour Electrical', _crewBy: 'c_1' });
  expect(materials.subTaxNo).toBeUndefined();
  expect(materials.subAddr).toBeUndefined();
});
