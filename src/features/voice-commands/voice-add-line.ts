/*
 * Adds a spoken line to a job or to an open document. The fields decide which kind is searched,
 * the speaker chooses among the matches, and proposeChange shows and reads back the line before
 * anything is stored. The record may change during that wait, so the write uses the id of the
 * chosen record and looks it up again. A missing price is allowed throughout: it's null until
 * storing, then an empty string, and both card and speech say so.
 */
import { fmtDate, fmtTime } from '#core/days';
import { depositOf } from '#core/document-figures';
import { isBilled } from '#core/job-statuses';
import { dollars } from '#core/money';
import { toCents } from '#core/numbers';
import { draftOf } from '#core/record-versions';
import { freshId } from '#core/records';
import { dashed, spaced } from '#core/text';
import type { Doc, Job, LineItem } from '#core/types';
import { customerOf } from '#data/names';
import { change, find, put } from '#data/records';
import { matchApproval, matchMoney } from '#features/documents/doc-money';
import { viewDoc } from '#features/documents/doc-viewer';
import { viewJob } from '#features/jobs/job-detail';
import type { VoiceFields } from '#features/voice/voice-intent';
import { toast } from '#ui/message-bar';
import { html } from '#ui/paint';
import { proposeChange } from './voice-action-gate';
import { isDoc } from './voice-doc-checks';
import { _voiceDocDesc, _voiceJobDesc } from './voice-labels';
import { endTake, giveUp, leaveVoice, outcomeCard } from './voice-outcome';
import { _voiceChoose } from './voice-pick-list';
import { _voiceResolveDocs, _voiceResolveJobs } from './voice-records';
import { showGone } from './voice-refusals';
import { _voiceSpokenMoney } from './voice-times';

interface NewLine {
  desc: string;
  qty: number;
  /** Of one; null when nobody said it. */
  price: number | null;
}

/**
 * Without a description it gives up at once, as there's nothing to confirm. A document number or
 * the target "doc" leads to the documents, and anything else to the jobs, without trying the other
 * kind when nothing is found.
 */
export function _voiceAddLine(fields: VoiceFields, transcript: string): void | Promise<void> {
  // An absent price becomes null here, because the later checks compare with null alone.
  const { desc, qty, price = null, target, docNumber, keywords } = fields;
  if (!desc) {
    return giveUp(
      { outcome: 'addline-nodesc', status: 'What line?', spoken: 'What should the line say?' },
      transcript,
      'I did not catch what to add. Your words are saved below.',
    );
  }
  const line = { desc, qty: qty ?? 1, price };
  if (docNumber || target === 'doc') return addToDoc(line, fields, transcript);

  // Keywords said for this command go before jobKeywords. Billed and cancelled jobs are left out
  // before the choice, so they're never offered.
  const jobs = _voiceResolveJobs(
    { ...fields, jobKeywords: keywords ?? fields.jobKeywords },
    (job) => !isBilled(job) && job.status !== 'cancelled',
  );
  if (jobs.length) {
    return _voiceChoose(jobs, fields, _voiceJobDesc, (job) => _voiceConfirmAddLine(job, line));
  }
  giveUp(
    { outcome: 'addline-nojob', status: 'No job found', spoken: 'I could not find that job.' },
    transcript,
    'No job matched. Your words are saved below.',
  );
}

function addToDoc(
  line: NewLine,
  { customerName, keywords, docNumber, dayContext }: VoiceFields,
  transcript: string,
): void | Promise<void> {
  const wanted = { customerName, keywords, docNumber, dayContext };
  // Settled documents are dropped before the choice, and storeOnDoc tests the stored one again
  // later.
  const docs = _voiceResolveDocs(wanted).filter((doc) => !isSettledDoc(doc));
  if (docs.length) {
    return _voiceChoose(docs, wanted, _voiceDocDesc, (doc) => _voiceConfirmAddLine(doc, line));
  }
  giveUp(
    {
      outcome: 'addline-nodoc',
      status: 'No open document found',
      spoken:
        'I could not find an open quote or invoice matching that. A paid or voided one cannot be changed.',
    },
    transcript,
    'No open document matched. Your words are saved below.',
  );
}

/**
 * A document without a status counts as open.
 */
function isSettledDoc({ status }: Doc): boolean {
  return ['paid', 'void', 'cancelled'].includes(status ?? '');
}

