/** What the crew is on today, as they have told: nobody is tracked. */
import { fmtTime, jobOccursOnDay, todayStr } from '#core/days';
import { guarded } from '#core/guard';
import { isToDo } from '#core/job-statuses';
import { counted, streetOf } from '#core/text';
import type { CrewMember, Job, TimeEntry } from '#core/types';
import { customerOf } from '#data/names';
import { coachTeamStatus } from '#features/coach/coach-triggers';
import { viewJob } from '#features/jobs/job-detail';
import { railPull } from '#features/rail/rail-pull';
import { byTime } from '#features/schedule/timeline-days';
import { hasOverrun, timerSessionMs } from '#features/timer/job-timer';
import { openTimerEnd } from '#features/timer/timer-form';
import { fmtDur } from '#features/timer/timer-texts';
import { busyWhile } from '#ui/busy';
import { ICO } from '#ui/icons';
import { drawRecord } from '#ui/odd-records';
import { html, nothing, paint, repeat, type TemplateResult } from '#ui/paint';
import { emptyState, screen } from '#ui/parts';
import { openScreen } from '#ui/screens';
import { messageButton, unreadFrom } from './crew-messages';
import {
  _crewAgo,
  _crewHhmm,
  _crewInitial,
  crewLabel,
  crewList,
  hasPhone,
  isOnWay,
  jobsOfMember,
  NO_PHONE,
} from './crew-roster';
import { openCrewSetup } from './crew-setup';
import { crewTimer, isLeftRunning } from './crew-timers';

interface CrewDay {
  readonly c: CrewMember;
  /** The session that runs. */
  readonly run?: TimeEntry;
  /** The job that the member is on or on the way to, or the next one. */
  readonly current?: Job;
  readonly todays: readonly Job[];
  readonly lastDone?: Job;
}

function _crewTodayState(c: CrewMember): CrewDay {
  const today = todayStr();
  const mine = jobsOfMember(c.id).filter(({ status }) => status !== 'cancelled');
  const todays = mine
    .filter((job) => jobOccursOnDay(job, today))
    .sort((one, other) => byTime(one.time, other.time));
  const run = crewTimer(c.id);
  const [lastDone] = mine
    .filter((job) => !isToDo(job, today))
    .sort((one, other) => (doneOn(one) < doneOn(other) ? 1 : -1));
  // They may have begun with a later one.
  const chosen = run?.jobId ?? (isOnWay(c) ? c.stateJob : undefined);
  const current = mine.find(({ id }) => id === chosen) ?? todays.find((job) => isToDo(job, today));
  return { c, run, current, todays, lastDone };
}

function doneOn({ doneAt, date = '' }: Job): string {
  return doneAt || date;
}

/** The crew in one line on the Schedule; nothing of it where there is no crew. */
export function renderCrewTodayBar(): void {
  const members = crewList();
  paint('crew-today-bar', members.length ? bar(members) : nothing);
}

function bar(members: readonly CrewMember[]): TemplateResult {
  const running = members.filter((member) => _crewTodayState(member).run).length;
  const onWay = members.filter(isOnWay).length;
  const messages = members.filter((member) => unreadFrom(member)).length;
  let line = messages ? counted(messages, 'new message') : '';
  if (onWay) line = `${onWay} on the way`;
  if (running) line = `${running} on the tools`;
  return html`<button type="button" class="crew-bar" @click=${openCrewToday}>
    ${ICO.users} <strong>Crew</strong> <span class="soft">${line}</span> ${ICO.next}
  </button>`;
}

export function crewTodayScreen(): TemplateResult {
  return screen({
    id: 'm-crewtoday',
    title: 'Crew',
    actions: html`<button type="button" class="btn small" @click=${checkNow}>Check now</button>`,
    body: html`<div id="crewtoday-body"></div>`,
  });
}

async function checkNow({ currentTarget: button }: Event): Promise<void> {
  await busyWhile(button, railPull);
  renderCrewToday();
}

function openCrewToday(): void {
  renderCrewToday();
  openScreen('m-crewtoday');
  guarded('hint of the crew’s day', coachTeamStatus);
}

export function renderCrewToday(): void {
  const members = crewList();
  paint(
    'crewtoday-body',
    members.length
      ? html`<p class="soft crew-intro">
            What your crew have told you, on the 30-second refresh.
            <strong>Kestravon doesn't track where anyone is</strong> — every line here is something
            they tapped.
          </p>
          <div class="cards crew-rows">
            ${repeat(
              members,
              ({ id }) => id,
              (member) => drawRecord(member, row),
            )}
          </div>`
      : emptyState('users', 'Nobody on the crew yet.'),
  );
}

function row(member: CrewMember): TemplateResult {
  const day = _crewTodayState(member);
  const { run, current, todays, lastDone } = day;
  const { chip, hue, sub } = standing(day);
  const open = () => (current ? viewJob(current.id) : openCrewSetup(member.id));
  return html`<div class="card crew-row">
    <span class="crew-mark" aria-hidden="true">${_crewInitial(member)}</span>
    <span class="crew-who">
      <button type="button" class="cover card-title" @click=${open}>${crewLabel(member.id)}</button>
      <span class="badge ${hue}">${chip}</span>
      ${current ? line(streetOf(current.address || current.type)) : nothing} ${line(sub)}
      ${hasPhone(member) ? nothing : line(NO_PHONE)}
      ${lastDone ? line(`last finished: ${lastDone.type || customerOf(lastDone) || 'a job'}`) : nothing}
    </span>
    ${ICO.next}
    <span class="crew-acts">
      ${messageButton(member)} ${run && isLeftRunning(run) ? endButton(run) : nothing}
      ${todays.length > 1 ? html`<span class="soft">${todays.length} jobs on today</span>` : nothing}
    </span>
  </div>`;
}

function endButton(session: TimeEntry): TemplateResult {
  const name = crewLabel(session.who);
  return html`<button
    type="button"
    class="btn small"
    aria-label="End the timer of ${name}"
    @click=${() => openTimerEnd(session)}
  >
    End timer
  </button>`;
}

function line(text: string): TemplateResult | typeof nothing {
  return text ? html`<span class="card-line">${text}</span>` : nothing;
}

function runningFor(length: number): string {
  const duration = fmtDur(length);
  return /^\d/.test(duration) ? `running ${duration}` : duration;
}

/** What the member said last, by what it's worth. */
function standing({ c, run, current }: CrewDay): { chip: string; hue: string; sub: string } {
  if (run) {
    const started = `started ${_crewHhmm(run.start)}`;
    return hasOverrun(run)
      ? {
          chip: 'still running — unconfirmed',
          hue: 'orange',
          sub: `${started} — ask him, don't guess it`,
        }
      : { chip: runningFor(timerSessionMs(run)), hue: 'green', sub: started };
  }
  if (isOnWay(c)) {
    return { chip: 'on my way', hue: 'blue', sub: `said so ${_crewAgo(c.stateAt!)}` };
  }
  if (current) {
    const chip = fmtTime(current.time) || 'no time set';
    return { chip, hue: 'gold', sub: hasPhone(c) ? 'next up' : '' };
  }
  const sub = c.lastSeen ? `last seen ${_crewAgo(c.lastSeen)}` : '';
  return { chip: 'nothing on today', hue: 'grey', sub };
}
