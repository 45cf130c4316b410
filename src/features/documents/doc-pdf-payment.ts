import { fmtShort } from '#core/days';
import { docTotal } from '#core/money';
import { toNumber } from '#core/numbers';
import { paymentLabel } from '#core/payment-methods';
import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import { balanceDue, dollars, dueDay } from './doc-figures';
import {
  askFor,
  BODY_GREY,
  box,
  DEPOSIT_DARK,
  GOLD,
  INK,
  LEFT,
  MID_GREY,
  RULE_GREY,
  rule,
  WIDTH,
  type Sheet,
} from './doc-pdf-page';
import { write, type Look } from './doc-pdf-text';

const BANK_COLUMN = 19;
const PAYID_COLUMN = 95;

export function paymentsReceived(sheet: Sheet, doc: Doc): void {
  const payments = doc.payments ?? [];
  if (!payments.length) return;
  askFor(sheet, 10 + 5 * payments.length);
  write(sheet.pdf, 'Payments received', LEFT, sheet.y, { size: 8.5, style: 'bold', colour: INK });
  sheet.y += 5;
  const look: Look = { size: 8, colour: MID_GREY };
  for (const { method, date, amount } of payments) {
    askFor(sheet, 4.5);
    write(sheet.pdf, `${paymentLabel(method)}  ${fmtShort(date)}`, LEFT, sheet.y, look);
    write(sheet.pdf, dollars(toNumber(amount)), 95, sheet.y, { ...look, align: 'right' });
    sheet.y += 4.5;
  }
  sheet.y += 6;
}

export function deposit(sheet: Sheet, doc: Doc): void {
  const amount = toNumber(doc.depositAmount);
  if (!doc.depositRequired || amount === 0) return;
  askFor(sheet, 24);
  const { pdf, y } = sheet;
  box(sheet, LEFT, y, WIDTH, 20, DEPOSIT_DARK);
  box(sheet, LEFT, y + 8, WIDTH, 12, GOLD);
  pdf
    .setDrawColor(...GOLD)
    .setLineWidth(0.4)
    .rect(LEFT, y, WIDTH, 20);
  write(pdf, '50% DEPOSIT REQUIRED', 19, y + 6, { size: 9, style: 'bold', colour: GOLD });
  write(pdf, `Deposit: ${dollars(amount)} required before work begins`, 19, y + 16, {
    size: 11,
    style: 'bold',
    colour: INK,
  });
  sheet.y += 28;
  askFor(sheet, 40);
  write(pdf, 'How to pay deposit', LEFT, sheet.y, { size: 9, style: 'bold', colour: INK });
  paymentDetails(sheet, `${doc.number} deposit`);
}

export function howToPay(sheet: Sheet, doc: Doc): void {
  askFor(sheet, 55);
  sheet.y += 8;
  const { pdf, y } = sheet;
  write(pdf, 'How to pay', LEFT, y, { size: 9, style: 'bold', colour: INK });
  const pair = (label: string, labelX: number, value: string, valueX: number): void => {
    write(pdf, label, labelX, y, { size: 8, colour: MID_GREY });
    write(pdf, value, valueX, y, { size: 8, style: 'bold', colour: MID_GREY, width: 27 });
  };
  pair('Invoice number: ', 50, doc.number, 77);
  pair('Due date: ', 105, fmtShort(dueDay(doc)), 123);
  pair('Balance due: ', 145, dollars(balanceDue(doc, docTotal(doc))), 170);
  paymentDetails(sheet, doc.number);
}

/** Where to pay, under a rule. */
function paymentDetails(sheet: Sheet, reference: string): void {
  sheet.y += 6;
  rule(sheet, sheet.y, RULE_GREY);
  sheet.y += 6;
  const heading: Look = { size: 9, style: 'bold', colour: INK };
  write(sheet.pdf, 'Bank deposit', BANK_COLUMN, sheet.y, heading);
  write(sheet.pdf, 'PayID', PAYID_COLUMN, sheet.y, heading);
  sheet.y += 5;
  bankLine(sheet, 'Bank: ', BIZ.bank, 33);
  write(sheet.pdf, 'Phone number:', PAYID_COLUMN, sheet.y, {
    ...heading,
    size: 8.5,
    colour: BODY_GREY,
  });
  sheet.y += 5;
  bankLine(sheet, 'Name: ', BIZ.accName, 35);
  write(sheet.pdf, BIZ.payid, PAYID_COLUMN, sheet.y, { size: 8.5, colour: BODY_GREY, width: 100 });
  sheet.y += 8;
  for (const [label, value, x] of [
    ['BSB: ', BIZ.bsb, 31],
    ['AC#: ', BIZ.acc, 31],
    ['Ref#: ', reference, 33],
  ] as const) {
    bankLine(sheet, label, value, x);
    sheet.y += 4;
  }
}

function bankLine({ pdf, y }: Sheet, label: string, value: string, valueX: number): void {
  write(pdf, label, BANK_COLUMN, y, { size: 8.5, style: 'bold', colour: BODY_GREY });
  const width = PAYID_COLUMN - 2 - valueX;
  write(pdf, value, valueX, y, { size: 8.5, colour: BODY_GREY, width });
}
