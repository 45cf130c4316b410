/** The diary's screen: the events of a job, or of a document that belongs to none, day by day. */
import { fmtDate, fmtMoment } from '#core/days';
import { dotted } from '#core/text';
import type { Photo } from '#core/types';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { viewDoc } from '#features/documents/doc-viewer';
import { editExp } from '#features/expenses/expense-form';
import { _pqHydrate } from '#features/photos/photo-queue';
import { photoTiles } from '#features/photos/photo-tiles';
import { toast } from '#ui/message-bar';
import { element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { emptyState, screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { buildDocDiary } from './diary-documents';
import type { DiaryEntry } from './diary-entry';
import { buildJobDiary } from './job-diary';
import { emailPreviewScreen, openEmailPreview } from './sent-email-preview';

const SCREEN = 'm-jobdiary';

export function diaryScreens(): TemplateResult {
  return html`${screen({
    id: SCREEN,
    title: 'Diary',
    titleId: 'jdiary-title',
    body: html`<p class="soft" id="jdiary-sub"></p>
      <div id="jdiary-body"></div>`,
  })}
  ${emailPreviewScreen()}`;
}

/** Draws the diary that is open as it is by now; one whose record is gone stays as it was. */
let drawOpen = (): void => {};

/**
 * Runs the drawing that was kept last, which looks its record up again. Before the first diary is
 * opened this does nothing; after one is closed it still redraws it, since the drawing is kept.
 */
export function refreshDiary(): void {
  drawOpen();
}

/**
 * Draws before the screen opens, so that the diary shown before doesn't appear first.
 */
function openDiary(draw: () => void): void {
  drawOpen = draw;
  draw();
  openScreen(SCREEN);
}

export function openJobDiary(jobId: string): void {
  // The drawing holds only the id, never the job, so each refresh reads the job as it is by then.
  if (find('jobs', jobId)) openDiary(() => drawJobDiary(jobId));
  else toast('Job not found');
}

function drawJobDiary(jobId: string): void {
  // Looked up again because a refresh can come after the job was deleted. What is on the screen
  // then stays.
  const job = find('jobs', jobId);
  if (job) drawDiary(buildJobDiary(jobId), customerOf(job) || 'Job', job.type || 'Job', job.date);
}

/** Of a document that belongs to a job, the job's. */
export function openDocDiary(docId: string): void {
  const doc = find('docs', docId);
  if (!doc) toast('Document not found');
  else if (doc.jobId && find('jobs', doc.jobId)) openJobDiary(doc.jobId);
  else openDiary(() => drawDocDiary(docId));
}

function drawDocDiary(docId: string): void {
  const doc = find('docs', docId);
  if (!doc) return;
  const title = customerOf(doc) || doc.number || 'Diary';
  drawDiary(buildDocDiary(docId), title, doc.number, doc.date);
}

function drawDiary(
  entries: readonly DiaryEntry[],
  title: string,
  what: string,
  day: string | undefined,
): void {
  paint('jdiary-title', title);
  paint('jdiary-sub', dotted(what, day && fmtDate(day)));
  paint('jdiary-body', entries.length ? diary(entries) : nothingYet());
  // Has to follow the painting, since it is handed the element that was just filled. Nobody waits
  // for it: the rows can be read meanwhile.
  void _pqHydrate(element('jdiary-body'));
}

function nothingYet(): TemplateResult {
  const hint = 'Quotes, photos, expenses, invoices and payments will appear here as they happen.';
  return emptyState('cal', 'Nothing recorded yet', hint);
}

/** '3 Feb 2026' and '9:05am'. */
function dayAndTime(ts: number): [day: string, time: string] {
  // Relies on ' at ' standing between day and time. A time of 0 skips the formatting and ends up
  // as 'Undated' with no time.
  const [day = '', time = ''] = ts ? fmtMoment(ts).split(' at ') : [];
  return [day || 'Undated', time];
}

/**
 * Expects the entries in order of time: a heading is drawn whenever the day differs from the one
 * before, so unsorted entries would repeat headings.
 */
function diary(entries: readonly DiaryEntry[]): TemplateResult {
  const parts: TemplateResult[] = [];
  let shownDay = '';
  for (let at = 0; at < entries.length; at++) {
    const entry = entries[at]!;
    const [day] = dayAndTime(entry.ts);
    if (day !== shownDay) parts.push(html`<h2>${day}</h2>`);
    // For a strip this is the day of its first photo. If the strip runs past midnight, the next
    // row of the new day still gets its heading.
    shownDay = day;
    if (!entry.photo) {
      parts.push(diaryRow(entry));
      continue;
    }
    // Photos in a row make one strip, also over midnight.
    const end = entries.findIndex(({ photo }, place) => place > at && !photo);
    // `end` is -1 when photos run to the end of the list; the slice then takes all that is left.
    const strip = entries.slice(at, end < 0 ? undefined : end);
    parts.push(photoStrip(strip));
    // The loop adds one more itself: a strip of 3 that starts at 2 sets this to 4, and the loop
    // goes on at 5.
    at += strip.length - 1;
  }
  return html`<div class="diary">${parts}</div>`;
}

function photoStrip(entries: readonly DiaryEntry[]): TemplateResult {
  // Cuts the label off, so 'Quote photo — Before' and 'Quote photo — After' count as one set, and
  // the heading reads 'Quote photo (2)'.
  const sets = new Set(entries.map(({ title }) => title.split(' — ', 1)[0]));
  // Holds because the caller cuts the strip off before the first entry without a photo.
  const photos = entries.map(({ photo }) => photo as Photo);
  return html`<div class="diary-photos">
    <b>${[...sets].join(' · ')} (${photos.length})</b>
    ${photoTiles(photos)}
  </div>`;
}

function diaryRow({ ts, dateOnly, hue, title, detail, opens }: DiaryEntry): TemplateResult {
  // The time is left out when it is unknown or when only the day is known; otherwise a made-up
  // midnight would be shown.
  const content = html`<i class="dot ${hue}"></i>
    <span class="diary-text">
      <b>${title}${opens ? ' ›' : ''}</b>
      ${detail ? html`<span class="soft">${detail}</span>` : nothing}
    </span>
    ${ts && !dateOnly ? html`<time>${dayAndTime(ts)[1]}</time>` : nothing}`;
  // Only a row that leads somewhere is a button.
  return opens
    ? html`<button type="button" class="diary-row" @click=${() => open(opens)}>${content}</button>`
    : html`<div class="diary-row">${content}</div>`;
}

function open({ what, id }: NonNullable<DiaryEntry['opens']>): void {
  // The email preview opens with the diary left open; a document or an expense closes the diary
  // first.
  if (what === 'email') {
    openEmailPreview(id);
    return;
  }
  closeScreen(SCREEN);
  if (what === 'doc') viewDoc(id);
  else editExp(id);
}
