import { fmtShort } from '#core/days';
import { balanceDue, depositOf, dueDay, paymentsMade } from '#core/document-figures';
import { dollars } from '#core/money';
import { paymentLabel } from '#core/payment-methods';
import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import {
  askFor,
  BODY_GREY,
  box,
  GOLD,
  INK,
  MID_GREY,
  RULE_GREY,
  rule,
  type Sheet,
} from '#services/pdf-page';
import { type Colour, type Look, write } from '#services/pdf-text';
import { bankAccount } from './bank-account';

const BANK_COLUMN = 19;
const PAYID_COLUMN = 95;
const DEPOSIT_DARK: Colour = [42, 34, 16];

export function paymentsReceived(sheet: Sheet, doc: Doc): void {
  const payments = paymentsMade(doc);
  if (!payments.length) return;
  askFor(sheet, 10 + 5 * payments.length);
  const heading: Look = { size: 8.5, style: 'bold', colour: INK };
  write(sheet.pdf, 'Payments received', sheet.left, sheet.y, heading);
  sheet.y += 5;
  const look: Look = { size: 8, colour: MID_GREY };
  for (const { method, date, amount } of payments) {
    askFor(sheet, 4.5);
    write(sheet.pdf, `${paymentLabel(method)}  ${fmtShort(date)}`, sheet.left, sheet.y, look);
    write(sheet.pdf, dollars(amount), 95, sheet.y, { ...look, align: 'right' });
    sheet.y += 4.5;
  }
  sheet.y += 6;
}

export function deposit(sheet: Sheet, doc: Doc): void {
  const amount = depositOf(doc);
  if (amount === 0) return;
  askFor(sheet, 24);
  const { pdf, y, left, width } = sheet;
  box(sheet, left, y, width, 20, DEPOSIT_DARK);
  box(sheet, left, y + 8, width, 12, GOLD);
  pdf
    .setDrawColor(...GOLD)
    .setLineWidth(0.4)
    .rect(left, y, width, 20);
  write(pdf, '50% DEPOSIT REQUIRED', 19, y + 6, { size: 9, style: 'bold', colour: GOLD });
  write(pdf, `Deposit: ${dollars(amount)} required before work begins`, 19, y + 16, {
    size: 11,
    style: 'bold',
    colour: INK,
  });
  sheet.y += 28;
  if (!bankAccount().length && !BIZ.payid) return;
  askFor(sheet, 40);
  write(pdf, 'How to pay deposit', left, sheet.y, { size: 9, style: 'bold', colour: INK });
  paymentDetails(sheet, `${doc.number} deposit`);
}

export function howToPay(sheet: Sheet, doc: Doc): void {
  askFor(sheet, 55);
  sheet.y += 8;
  const { pdf, y, left } = sheet;
  write(pdf, 'How to pay', left, y, { size: 9, style: 'bold', colour: INK });
  const pair = (label: string, labelX: number, value: string, valueX: number): void => {
    write(pdf, label, labelX, y, { size: 8, colour: MID_GREY });
    write(pdf, value, valueX, y, { size: 8, style: 'bold', colour: MID_GREY, width: 27 });
  };
  pair('Invoice number: ', 50, doc.number, 77);
  pair('Due date: ', 105, fmtShort(dueDay(doc)), 123);
  pair('Balance due: ', 145, dollars(balanceDue(doc)), 170);
  paymentDetails(sheet, doc.number);
}

/** Where to pay, under a rule. What the business hasn't set leaves no label behind. */
function paymentDetails(sheet: Sheet, reference: string): void {
  const { pdf } = sheet;
  const { payid } = BIZ;
  sheet.y += 6;
  rule(sheet, sheet.y, RULE_GREY);
  sheet.y += 6;
  const heading: Look = { size: 9, style: 'bold', colour: INK };
  const label: Look = { size: 8.5, style: 'bold', colour: BODY_GREY };
  const value: Look = { size: 8.5, colour: BODY_GREY, width: 100 };
  if (payid) {
    write(pdf, 'PayID', PAYID_COLUMN, sheet.y, heading);
    write(pdf, 'Phone number:', PAYID_COLUMN, sheet.y + 5, label);
    write(pdf, payid, PAYID_COLUMN, sheet.y + 10, value);
  }
  const account = bankAccount();
  if (account.length) {
    write(pdf, 'Bank deposit', BANK_COLUMN, sheet.y, heading);
    for (const [place, [name, text]] of [...account, ['Ref#', reference]].entries()) {
      const y = sheet.y + 5 + 4.5 * place;
      write(pdf, `${name}: `, BANK_COLUMN, y, label);
      write(pdf, text, BANK_COLUMN + 14, y, { ...value, width: PAYID_COLUMN - BANK_COLUMN - 16 });
    }
  }
  sheet.y += 30;
}
