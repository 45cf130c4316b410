/** What the phone knows of the member, what it doesn't do, and the way out. */
import { todayStr } from '#core/days';
import { openHelp } from '#features/help/help-screen';
import { timerSessionMs } from '#features/timer/job-timer';
import { _timeDay, fmtDur } from '#features/timer/timer-texts';
import { ICO } from '#ui/icons';
import { html, type TemplateResult } from '#ui/paint';
import { empLeaveCrew } from './leave-crew';
import { head } from './phone-schedule';
import { empId, empMe, empTimes } from './phone-store';
import { empOpenHome } from './phone-home';
import { empOpenTrip } from './phone-trip';

/**
 * Reads the store and adds up the time at the moment of rendering; nothing in here ticks, so a new
 * total needs a new render. The trip button passes '' because this trip belongs to no job, unlike
 * the one on a job's screen.
 */
export function empRenderMe(): TemplateResult {
  const { name, boss, homeAddr, vehicleName } = empMe();
  // Takes what follows the last slash: 'owner/1' gives '1'. An id without a slash comes back
  // whole, and an empty one gives '', which leaves the slot out of the header.
  const slot = empId().split('/').at(-1);
  const crew = boss ? `Working for ${boss}` : 'On a crew';
  return html`${head(name || 'You', slot ? `${crew} · slot ${slot}` : crew)}
    <div class="section-head"><h2>Your time today</h2></div>
    <p class="timer-total"><b>${timeToday()}</b></p>
    <p class="soft">Recorded against the jobs you did. Your boss sees the job, not a timesheet.</p>
    <div class="section-head"><h2>Your details</h2></div>
    <div class="cards">
      <button type="button" class="card" @click=${empOpenHome}>
        <span class="card-title">${homeAddr || 'Where you start from'}</span>
        <span class="card-line whole">
          ${homeAddr ? 'Tap to change' : 'Set it so your kilometres add up'}
        </span>
        <span class="card-side">${ICO.next}</span>
      </button>
      <div class="card">
        <span class="card-title">${vehicleName || 'No vehicle set'}</span>
        <span class="card-line whole">Your boss sets this. Trips get tagged to it.</span>
      </div>
    </div>
    <button type="button" class="btn wide emp-trip" @click=${() => empOpenTrip('')}>
      + Log a trip
    </button>
    <div class="section-head"><h2>Help</h2></div>
    <button type="button" class="card" @click=${() => openHelp()}>
      <span class="card-title">Kestravon Help</span>
      <span class="card-line whole">Crew answers stored on this phone — no AI</span>
      <span class="card-side">${ICO.next}</span>
    </button>
    <div class="section-head"><h2>Your privacy</h2></div>
    <p>
      Kestravon <strong>never tracks where you are</strong> — there is no map, no live location and
      no background tracking in this app. Your boss sees the jobs you've marked on your way, started
      or done, the kilometres and expenses you send in, and the time recorded against each job.
      That's it.
    </p>
    <div class="section-head"><h2>Leaving</h2></div>
    <p class="emp-leaving">
      This unlinks your phone from the crew. Everything you've already sent stays with the business
      — you can't take it back, and you don't lose it.
    </p>
    <button type="button" class="btn danger wide" @click=${empLeaveCrew}>Leave this crew</button>`;
}

/**
 * A session belongs to the day on which it started, with its whole length. One that ran from 23:00
 * yesterday to 01:00 today adds nothing to today's total.
 */
function timeToday(): string {
  const time = empTimes()
    .filter(({ start }) => _timeDay(start) === todayStr())
    .reduce((sum, session) => sum + timerSessionMs(session), 0);
  // The sum starts at 0, so a day without sessions ends up here as 0 and gets words instead of a
  // duration. Two sessions of 3,600,000 and 1,800,000 ms reach fmtDur as 5,400,000.
  return time ? fmtDur(time) : 'Nothing yet';
}
