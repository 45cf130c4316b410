import { fmtShort } from '#core/days';
import { dueDay, isPaidInvoice, owingOn } from '#core/document-figures';
import { gstLabel, scopeOf } from '#core/document-lines';
import { type Markup, markup, type MarkupValue } from '#core/markup';
import { dollars, lineTotal } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Doc, LineItem } from '#core/types';
import {
  AMBER_TINT,
  CAPITALS,
  GOLD,
  GOLD_TEXT,
  GREEN,
  GREEN_TINT,
  GREY,
  HAIRLINE,
  INK,
  pair,
  paragraphs,
  RED,
  row,
  table,
  WARM_TINT,
} from '#services/mail-parts';

interface Amounts {
  subtotal: number;
  gst: number;
  total: number;
}

const CELL = 'padding:12px 16px;font-size:15px;line-height:1.5';

/** What is charged for: the priced lines, or the scope of a bundle; then the totals. */
export function linesTable(doc: Doc, amounts: Amounts): Markup {
  const priced = doc.type === 'invoice' ? 'Invoice Items' : 'Scope & Pricing';
  const heading = doc.bundle ? 'Scope of Work' : priced;
  return table(
    [
      row(heading, `${CELL};background:${INK};color:${GOLD};font-size:13px;${CAPITALS}`),
      doc.bundle ? scopeOfWork(doc) : (doc.items ?? []).map(pricedLine),
      totals(doc, amounts),
    ],
    `border:${HAIRLINE};border-radius:8px;overflow:hidden`,
  );
}

function pricedLine(item: LineItem): Markup {
  const strip = pair(
    `${toNumber(item.qty)} × ${item.unit || 'item'}`,
    dollars(lineTotal(item)),
    `font-size:12px;color:${GREY};text-transform:uppercase`,
    `font-size:15px;font-weight:bold;color:${INK}`,
  );
  return work([paragraphs(item.desc), strip]);
}

function scopeOfWork(doc: Doc): Markup[] {
  return scopeOf(doc).map((text) => work(paragraphs(text)));
}

function work(content: MarkupValue): Markup {
  return row(content, `${CELL};border-bottom:${HAIRLINE}`);
}

function totals(doc: Doc, { subtotal, gst, total }: Amounts): Markup[] {
  const amount = doc.bundle ? runOnRow : pairRow;
  const rows: Markup[] = [];
  if (!doc.bundle) rows.push(pairRow('Subtotal', dollars(subtotal), CELL));
  if (gst > 0) {
    rows.push(
      doc.bundle
        ? row(`${gstLabel(doc)}: ${dollars(gst)}`, `${CELL};text-align:right`)
        : pairRow(gstLabel(doc), dollars(gst), CELL),
    );
  }
  const large = `font-size:22px;color:${GOLD_TEXT}`;
  rows.push(
    amount('TOTAL', dollars(total), `${CELL};font-weight:bold;background:${WARM_TINT}`, large),
  );
  if (doc.type === 'invoice') rows.push(...settlement(doc, total, amount));
  return rows;
}

/** What has been paid of an invoice, and what is still to pay by when. */
function settlement(doc: Doc, total: number, amount: typeof pairRow): Markup[] {
  const paid = toNumber(doc.amountPaid);
  const paidRow = amount('Paid', `-${dollars(paid)}`, `${CELL};color:${GREEN}`);
  if (isPaidInvoice(doc)) return [paidRow, paidInFull(doc)];
  const due = fmtShort(dueDay(doc));
  const amber = `${CELL};background:${AMBER_TINT}`;
  const dueRow = doc.bundle
    ? row(`Due ${due}`, `${amber};text-align:right`)
    : pairRow('Due Date', due, amber, `font-weight:bold;color:${RED}`);
  if (paid <= 0) return [dueRow];
  const balance = dollars(owingOn(doc));
  return [paidRow, amount('Balance Due', balance, `${CELL};font-weight:bold`), dueRow];
}

function paidInFull(doc: Doc): Markup {
  const text = '✓ PAID IN FULL • Balance $0.00';
  const look = `color:${GREEN};font-weight:bold`;
  if (!doc.bundle) return row(text, `${CELL};${look};background:${GREEN_TINT};text-align:center`);
  const badge = `display:inline-block;padding:8px 14px;border:2px solid ${GREEN};border-radius:6px`;
  return row(markup`<span style="${badge}">${text}</span>`, `${CELL};${look};text-align:right`);
}

function pairRow(...parts: Parameters<typeof pair>): Markup {
  return row(pair(...parts));
}

/** Like a pair, with label and value in one text at the right. */
function runOnRow(label: MarkupValue, value: MarkupValue, style: string, valueStyle = ''): Markup {
  return row(
    markup`${label}&nbsp;&nbsp;<span style="${valueStyle}">${value}</span>`,
    `${style};text-align:right`,
  );
}
