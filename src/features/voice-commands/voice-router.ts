import { supervisorFeatureDenied } from '#data/roles';
import { saysToSend } from '#features/voice/voice-answers';
import { _vlogSet } from '#features/voice/voice-log';
import type {
  VoiceDialogue,
  VoiceFields,
  VoiceIntent,
  VoiceIntentName,
} from '#features/voice/voice-intent';
import { _voiceSetStatus, enableMic } from '#features/voice/voice-panel';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { type SaidWords, saidWords } from './said-words';
import { _voiceAddLine } from './voice-add-line';
import { _voiceCreateDoc } from './voice-create-doc';
import { _voiceCreateJob } from './voice-create-job';
import { _voiceCreateTodo } from './voice-create-todo';
import { _voiceDayAgenda } from './voice-day-agenda';
import { _voiceDayWrap } from './voice-day-wrap';
import { _voiceNavJob } from './voice-directions';
import { _voiceSendEmail } from './voice-email';
import { _voiceOfferFallback } from './voice-fallback';
import { _voiceInvoiceDay } from './voice-invoice-day';
import { _voiceInvoiceJob } from './voice-invoice-job';
import { _voiceLogTrip } from './voice-log-trip';
import { _voiceMarkDone } from './voice-mark-done';
import { _voiceSetOdometer } from './voice-odometer';
import { _voiceOmwJob } from './voice-on-my-way';
import { _voiceRecordPayment } from './voice-payment';
import { _voiceReschedule } from './voice-reschedule';
import { _voiceSendDoc } from './voice-send-doc';
import { _voiceTimerCheck, _voiceTimerStart, _voiceTimerStop } from './voice-timer';

/** One dialogue, and which requests lead to it. */
interface VoiceRoute {
  readonly start: VoiceDialogue;
  /** Words that lead here although the AI understood something else, `intent`. */
  readonly heard?: (said: SaidWords, intent: VoiceIntentName | undefined) => boolean;
  /** Words with which the AI can't have meant this one. */
  readonly doubted?: (said: SaidWords) => boolean;
  /** What was said for the other intent, as this dialogue reads it. */
  readonly fieldsOf?: (fields: VoiceFields, transcript: string) => VoiceFields;
  /** There is nothing to start without details. */
  readonly needsFields?: true;
  /** Closed to a restricted supervisor. */
  readonly managed?: ManagedFeature;
}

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

/** The first row that fits decides, so the order counts for those with words. */
const ROUTES: Readonly<Record<Exclude<VoiceIntentName, 'other'>, VoiceRoute>> = {
  record_payment: {
    start: _voiceRecordPayment,
    // "Set a reminder to pay the rego" is no payment of a customer's.
    heard: (said, intent) => said.paid && said.mark && intent !== 'create_todo',
  },
  add_line: {
    start: _voiceAddLine,
    heard: (said, intent) => said.addLine && intent !== 'create_job',
  },
  reschedule_job: {
    start: _voiceReschedule,
    heard: (said) => said.move && said.visit,
    fieldsOf: moveFields,
  },
  send_email: {
    start: _voiceSendEmail,
    heard: (said) => said.email && !said.document,
    doubted: (said) => said.document,
  },
  omw_job: {
    start: _voiceOmwJob,
    heard: (said) => (said.onMyWay || said.message) && !said.document,
    doubted: (said) => said.document || onlyDirections(said),
  },
  nav_job: {
    start: _voiceNavJob,
    heard: onlyDirections,
    doubted: (said) => said.logbook && !said.directions,
  },
  log_trip: {
    start: _voiceLogTrip,
    heard: (said, intent) => intent === 'nav_job' && said.logbook && !said.directions,
    needsFields: true,
    managed: KILOMETRES,
  },
  send_document: {
    start: _voiceSendDoc,
    heard: (said, intent) => (intent === 'send_email' || intent === 'omw_job') && said.document,
    needsFields: true,
  },
  create_job: { start: _voiceCreateJob, needsFields: true },
  create_quote: {
    start: (...request) => _voiceCreateDoc('quote', ...request),
    needsFields: true,
  },
  create_invoice: {
    start: (...request) => _voiceCreateDoc('invoice', ...request),
    needsFields: true,
  },
  invoice_day: {
    start: _voiceInvoiceDay,
    heard: (said, intent) => intent === 'invoice_job' && said.wholeDay,
    fieldsOf: batchFields,
  },
  invoice_job: { start: _voiceInvoiceJob, needsFields: true },
  mark_job_done: { start: _voiceMarkDone, needsFields: true },
  timer_start: { start: _voiceTimerStart, managed: TIMERS },
  timer_stop: { start: _voiceTimerStop, managed: TIMERS },
  timer_check: { start: _voiceTimerCheck, managed: TIMERS },
  set_odometer: { start: _voiceSetOdometer, needsFields: true, managed: ODOMETER },
  create_todo: { start: _voiceCreateTodo, needsFields: true, managed: TODOS },
  day_wrap: {
    start: _voiceDayWrap,
    heard: (said, intent) => intent === 'day_agenda' && said.whatIsLeft,
  },
  day_agenda: { start: _voiceDayAgenda },
};

