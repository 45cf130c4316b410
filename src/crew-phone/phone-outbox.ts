import type { CrewToOwner, SentEvents, SentType } from '#core/rail-events';
import { writesSettled } from '#data/storage';
import { _railPushAttempt, isRetryable } from '#features/rail/rail-push';
import { toast } from '#ui/message-bar';
import { noteRefused } from './phone-news';
import {
  _empOutbox,
  _empSave,
  EMP_K,
  empConn,
  empMe,
  phoneId,
  type WaitingEvent,
} from './phone-store';

/**
 * Everything that a crew member does leaves the phone as an event, in the order in which it was done:
 * a receipt must not arrive before its expense. Each is stored before it's sent, so that neither a lost
 * signal nor an empty battery loses a day's hours.
 */

const MOST_WAITING = 200;
/** Said again by whatever comes after it. All others are kept, however many there are. */
const SPARE: readonly SentType[] = ['job.onway', 'home.set'];

/** What somebody is told of an event that the rail will never take. */
const NAMES: Readonly<Record<keyof CrewToOwner, string>> = {
  'job.done': 'A finished job',
  'job.onway': 'Being on your way',
  'job.reopened': 'A job that you opened again',
  'time.started': 'The start of your timer',
  'time.stopped': 'Your hours',
  'line.added': 'Work that you added',
  'photo.added': 'A photo',
  'expense.added': 'An expense',
  'expense.receipt': 'A receipt',
  'trip.added': 'A trip',
  'home.set': 'Where you start from',
  'vehicle.added': 'Your vehicle',
  'odometer.read': 'Your odometer',
  'message.sent': 'A message',
  'push.token': 'Your phone',
};

let lastRound: Promise<unknown> = Promise.resolve();

/** Sends an event behind those that wait. True when it has arrived, false while it waits. */
export async function empPush<Type extends keyof CrewToOwner>(
  type: Type,
  payload: CrewToOwner[Type],
  cid = phoneId(type),
): Promise<boolean> {
  _empQueue({ type, payload: payload as SentEvents[Type], cid });
  await empFlushOutbox();
  return !_empOutbox().some((event) => event.cid === cid);
}

/**
 * Says that something is on its way, if there's a message for it. From a phone that was taken off the crew
 * nothing is.
 */
export function toastSent(message = ''): void {
  const told = empMe().cutOff ? 'Not sent — you’ve been taken off this crew' : message;
  if (told) toast(told);
}

export function _empQueue(event: WaitingEvent): void {
  write([..._empOutbox().filter(({ cid }) => cid !== event.cid), event]);
}

function write(events: readonly WaitingEvent[]): void {
  const spare = events
    .filter(({ type }) => SPARE.includes(type))
    .slice(0, Math.max(0, events.length - MOST_WAITING));
  _empSave(
    EMP_K.outbox,
    events.filter((event) => !spare.includes(event)),
  );
}

/** Sends what waits, oldest first, until something has to wait again. Answers how much has arrived. */
export function empFlushOutbox(): Promise<number> {
  const round = lastRound.then(sendWaiting);
  lastRound = round.catch(() => {});
  return round;
}

async function sendWaiting(): Promise<number> {
  let sent = 0;
  for (;;) {
    const [event] = _empOutbox();
    const link = empConn();
    if (!event || !link) return sent;
    // Sent before it's stored, it could be made a second time after a restart.
    await writesSettled();
    const result = await _railPushAttempt(event.type, event.payload, event.cid, link);
    if (result.landed === false && mayStillLand(result.status)) return sent;
    write(_empOutbox().filter(({ cid }) => cid !== event.cid));
    if (result.landed === false) giveUp(event, result.status);
    else sent++;
  }
}

/** A phone that was taken off the crew keeps what it has: it's the link that is refused, not the event. */
function mayStillLand(status: number): boolean {
  return isRetryable(status) || status === 401 || status === 403;
}

/** It must not hold up a day's hours. */
function giveUp({ type }: WaitingEvent, status: number): void {
  console.warn(`[EMP OUTBOX] ${type} was refused for good with status ${status}`);
  noteRefused(NAMES[type as keyof CrewToOwner]);
}
