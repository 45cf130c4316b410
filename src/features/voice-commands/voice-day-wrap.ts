/*
 * Answers whether a day is wrapped up. _voiceDayWrap takes the day's leftovers once and uses them
 * twice: spokenParts turns them into phrases, while rowsOf and notesOf fill the card. With no
 * phrases left the day counts as clear and tellClear speaks instead. For today, either answer ends
 * with a look at tomorrow.
 */
import { addDays, fmtDate, fmtTime, todayStr } from '#core/days';
import { counted, dotted, spaced } from '#core/text';
import type { Job, Trip } from '#core/types';
import { lists } from '#data/lists';
import { maySee } from '#data/roles';
import { viewJob } from '#features/jobs/job-detail';
import { byTime } from '#features/schedule/timeline-days';
import { timerSessionMs } from '#features/timer/job-timer';
import { _timerJobName, fmtDur } from '#features/timer/timer-texts';
import { editScheduledTrip } from '#features/travel/trip-form';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _voiceShowTranscript } from '#features/voice/voice-panel';
import { html, nothing, type Paintable, type TemplateResult } from '#ui/paint';
import { type Leftovers, leftoversOf } from './day-leftovers';
import {
  _voiceAgendaItemsForDay,
  _voiceJobsForDay,
  itemOfStop,
  itemRow,
  pastDay,
  spokenItem,
} from './voice-day-items';
import { badge, listRow, voiceList } from './voice-list';
import { endTake, leaveVoice, outcomeCard } from './voice-outcome';
import type { VisitStop } from './voice-stops';
import { _voiceSpokenClock } from './voice-times';

/** Says what a day still waits for, or that it's over. */
export function _voiceDayWrap({ dayContext }: VoiceFields, transcript: string): void {
  const day = pastDay(dayContext);
  const left = leftoversOf(day);
  const parts = spokenParts(left);
  // The look ahead speaks of “tomorrow”, which is right only if the day asked about is today.
  const tail = day === todayStr() ? _wrapTomorrowStr(day) : '';
  _voiceShowTranscript(transcript);
  // The phrases decide which answer is given, so a new sort of leftover needs one in spokenParts;
  // with a row alone the day could still be called clear.
  if (!parts.length) {
    tellClear(day, tail);
    return;
  }
  // The logged number counts phrases, not records: three open jobs and one trip make 'wrap:2'.
  endTake(
    {
      outcome: 'wrap-outstanding',
      did: `wrap:${parts.length}`,
      status: 'Still outstanding',
      spoken: spaced(`Not quite — ${parts.join(', ')}.`, tail),
    },
    voiceList(
      `Still outstanding ${day === todayStr() ? 'today' : `— ${fmtDate(day)}`}`,
      rowsOf(left),
      html`${notesOf(left)}${tailBlock(tail)}`,
    ),
  );
}

function tellClear(day: string, tail: string): void {
  // Tells a day whose work is finished from one that had no jobs, as both arrive here without
  // leftovers.
  const count = _voiceJobsForDay(day).length;
  const isToday = day === todayStr();
  const word = isToday ? 'today' : fmtDate(day);
  const message = count
    ? `Nope — everything’s done for ${word}. Jobs finished, invoices out, kays logged.`
    : `Nothing was booked ${isToday ? word : `for ${word}`} — you’re all clear.`;
  endTake(
    {
      outcome: 'wrap-clear',
      did: 'wrap:clear',
      status: 'All wrapped up ✓',
      spoken: spaced(message, tail, 'Go enjoy your night.'),
    },
    outcomeCard('All wrapped up ✓', [
      count ? `${counted(count, 'job')} — all done, all invoiced, kays logged.` : 'Nothing booked.',
      tail,
    ]),
  );
}