/** Starts the one dialogue that a take is for. What can't be routed keeps its words on screen. */
export function _voiceRoute(intent: VoiceIntent, transcript: string): void | Promise<void> {
  enableMic();
  const route = routeOf(intent, transcript);
  if (!route) {
    voice._voiceState = 'idle';
    _voiceSetStatus('Heard you — can’t do that one yet');
    const message = 'I couldn’t match that to an action yet — your words are saved below.';
    return _voiceOfferFallback(transcript, message);
  }
  if (route.managed && supervisorFeatureDenied(route.managed.label)) {
    voice._voiceState = 'idle';
    _voiceSetStatus(route.managed.status);
    return void _voiceSpeak(route.managed.spoken);
  }
  let fields = intent.fields ?? {};
  if (route.intent !== intent.intent) {
    _vlogSet('intent', `${route.intent}(guard)`);
    fields = route.fieldsOf?.(fields, transcript) ?? fields;
  }
  return route.start(fields, transcript, intent.confidence ?? {});
}

/** The dialogue for a request; undefined when there is none. */
export function routeOf(
  { intent, fields, _fast }: VoiceIntent,
  transcript: string,
): (VoiceRoute & { readonly intent: string }) | undefined {
  const said = saidWords(transcript);
  const routes = Object.entries(ROUTES).map(([name, route]) => ({ intent: name, ...route }));
  return routes.find((route) => {
    if (route.intent === intent) {
      return (fields || !route.needsFields) && (_fast || !route.doubted?.(said));
    }
    // A fast match accounts for every word: "bill the lot and email them" is no e-mail.
    return !_fast && route.heard?.(said, intent);
  });
}

/** When they also say that they're on the way, it's the message that is wanted. */
function onlyDirections(said: SaidWords): boolean {
  return said.directions && !(said.onMyWay || said.message || said.logbook || said.document);
}

/** "Move the job to Friday" that was taken for a new one: its day and time are where the job goes. */
function moveFields(fields: VoiceFields): VoiceFields {
  const { newDate, newTime, date, time, jobType, jobKeywords } = fields;
  if (newDate || newTime || !(date || jobType)) return fields;
  return {
    ...fields,
    newDate: date,
    newTime: time,
    time: null,
    jobKeywords: jobKeywords ?? jobType,
  };
}

/** "Invoice every job and send them" that was taken for one job. */
function batchFields({ dayContext, sendIt }: VoiceFields, transcript: string): VoiceFields {
  return {
    dayContext: /\byesterday\b/i.test(transcript) ? 'yesterday' : dayContext || 'today',
    sendIt: saysToSend(transcript) ?? sendIt,
  };
}