function _voiceConfirmAddLine(record: Job | Doc, line: NewLine): Promise<void> {
  const { desc, qty, price } = line;
  const total = toCents(qty * (price ?? 0));
  // The question has to end with its "Say yes" sentence, which the gate cuts off and replaces with
  // a request to tap when it can't hear answers. The total is spoken only where it differs in kind
  // from the price: for 3 at 20 each it's said, for a single one it's left out.
  return proposeChange({
    title: 'Add a line',
    lines: [
      html`To <b>${written(record)}</b>`,
      html`<span class="soft">${desc}</span>`,
      price === null
        ? html`${qty} × <span class="voice-warning">no price given</span>`
        : html`${qty} × ${dollars(price)} = <b>${dollars(total)}</b>`,
    ],
    button: 'Add the line',
    status: 'Right job?',
    waiting: 'The new line',
    question: [
      `Adding ${qty === 1 ? '' : `${qty} `}${desc}`,
      price === null ? ' with no price' : ` at ${_voiceSpokenMoney(price)} each`,
      price !== null && qty !== 1 ? `, ${_voiceSpokenMoney(total)} total` : '',
      ` to the ${spoken(record)}. Is that the right one? Say yes to add it.`,
    ].join(''),
    // Runs after a clear yes or a tap on the button. Until then nothing has been stored.
    write: () => _voiceApplyLine(record, line),
  });
}

function written(record: Job | Doc): string {
  if (isDoc(record)) return dashed(record.number, customerOf(record));
  const { type, time, date } = record;
  const what = `${type || 'job'}${time ? ` at ${fmtTime(time)}` : ''}`;
  return dashed(what, customerOf(record), fmtDate(date));
}

/**
 * The form for the ear: it leaves out the date that the card shows, and the first hyphen of a
 * document number becomes a space, so "INV-12" is read as "INV 12".
 */
function spoken(record: Job | Doc): string {
  if (isDoc(record)) return `${record.type} ${record.number.replace('-', ' ')}`;
  const { type, time } = record;
  const when = time ? `at ${fmtTime(time)}` : '';
  return spaced(customerOf(record), type || 'job', when);
}

function _voiceApplyLine(record: Job | Doc, { desc, qty, price }: NewLine): void {
  // Quantity and price are stored as text. A price of 15 becomes "15.00", while an unknown one
  // stays empty and so can be told from "0.00".
  const line: LineItem = {
    id: freshId('l_'),
    desc,
    qty: String(qty),
    price: price === null ? '' : price.toFixed(2),
    unit: 'item',
  };
  // Where storing fails, the store function has told the user why already, so the success card
  // must not follow.
  if (!(isDoc(record) ? storeOnDoc(record.id, line) : storeOnJob(record.id, line))) return;
  const open = () => (isDoc(record) ? viewDoc(record.id) : viewJob(record.id));
  endTake(
    {
      outcome: 'line-added',
      did: `line:${record.id}`,
      status: 'Line added',
      spoken: price === null ? 'Line added, but it has no price on it yet.' : 'Line added.',
    },
    outcomeCard(
      'Line added',
      [desc, price === null ? `${qty} · no price` : `${qty} × ${dollars(price)}`],
      [{ label: 'Open it', press: () => leaveVoice(open) }],
    ),
  );
}

function storeOnJob(jobId: string, line: LineItem): boolean {
  // Read afresh, so the new line joins the lines that the job has now, not those it had when the
  // card was shown.
  const job = find('jobs', jobId);
  if (!job) return gone('That job has been deleted');
  // Nobody would bill it any more.
  if (isBilled(job)) return gone('That job has been invoiced already');
  change('jobs', jobId, { lineItems: [...(job.lineItems ?? []), line] });
  return true;
}

/** It may have been paid, voided or deleted while the card was waiting. */
function storeOnDoc(docId: string, line: LineItem): boolean {
  const stored = find('docs', docId);
  if (!stored) return gone('That document has been deleted');
  if (isSettledDoc(stored)) return gone('That document is settled and cannot be changed');
  // The line goes into a new array on a copy. The stored document keeps its old items and can
  // serve below as what the new one is compared with.
  const doc = draftOf<Doc>({ ...stored, items: [...(stored.items ?? []), line] });
  // Needs the new line in place, since the deposit is worked out from the document as it will be
  // stored.
  if (doc.depositRequired) doc.depositAmount = depositOf(doc);
  // The customer has agreed to another price.
  matchMoney(doc, stored);
  matchApproval(doc, stored);
  // Comes last, so that the deposit, money and approval are stored together with the line.
  put('docs', doc);
  return true;
}

/**
 * Tells the user in both places and returns false, so that a store function can refuse and explain
 * in one statement.
 */
function gone(message: string): false {
  toast(message);
  showGone(message);
  return false;
}
