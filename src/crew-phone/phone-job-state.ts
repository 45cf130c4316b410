import { todayStr } from '#core/days';
import { ask } from '#ui/dialogs';
import { empPush, toastSent } from './phone-outbox';
import { empScheduleNotifSync } from './phone-reminders';
import { changeJob, empConn, empJobById, type EmpState, phoneId } from './phone-store';
import { empStopTimer } from './phone-timer';

const EVENTS = {
  done: { type: 'job.done', word: 'done', message: 'Sent to your boss' },
  onway: { type: 'job.onway', word: 'onway', message: "Your boss knows you're on the way" },
  '': { type: 'job.reopened', word: 'reopen', message: '' },
} as const;
const ID_LENGTH = 120;

/** Says how far a job is. The member says it themselves: nothing here reads where the phone is. */
export async function empSetState(jobId: string, state: EmpState): Promise<void> {
  if (isAlready(jobId, state)) return;
  const question =
    "Mark this job done?\n\nIt comes off your list and your boss is told it's finished.";
  if (state === 'done' && !(await ask(question))) return;
  // The owner may have taken it away, or a second press may have answered, in the meantime.
  if (isAlready(jobId, state)) return;
  const { statusAt = 0 } = empJobById(jobId)!;
  changeJob(jobId, () => ({ empState: state, saidOn: todayStr(), statusAt: statusAt + 1 }));
  empScheduleNotifSync();
  if (state === 'done') empStopTimer(jobId, true);
  const { type, word, message } = EVENTS[state];
  const news = { jobId, at: Date.now(), read: empConn()?.cursor, statusAt };
  void empPush(type, news, `${phoneId(word)}_${jobId.slice(0, ID_LENGTH)}`);
  toastSent(message);
}

function isAlready(jobId: string, state: EmpState): boolean {
  return (empJobById(jobId)?.empState ?? state) === state;
}
