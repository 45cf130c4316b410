/** The crew phone's own front end: four tabs over what the phone knows, in place of the owner's app. */
import { guarded } from '#core/guard';
import { personalNotifyCfg } from '#data/personal-settings';
import { isEmployeeDevice } from '#data/roles';
import { hideLogin } from '#features/account/sign-in-screen';
import { voiceCrewLockdown } from '#features/voice/voice-start';
import { ensureNotifPerms } from '#services/reminder-service';
import { ICO, type IconName } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { element, html, nothing, paint, type Paintable, type TemplateResult } from '#ui/paint';
import { empClearPhone } from './leave-crew';
import { _empRefreshJob } from './phone-job';
import { empRenderMe } from './phone-me';
import { empRenderMsgs, showLatest } from './phone-messages';
import { _empLastInbound, empMarkRead } from './phone-news';
import { empRenderBell } from './phone-notices';
import { freshNews } from './phone-events';
import { empNotify, empScheduleNotifSync, type Nudge } from './phone-reminders';
import { empRenderJobs, empRenderToday } from './phone-schedule';
import { empId, empMe, empSetMe } from './phone-store';
import { empRunning } from './phone-timer';

type PhoneTab = 'today' | 'jobs' | 'msgs' | 'me';

const TICK_MS = 30_000;

const TABS: Readonly<Record<PhoneTab, { label: string; icon: IconName; draw: () => Paintable }>> = {
  today: { label: 'Schedule', icon: 'cal', draw: empRenderToday },
  jobs: { label: 'My jobs', icon: 'job', draw: empRenderJobs },
  msgs: { label: 'Messages', icon: 'sms', draw: empRenderMsgs },
  me: { label: 'Me', icon: 'user', draw: empRenderMe },
};
const NAMES = Object.keys(TABS) as PhoneTab[];

let _empTab: PhoneTab = 'today';
let _empBooted = false;

/** Where the tabs go: empty on every other device. */
export function crewPhonePanes(): TemplateResult {
  return html`<div id="emp-app" hidden>
    ${NAMES.map((name) => html`<section id="e-${name}" class="sc"></section>`)}
  </div>`;
}

export function crewPhoneNavigation(): TemplateResult {
  return html`<nav id="emp-nav" aria-label="Main" hidden>
    ${NAMES.map(
      (name) =>
        html`<button type="button" class="nb" data-e=${name} @click=${() => empShow(name)}>
          ${ICO[TABS[name].icon]}<span>${TABS[name].label}</span>
        </button>`,
    )}
  </nav>`;
}

/** Makes a crew phone of the page: at its start, or right after a phone has joined. */
export function empEnter(justJoined: boolean): void {
  if (justJoined) empSetMe({ cutOff: false });
  document.documentElement.classList.add('is-crew');
  element('nav-bar').hidden = true;
  element('emp-app').hidden = false;
  hideLogin();
  // A phone may join while the owner's page is already listening.
  guarded('voice on a crew phone', voiceCrewLockdown);
  empSetMe({ employeeId: empId() });
  empShow(_empTab);
  void startReminders();
  // The timer runs on, and so do the days.
  if (!_empBooted) setInterval(empRender, TICK_MS);
  _empBooted = true;
  if (justJoined) toast("You're on the crew");
}

/** Switched off, the rebuild takes back what was pending. */
async function startReminders(): Promise<void> {
  if (!personalNotifyCfg().on || (await ensureNotifPerms())) empScheduleNotifSync();
}

export function empShow(name: PhoneTab): void {
  _empTab = name;
  window.scrollTo(0, 0);
  for (const pane of document.querySelectorAll('.sc.active')) pane.classList.remove('active');
  element(`e-${name}`).classList.add('active');
  for (const button of document.querySelectorAll<HTMLElement>('.nb')) {
    const isShown = button.dataset.e === name;
    button.classList.toggle('active', isShown);
    button.toggleAttribute('aria-current', isShown);
  }
  if (name === 'msgs') empMarkRead();
  empRender();
  if (name === 'msgs') showLatest();
}

/** Draws what is on show. Runs by itself after every change of what the phone knows. */
export function empRender(): void {
  if (!isEmployeeDevice()) return;
  guarded(`crew phone ${_empTab}`, () =>
    paint(`e-${_empTab}`, html`${_empCutBanner()} ${TABS[_empTab].draw()}`),
  );
  guarded('crew job', _empRefreshJob);
  guarded('crew bell', empRenderBell);
}

/**
 * A sweep has ended, also that of a phone that was asleep since yesterday. Whoever isn't looking hears
 * of work and messages.
 */
export function empOnPulled(): void {
  empRender();
  const nudges: Nudge[] = [];
  if (freshNews.work) {
    const body = 'Your boss has put a job on your schedule.';
    nudges.push({ title: 'New work', body, tag: 'emp-job' });
  }
  if (freshNews.message) {
    const body = _empLastInbound() || 'New message';
    nudges.push({ title: empMe().boss || 'Your boss', body, tag: 'emp-msg' });
  }
  Object.assign(freshNews, { work: false, message: false });
  void empNotify(nudges);
}

function _empCutBanner(): Paintable {
  if (!empMe().cutOff) return nothing;
  return html`<div class="notice red emp-cut" role="alert">
    <p><strong>You've been taken off this crew.</strong></p>
    <p>
      Have a word with your boss. Anything you'd already sent through is with them — nothing you did
      is lost. If you're still on a job, your timer keeps running and you can still stop it.
    </p>
    ${
      empRunning()
        ? html`<p>
            <strong>Stop your timer first</strong> — clearing the phone now would take today's hours
            with it.
          </p>`
        : nothing
    }
    <button type="button" class="btn danger wide" @click=${empClearPhone}>
      Clear this phone & join another crew
    </button>
  </div>`;
}