function spokenParts(left: Leftovers): string[] {
  const { notDone, notInvoiced, partInvoiced, notSent, visitsToPrice, trips } = left;
  const { jobsWithoutKm, visitsWithoutKm, tripHome, odometer, timer } = left;
  // An empty list yields the number 0 here, and an absent timer something else that isn't text.
  // The filter at the end keeps strings only, so two open jobs and one trip give “2 not marked
  // done” and “1 trip not done”.
  const parts = [
    notDone.length && `${notDone.length} not marked done`,
    notInvoiced.length && `${notInvoiced.length} done but not invoiced`,
    partInvoiced.length && `${partInvoiced.length} invoiced in part`,
    notSent.length && `${notSent.length} invoiced but not sent`,
    visitsToPrice.length && `${counted(visitsToPrice.length, 'site visit')} still to price`,
    trips.length && `${counted(trips.length, 'trip')} not done`,
    jobsWithoutKm.length && `kays missing on ${counted(jobsWithoutKm.length, 'job')}`,
    visitsWithoutKm.length && `kays missing on ${counted(visitsWithoutKm.length, 'site visit')}`,
    tripHome && 'the trip home isn’t logged',
    odometer && 'your starting odometer isn’t logged',
    timer && `the timer’s still running on ${_timerJobName(timer.jobId) || 'a job'}`,
  ];
  return parts.filter((part): part is string => typeof part === 'string');
}

function rowsOf(left: Leftovers): TemplateResult[] {
  // Turns jobs and visits alike into rows that open their record, with the tag telling why they're
  // listed. Nothing removes duplicates: a job in two of the lists gets two rows.
  const rowsFor = (stops: readonly (Job | VisitStop)[], tag: string, hue: string) =>
    stops.map((stop) => itemRow(itemOfStop(stop), badge(tag, hue)));
  // Follows the order in which the phrases are spoken. Jobs and visits without kilometres share
  // one tag, and the trip home and the odometer are left to notesOf because they have no record to
  // open.
  return [
    ...rowsFor(left.notDone, 'OPEN', 'orange'),
    ...rowsFor(left.notInvoiced, 'NOT INVOICED', 'gold'),
    ...rowsFor(left.partInvoiced, 'PART INVOICED', 'gold'),
    ...rowsFor(left.notSent, 'NOT SENT', 'gold'),
    ...rowsFor(left.visitsToPrice, 'PRICE VISIT', 'purple'),
    ...left.trips.map(tripRow),
    ...rowsFor([...left.jobsWithoutKm, ...left.visitsWithoutKm], 'KM', 'grey'),
    ...(left.timer ? [timerRow(left.timer)] : []),
  ];
}

/**
 * Trips are rows of their own making, since itemOfStop takes only jobs and visits.
 */
function tripRow({ id, to, time }: Trip): TemplateResult {
  return listRow({
    title: to || 'Trip',
    line: dotted(fmtTime(time), 'planned trip'),
    side: badge('TRIP', 'blue'),
    open: () => leaveVoice(() => editScheduledTrip(id)),
  });
}

function timerRow(session: NonNullable<Leftovers['timer']>): TemplateResult {
  // The empty id lets the row be built for a session without a job; its title is then 'Job'. The
  // running time is worked out once, when the row is made.
  const { jobId = '' } = session;
  return listRow({
    title: _timerJobName(jobId) || 'Job',
    line: `Timer running — ${fmtDur(timerSessionMs(session))} so far`,
    side: badge('TIMER', 'red'),
    open: () => leaveVoice(() => viewJob(jobId)),
  });
}

function notesOf({ tripHome, odometer }: Leftovers): Paintable {
  // Leftovers that don't apply give a falsy value and are filtered out, so no empty notice is
  // painted.
  const notes = [
    tripHome && 'Trip home not logged — it’s on the schedule card.',
    odometer && 'Starting odometer not logged — add it in the KM tab.',
  ].filter(Boolean);
  return notes.map((note) => html`<p class="notice">${note}</p>`);
}

function tailBlock(tail: string): Paintable {
  return tail ? html`<p class="voice-tail">${tail}</p>` : nothing;
}

/** The first thing of the next day, and its first reminder; '' when there is neither. */
function _wrapTomorrowStr(day: string): string {
  const next = addDays(day, 1);
  // Undefined on an empty day, which drops the sentence about the schedule below.
  const [first] = _voiceAgendaItemsForDay(next);
  const [reminder] = (maySee('todos') ? lists.todos : [])
    .filter((todo) => !todo.done && todo.date === next && todo.time)
    .sort((a, b) => byTime(a.time, b.time));
  // Each sentence stands by itself, so either can be missing. The job's type is left out to keep
  // this short, as in “your first thing on the schedule is 7 a.m. Mary Walsh in Oakdale.”
  return spaced(
    first && `Tomorrow, your first thing on the schedule is ${spokenItem(first, false)}.`,
    reminder && `You’ve got a reminder at ${_voiceSpokenClock(reminder.time)} to ${reminder.text}.`,
  );
}
