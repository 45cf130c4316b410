/** What people changed on a record, as its change log tells it. */
import { fmtDate, fmtTime } from '#core/days';
import { dollars, eachPrice } from '#core/money';
import { toNumber } from '#core/numbers';
import type { ChangeLogEntry, StoredRecord } from '#core/types';
import { _byBit } from '#features/team/attribution';
import type { DiaryEntry } from './diary-entry';

/**
 * Used for 'set' entries. A field that isn't listed shows under its own key, and an entry without
 * a field reads 'Field changed'.
 */
const _LOG_FIELD_LABEL: Record<string, string> = {
  status: 'Status',
  date: 'Date',
  time: 'Time',
  price: 'Job price',
  type: 'Description',
  address: 'Address',
  duration: 'Duration',
  assignedTo: 'Assigned to',
  notes: 'Notes',
  visitNotes: 'Site notes',
  siteContact: 'Site contact',
  dueDate: 'Due date',
  customerName: 'Client',
  siteAddress: 'Site address',
  gst: 'GST',
  amountPaid: 'Amount paid',
  depositRequired: 'Deposit required',
  depositAmount: 'Deposit',
  description: 'Description',
};

/** How people read what a field holds; texts stand as they are. */
const WRITTEN: Record<string, (value: string) => string> = {
  date: fmtDate,
  dueDate: fmtDate,
  time: fmtTime,
  price: dollars,
  amountPaid: dollars,
  depositAmount: dollars,
};

/** These have rows of their own, from the record's stamps. */
const TOLD_ELSEWHERE = ['new', 'sent', 'paid'];

export function _logRowsFor(record: StoredRecord): DiaryEntry[] {
  // A record without a log gives no rows. Entries without a time are dropped, as they would have
  // no place in the diary. The rows keep the order of the log; sorting is left to the caller.
  return (record._log ?? [])
    .filter(({ t, a }) => t && !TOLD_ELSEWHERE.includes(a))
    .map((entry) => {
      const { title, detail, isMoney } = changeTexts(entry);
      return { ts: entry.t, kind: 'change', hue: isMoney ? 'orange' : 'grey', title, detail };
    });
}

interface ChangeTexts {
  title: string;
  detail: string;
  isMoney?: boolean;
}

function changeTexts({ a, f = '', o = '', n = '', w, by }: ChangeLogEntry): ChangeTexts {
  // A name written in the entry wins over `by`. With 'Liam' in `w` this is ' · by Liam', ready to
  // be put behind other text.
  const tail = w ? ` · by ${w}` : _byBit(by);
  // The same without the separator, for details that hold nothing else: 'by Liam'.
  const who = tail.replace(' · ', '');
  switch (a) {
    case 'part-paid':
      return { title: 'Part payment recorded', detail: f + tail, isMoney: true };
    case 'price':
      return {
        title: `Price changed — ${f || 'a line'}`,
        detail: `${eachPrice(o)} → ${eachPrice(n)}${tail}`,
        isMoney: true,
      };
    // An empty quantity reads as 0, so a change from nothing to 3 is '0 → 3'.
    case 'qty':
      return {
        title: `Quantity changed — ${f || 'a line'}`,
        detail: `${o || 0} → ${n || 0}${tail}`,
      };
    // Only a price above zero is written out.
    case 'line+':
      return {
        title: `Line added — ${f}`,
        detail: (toNumber(n) > 0 ? eachPrice(n) : 'no price yet') + tail,
        isMoney: true,
      };
    case 'line-':
      return { title: `Line removed — ${f}`, detail: who, isMoney: true };
    case 'set-status':
      return { title: `Marked ${f || 'done'}`, detail: who };
    case 'expense':
      return { title: 'Expense added', detail: f + tail, isMoney: true };
    // The title already ends in 'by client', so 'by Liam' is cut to 'Liam'.
    case 'approved':
      return { title: 'Approved by client', detail: who.replace(/^by /, '') };
    case 'set': {
      // An empty value is caught before any formatter sees it: notes filled in for the first time
      // read '(blank) → Key under the mat'.
      const written = (value: string) => (value ? (WRITTEN[f]?.(value) ?? value) : '(blank)');
      // The row counts as money when its field is written with `dollars`, so a new entry in
      // `WRITTEN` also decides the colour. 'gst' and 'depositRequired' have no formatter and stay
      // grey.
      return {
        title: `${_LOG_FIELD_LABEL[f] ?? (f || 'Field')} changed`,
        detail: `${written(o)} → ${written(n)}${tail}`,
        isMoney: WRITTEN[f] === dollars,
      };
    }
    // An action without a case still gets a row, under its raw name.
    default:
      return { title: a || 'Changed', detail: f + tail };
  }
}
