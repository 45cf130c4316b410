import { fmtDate } from '#core/days';
import { docTotal, dollars } from '#core/money';
import { dashed, listed, spaced } from '#core/text';
import type { Doc, Job } from '#core/types';
import { customerOf } from '#data/names';
import { _voiceSpokenDate, _voiceSpokenMoney } from './voice-times';

/** One line that tells a job from others: "Gutter clean — for Mary Smith — Fri 25 Dec 2026". */
export function _voiceJobDesc(job: Job, spoken = false): string {
  const customer = customerOf(job);
  const day = (spoken && _voiceSpokenDate(job.date)) || fmtDate(job.date);
  const joined = spoken ? spaced : dashed;
  return joined(job.type || 'job', customer && `for ${customer}`, day);
}

/** The same for a quote or an invoice: "INV-014 — Mary Smith — $450.00 — Fri 25 Dec 2026". */
export function _voiceDocDesc(doc: Doc, spoken = false): string {
  const customer = customerOf(doc);
  if (!spoken) {
    return dashed(doc.number, customer, dollars(docTotal(doc)), fmtDate(doc.date));
  }
  const number = doc.number.replace('-', ' ');
  return listed(
    `${doc.type} ${number}${customer && ` for ${customer}`}`,
    _voiceSpokenMoney(docTotal(doc)),
    _voiceSpokenDate(doc.date),
  );
}
