/**
 * What people tell the app's makers from Help: reports, which wait on the device until the backend
 * has taken them, and how each answer turned out, which is sent once or not at all.
 */
import { parseList } from '#core/text';
import { efFetch } from '#data/backend-client';
import { _isDemoMode } from '#data/mode';
import { uidKey } from '#data/session';
import { readText, writeText } from '#data/storage';
import { staysInDemo } from '#features/demo/demo-outside';
import { IS_WEB_APP } from '#platform/browser-adapter';
import { IS_DESKTOP_APP } from '#platform/desktop-adapter';
import { toast } from '#ui/message-bar';
import {
  control,
  element,
  focusField,
  focusSurface,
  html,
  paint,
  type TemplateResult,
} from '#ui/paint';
import { HELP_FAQ_VERSION } from './help-catalogue';
import { helpRole } from './help-search';
import { help, newUuid } from './help-session';

const TITLES = {
  bug: 'Report a problem',
  feature: 'Request a feature',
  bad_answer: 'Flag this answer',
};

type ReportKind = keyof typeof TITLES;

interface HelpReport {
  action: 'report';
  /** Stays the same for every try, so that the backend keeps a report once. */
  report_id: string;
  kind: ReportKind;
  text: string;
  kb_version: string;
  question: string;
  answer: string;
  source: string;
}

const FUNCTION = 'help-report';
const QUEUE_KEY = 'vlm_help_report_queue';
const MOST_WAITING = 20;
const SHORTEST_NOTE = 3;
/** Nobody sees the queue being sent, but a hung request would hold the rest of it. */
const ANSWER_LIMIT_MS = 20_000;
/** The session has ended, or the service is too busy: later it may well take the report. */
const PASSING = [401, 403, 404, 408, 425, 429];

let _helpReportKind: ReportKind = 'bug';
let isFlushing = false;

export function reportPanel(): TemplateResult {
  const onSubmit = (event: Event) => {
    event.preventDefault();
    void helpSubmitReport();
  };
  return html`<form class="panel" id="help-report-panel" hidden novalidate @submit=${onSubmit}>
    <h2 id="help-report-title"></h2>
    <p class="soft">
      Only when you tap Send will this note, your current Help question and the answer be sent to
      Kestravon.
    </p>
    <textarea
      id="help-report-text"
      aria-labelledby="help-report-title"
      maxlength="4000"
      placeholder="Tell us what happened or what would help"
    ></textarea>
    <div class="help-buttons">
      <button class="btn gold" id="help-report-send">Send</button>
      <button type="button" class="btn quiet" @click=${closeReport}>Cancel</button>
    </div>
  </form>`;
}

export function helpOpenReport(kind: ReportKind = 'bug'): void {
  if (helpRole() === 'crew') return;
  _helpReportKind = kind;
  paint('help-report-title', TITLES[kind]);
  control('help-report-text').value = '';
  element('help-report-panel').hidden = false;
  focusField('help-report-text');
}

export function closeReport(): void {
  const panel = element('help-report-panel');
  // Escape only reaches what holds the focus, and the pressed button goes.
  if (panel.contains(document.activeElement)) focusSurface(panel.closest('.fs-screen'));
  panel.hidden = true;
}

async function helpSubmitReport(): Promise<void> {
  const text = control('help-report-text').value.trim();
  if (text.length < SHORTEST_NOTE) {
    toast('Add a short note so we know what happened');
    control('help-report-text').focus();
    return;
  }
  if (staysInDemo()) return;
  const { classList } = element('help-report-send');
  if (classList.contains('busy')) return;
  classList.add('busy');
  const report: HelpReport = {
    action: 'report',
    report_id: newUuid() ?? randomId(),
    kind: _helpReportKind,
    text,
    kb_version: HELP_FAQ_VERSION,
    question: control('help-question').value.slice(0, 2000),
    answer: help._helpLast?.answer.slice(0, 4000) ?? '',
    source: help._helpLast?.source ?? 'none',
  };
  // Another business may be on the device by the time that the answer comes.
  const key = _helpQueueKey();
  if ((await send(report)) === 'accepted') {
    toast('Report received — thank you');
    // Meanwhile somebody may have begun another one.
    if (control('help-report-text').value.trim() === text) closeReport();
  } else {
    _helpWriteQueue([..._helpReadQueue(key), report], key);
    toast('Report saved — Kestravon will retry automatically');
  }
  classList.remove('busy');
}

function randomId(): string {
  const digits = Math.random().toString(16).slice(2, 14).padEnd(12, '0');
  return `00000000-0000-4000-8000-${digits}`;
}

type Outcome = 'accepted' | 'refused' | 'later';

/** Refused is what the backend won't take however often it's sent. */
async function send(report: HelpReport): Promise<Outcome> {
  try {
    const response = await efFetch(FUNCTION, report, AbortSignal.timeout(ANSWER_LIMIT_MS));
    const reply = (await response.json().catch(() => null)) as { accepted?: unknown } | null;
    if (response.ok && reply?.accepted === true) return 'accepted';
    const isFinal = response.ok
      ? reply?.accepted === false
      : response.status < 500 && !PASSING.includes(response.status);
    return isFinal ? 'refused' : 'later';
  } catch {
    return 'later';
  }
}

/** Each business has a queue of its own: it waits while another one's data is on the device. */
export function _helpQueueKey(): string {
  return uidKey(QUEUE_KEY);
}

export function _helpReadQueue(key = _helpQueueKey()): HelpReport[] {
  return parseList(readText(key));
}

export function _helpWriteQueue(reports: readonly HelpReport[], key = _helpQueueKey()): void {
  writeText(key, JSON.stringify(reports.slice(-MOST_WAITING)));
}

/** Sends the reports that wait, oldest first, until one has to wait again. A refused one goes. */
export async function helpFlushReports(): Promise<void> {
  if (isFlushing || _isDemoMode || !navigator.onLine || helpRole() === 'crew') return;
  isFlushing = true;
  try {
    await flush(_helpQueueKey());
  } finally {
    isFlushing = false;
  }
}

async function flush(key: string): Promise<void> {
  let accepted = 0;
  for (const report of _helpReadQueue(key)) {
    // Somebody else's business may be on the device by now.
    if (_helpQueueKey() !== key) return;
    const outcome = await send(report);
    if (outcome === 'later') return;
    if (outcome === 'accepted') accepted++;
    else console.warn('[HELP] a report was refused', report);
    // Read anew: another report may have been queued meanwhile.
    _helpWriteQueue(
      _helpReadQueue(key).filter(({ report_id }) => report_id !== report.report_id),
      key,
    );
  }
  if (accepted && !_helpReadQueue(key).length) toast('Your waiting Help report was sent');
}

/** Tells how an answer turned out, without a word of what was asked. */
export function _helpMetric(outcome: string): void {
  const role = helpRole();
  if (role === 'crew' || _isDemoMode || !help._helpInteraction) return;
  const metric = {
    action: 'metric',
    interaction_id: help._helpInteraction,
    outcome: outcome.slice(0, 40),
    source: help._helpLast?.source ?? 'none',
    faq_ids: help._helpLast?.faqIds ?? [],
    kb_version: HELP_FAQ_VERSION,
    role,
    platform: IS_DESKTOP_APP ? 'desktop' : IS_WEB_APP ? 'web' : 'phone',
    app_build: globalThis.__VLM_HTML_BUILD__ ?? '',
  };
  efFetch(FUNCTION, metric).catch(() => {});
}
