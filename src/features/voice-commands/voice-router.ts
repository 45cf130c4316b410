/*
 * Takes a recognised intent with its transcript and starts the one dialogue that fits. routeOf
 * lets meantBy correct the intent from the words, then joins the corrected intent and fields with
 * the matching entry of ROUTES. _voiceRoute turns away what has no route or is closed to this
 * user, announces that a second request must wait, and only then hands over fields, transcript and
 * confidence. That announcement is awaited, so the take is checked again before anything starts.
 */
import { supervisorFeatureDenied } from '#data/roles';
import { forgetLeftOff } from '#features/documents/unclear-work';
import { _vlogSet } from '#features/voice/voice-log';
import type { VoiceDialogue, VoiceIntent, VoiceIntentName } from '#features/voice/voice-intent';
import { _voiceSetStatus, enableMic } from '#features/voice/voice-panel';
import { sameTake, voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { toast } from '#ui/message-bar';
import { _voiceAddLine } from './voice-add-line';
import { _voiceCreateDoc } from './voice-create-doc';
import { _voiceCreateJob } from './voice-create-job';
import { _voiceCreateTodo } from './voice-create-todo';
import { _voiceDayAgenda } from './voice-day-agenda';
import { _voiceDayWrap } from './voice-day-wrap';
import { _voiceNavJob } from './voice-directions';
import { _voiceSendEmail } from './voice-email';
import { _voiceInvoiceDay } from './voice-invoice-day';
import { _voiceInvoiceJob } from './voice-invoice-job';
import { _voiceLogTrip } from './voice-log-trip';
import { _voiceMarkDone } from './voice-mark-done';
import { meantBy } from './voice-mix-ups';
import { _voiceSetOdometer } from './voice-odometer';
import { _voiceOmwJob } from './voice-on-my-way';
import { giveUp } from './voice-outcome';
import { _voiceRecordPayment } from './voice-payment';
import { _voiceReschedule } from './voice-reschedule';
import { _voiceSendDoc } from './voice-send-doc';
import { _voiceTimerCheck, _voiceTimerStart, _voiceTimerStop } from './voice-timer';

const ONE_AT_A_TIME = 'One at a time. Say the other one afterwards.';

/** One dialogue, and what it needs. */
interface VoiceRoute {
  readonly start: VoiceDialogue;
  /** There is nothing to start without details. */
  readonly needsFields?: true;
  /** Closed to a restricted supervisor. */
  readonly managed?: ManagedFeature;
}

/**
 * The label does double duty: it is also what supervisorFeatureDenied is asked about. The status
 * goes to the voice panel and the spoken text is read aloud.
 */
interface ManagedFeature {
  /** What the message bar calls it. */
  readonly label: string;
  readonly status: string;
  readonly spoken: string;
}

const KILOMETRES = {
  label: 'Kilometre logging',
  status: 'The owner or office manages kilometres',
  spoken: 'Kilometre records are managed by the owner or office.',
};
const ODOMETER = {
  label: 'Odometer logging',
  status: 'The owner or office manages kilometres',
  spoken: 'Odometer records are managed by the owner or office.',
};
const TIMERS = {
  label: 'Job timers',
  status: 'The owner or office manages timers',
  spoken: 'Job timers are managed by the owner or office.',
};
const TODOS = {
  label: 'To-Dos',
  status: 'The owner or office manages To-Dos',
  spoken: 'To-Dos are managed by the owner or office.',
};

/**
 * The Record type demands an entry for each intent name except other, so a newly added name fails
 * type checking until it has a dialogue here.
 */
const ROUTES: Readonly<Record<Exclude<VoiceIntentName, 'other'>, VoiceRoute>> = {
  record_payment: { start: _voiceRecordPayment },
  add_line: { start: _voiceAddLine },
  reschedule_job: { start: _voiceReschedule },
  send_email: { start: _voiceSendEmail },
  omw_job: { start: _voiceOmwJob },
  nav_job: { start: _voiceNavJob },
  log_trip: { start: _voiceLogTrip, needsFields: true, managed: KILOMETRES },
  send_document: { start: _voiceSendDoc, needsFields: true },
  create_job: { start: _voiceCreateJob, needsFields: true },
  create_quote: {
    // Quotes and invoices share one dialogue; the wrapper puts the kind in front of the usual
    // arguments.
    start: (...request) => _voiceCreateDoc('quote', ...request),
    needsFields: true,
  },
  create_invoice: {
    start: (...request) => _voiceCreateDoc('invoice', ...request),
    needsFields: true,
  },
  invoice_day: { start: _voiceInvoiceDay },
  invoice_job: { start: _voiceInvoiceJob, needsFields: true },
  mark_job_done: { start: _voiceMarkDone, needsFields: true },
  timer_start: { start: _voiceTimerStart, managed: TIMERS },
  timer_stop: { start: _voiceTimerStop, managed: TIMERS },
  timer_check: { start: _voiceTimerCheck, managed: TIMERS },
  set_odometer: { start: _voiceSetOdometer, needsFields: true, managed: ODOMETER },
  create_todo: { start: _voiceCreateTodo, needsFields: true, managed: TODOS },
  day_wrap: { start: _voiceDayWrap },
  day_agenda: { start: _voiceDayAgenda },
};

/** Starts the one dialogue that a take is for. What can't be routed keeps its words on screen. */
export async function _voiceRoute(intent: VoiceIntent, transcript: string): Promise<void> {
  enableMic();
  const route = routeOf(intent, transcript);
  if (!route) {
    return giveUp(
      { outcome: 'unmatched', status: 'Heard you — can’t do that one yet' },
      transcript,
      'I couldn’t match that to an action yet — your words are saved below.',
    );
  }
  if (route.managed && supervisorFeatureDenied(route.managed.label)) {
    // No dialogue takes over after this refusal, so the state is reset here. The speech is started
    // but not waited for.
    voice._voiceState = 'idle';
    _voiceSetStatus(route.managed.status);
    return void _voiceSpeak(route.managed.spoken);
  }
  // Logged only when the intent was corrected: invoice_job taken as invoice_day is noted as
  // invoice_day(guard).
  if (route.intent !== intent.intent) _vlogSet('intent', `${route.intent}(guard)`);
  if (intent.more) {
    // Has to be taken before the await. Asked for afterwards, it would describe whichever take is
    // current by then, and a request that the user had left would still start.
    const isOn = sameTake();
    toast(ONE_AT_A_TIME);
    await _voiceSpeak(ONE_AT_A_TIME);
    if (!isOn()) return;
  }
  // Stands below the take check, so an abandoned request leaves this untouched.
  forgetLeftOff();
  await route.start(route.fields, transcript, intent.confidence ?? {});
}

/** The dialogue for a request, and the fields that it gets; undefined when there is none. */
export function routeOf({ intent, fields }: VoiceIntent, transcript: string) {
  // Null fields become an empty object for the correction, which can still fill in details from
  // the words.
  const meant = meantBy(intent, fields ?? {}, transcript);
  if (!meant.intent || meant.intent === 'other') return undefined;
  const route: VoiceRoute = ROUTES[meant.intent];
  // The test is on the fields as they arrived, not on those that meantBy returns: null is refused
  // where fields are needed, while an empty object passes. The corrected intent decides whether
  // they are needed. Spreading meant adds its intent and fields to the table entry, which holds
  // neither.
  return route.needsFields && !fields ? undefined : { ...route, ...meant };
}
