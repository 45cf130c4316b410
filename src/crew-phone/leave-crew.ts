/** The two ways off a crew: the member leaves, or clears a phone that the owner has taken off it. */
import { guarded } from '#core/guard';
import { counted } from '#core/text';
import { settled } from '#core/waits';
import { EMPLOYEE_MODE_KEY } from '#data/roles';
import { removeKey, writesSettled, writeText } from '#data/storage';
import { _pqGet, removeItem, waitingIds } from '#features/photos/photo-database';
import { flushPhotoQueue } from '#features/photos/photo-queue';
import { railRemoveConn } from '#features/rail/rail-connections';
import { revokeAsPerson } from '#features/rail/rail-revoke';
import { cancelReminders } from '#services/reminder-service';
import { busyWhile } from '#ui/busy';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { empFlushOutbox } from './phone-outbox';
import { _empOutbox, EMP_K, empConn } from './phone-store';
import { empRunning, empStartTimer, empStopTimer } from './phone-timer';

/** Where the signal is poor: what isn't sent by then counts as waiting. */
const SENDING_MS = 15_000;

let isLeaving = false;

export function crewMarkEmployeeDevice(on: boolean): void {
  if (on) writeText(EMPLOYEE_MODE_KEY, '1');
  else removeKey(EMPLOYEE_MODE_KEY);
}

export async function empLeaveCrew({ currentTarget }: Event): Promise<void> {
  if (isLeaving) return;
  isLeaving = true;
  try {
    await busyWhile(currentTarget, leave);
  } finally {
    isLeaving = false;
  }
}

async function leave(): Promise<void> {
  const question =
    "Leave this crew?\n\nYour phone stops getting jobs from this boss. Everything you've already sent stays with them.";
  if (!(await ask(question))) return;
  const stopped = empStopTimer('', true);
  if (await unsentWork()) {
    toast('Sending what waits…');
    await settled(sendAll(), SENDING_MS);
  }
  const unsent = await unsentWork();
  const lost = `${unsent} never reached your boss and would be lost.\n\nWait for signal and try again, or leave without it?`;
  if (unsent && !(await ask(lost, { yes: 'Leave anyway', no: 'Stay', danger: true }))) {
    // They work on, and would find out in the evening that nothing was counted.
    if (stopped?.jobId) empStartTimer(stopped.jobId);
    return;
  }
  const link = empConn();
  // Without signal the owner's next removal ends it on the rail.
  if (link) await settled(revokeAsPerson(link), SENDING_MS);
  await _empWipePhone();
}

/** The hours first: photos may take all the time that there is. */
async function sendAll(): Promise<void> {
  await empFlushOutbox();
  await flushPhotoQueue();
  await empFlushOutbox();
}

/** What only this phone has, in words; '' when there is nothing. */
async function unsentWork(): Promise<string> {
  const updates = _empOutbox().length;
  const photos = (await crewPhotos()).length;
  return [updates && counted(updates, 'update'), photos && counted(photos, 'photo')]
    .filter(Boolean)
    .join(' and ');
}

async function crewPhotos(): Promise<string[]> {
  const items = await Promise.all((await waitingIds()).map((id) => _pqGet(id).catch(() => null)));
  return items.flatMap((item) => (item?.employeeJobId ? item.id : []));
}

export async function empClearPhone(): Promise<void> {
  const unsent = await unsentWork();
  const running =
    "Your timer is STILL RUNNING and today's hours have not been sent. Stop the timer first if you want them counted.\n\nThis unlinks the phone so it can join another crew.";
  const idle =
    'It unlinks from this crew so you can join another one. Everything you already sent stays with your boss.';
  const lost = unsent && `\n\n${unsent} on this phone never reached your boss and would be lost.`;
  const question = `Clear this phone?\n\n${empRunning() ? running : idle}${lost}`;
  if (await ask(question, { danger: unsent !== '' })) await _empWipePhone();
}

/**
 * First the phone stops being a crew phone, so that an answer that is still under way changes nothing
 * any more. Each step stands alone: whatever fails, the phone ends up free for another crew.
 */
async function _empWipePhone(): Promise<void> {
  const link = empConn();
  crewMarkEmployeeDevice(false);
  if (link) guarded('crew link', () => railRemoveConn(link.connection_id));
  forget();
  await cancelReminders().catch(() => {});
  // Uploaded later, they would go to the next crew.
  for (const id of await crewPhotos()) await removeItem(id).catch(() => {});
  crewMarkEmployeeDevice(false);
  forget();
  await writesSettled();
  location.reload();
}

function forget(): void {
  for (const key of Object.values(EMP_K)) removeKey(key);
}
