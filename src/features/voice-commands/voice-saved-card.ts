/*
 * Draws the card that stands after a confirmed job or document has been saved: a status, a title,
 * some rows and a button that opens the record. The wording comes from docCard or jobCard, chosen
 * by isDoc, and both read the kind of the last pending record from the voice session. The button's
 * handler reads that kind again along with the saved id, so both have to match the record for as
 * long as the card can be tapped.
 */
import { fmtDate, fmtTime } from '#core/days';
import { dollars } from '#core/money';
import { toNumber } from '#core/numbers';
import { counted, dashed } from '#core/text';
import type { Doc, Job } from '#core/types';
import { customerOf } from '#data/names';
import { viewDoc } from '#features/documents/doc-viewer';
import { viewJob } from '#features/jobs/job-detail';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import { voice } from '#features/voice/voice-session';
import { html, nothing } from '#ui/paint';
import { type CardRow, itemRows, rows, totalOf } from './voice-confirm-card';
import { isDoc } from './voice-doc-checks';
import { _voiceJobDesc } from './voice-labels';
import { leaveVoice } from './voice-outcome';
import { spokenFrequency } from './voice-times';

/** What has become of a confirmed record, and the way to it. */

interface SavedCard {
  /** What the line above says of it. */
  readonly status: string;
  readonly title: string;
  readonly lines: readonly CardRow[];
  /** The notes stand below, for when there is time. */
  readonly listsNotes?: true;
}

export function _voiceShowSavedCard(
  record: Job | Doc,
  notes: readonly string[],
  isSending = false,
): void {
  const { status, title, lines, listsNotes } = isDoc(record)
    ? docCard(record, notes, isSending)
    : jobCard(record);
  _voiceSetStatus(`${status} — tap the mic for the next one`);
  _voiceShowResult(
    html`<div class="card voice-card">
        <h2 class="card-title">${title}</h2>
        ${rows(lines)}
        ${
          listsNotes && notes.length
            ? html`<p class="voice-notes">When you get a sec: ${notes.join(' · ')}</p>`
            : nothing
        }
      </div>
      <div class="voice-buttons">
        <button type="button" class="btn wide" @click=${voiceViewSaved}>
          View ${isDoc(record) ? record.type : 'job'}
        </button>
      </div>`,
  );
}

/**
 * Reads the session when tapped, not when the card was drawn. The id belongs to a job for the
 * kinds 'job' and 'jobdone' and otherwise to a document, so an 'invjob' record opens as a
 * document. Without an id the tap does nothing.
 */
function voiceViewSaved(): void {
  const { _voiceSavedJobId: id, _voicePendingKindLast: kind } = voice;
  if (!id) return;
  const isJob = kind === 'job' || kind === 'jobdone';
  leaveVoice(() => (isJob ? viewJob(id) : viewDoc(id)));
}

function docCard(doc: Doc, notes: readonly string[], isSending: boolean): SavedCard {
  const kind = voice._voicePendingKindLast;
  const name = doc.type === 'invoice' ? 'Invoice' : 'Quote';
  const customer = customerOf(doc);
  // These notes go in as a row of their own, so listsNotes stays unset; setting it as well would
  // show them twice.
  if (kind === 'invjob') {
    return {
      status: isSending ? 'Invoice saved & sending' : 'Invoice saved',
      title: `Invoice ${doc.number} created from the job ✓`,
      lines: [
        dashed(customer, totalOf(doc)),
        notes.length > 0 && html`<small>${notes.join(' · ')}</small>`,
      ],
    };
  }
  // A send that is under way gets no list of notes or items, just the recipient and the total.
  if (kind === 'send' || kind === 'send-after-save') {
    const isNew = kind === 'send-after-save';
    return {
      status: isNew ? 'Saved & sending' : 'Sending',
      title: `${name} ${doc.number} ${isNew ? 'saved & sending' : 'sending'} ✓`,
      lines: [
        `To ${customer || 'client'} — ${totalOf(doc)}`,
        'Watch the toast for delivery confirmation',
      ],
    };
  }
  return {
    status: `${name} saved`,
    title: `${name} saved ✓`,
    lines: [
      doc.number,
      customer,
      ...itemRows(doc),
      `Saved as a draft — send it from your ${name}s when ready`,
    ],
    listsNotes: true,
  };
}

function jobCard(job: Job): SavedCard {
  if (voice._voicePendingKindLast === 'jobdone') {
    return { status: 'Job marked done', title: 'Job marked done ✓', lines: [_voiceJobDesc(job)] };
  }
  // A job without lineItems counts as having none. A price that isn't above zero and an empty list
  // leave false in place of a text.
  const { date, time, type, seriesFreq, lineItems = [] } = job;
  const price = toNumber(job.price);
  const extras = lineItems.length;
  return {
    status: 'Job saved',
    title: 'Job saved ✓',
    lines: [
      `${fmtDate(date)}${time ? ` — ${fmtTime(time)}` : ''}`,
      customerOf(job),
      type,
      price > 0 && dollars(price),
      extras > 0 && counted(extras, 'extra line'),
      seriesFreq && `Repeats every ${spokenFrequency(seriesFreq)}`,
    ],
    listsNotes: true,
  };
}
