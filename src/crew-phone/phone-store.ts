import { todayStr } from '#core/days';
import type { CrewJob, SentEvents, SentType } from '#core/rail-events';
import { freshId } from '#core/records';
import { parseList, parseObject } from '#core/text';
import type { Coordinates, Photo, TimeEntry } from '#core/types';
import { readText, writeText } from '#data/storage';
import { railConnsOf, type RailLink } from '#features/rail/rail-connections';
import { toast } from '#ui/message-bar';

/**
 * All that a crew phone knows. It has no account: these keys stand apart from the business's lists,
 * are never synced and never backed up, so that nothing of one business gets into another's.
 */

export const EMP_K = {
  jobs: 'vlm_emp_jobs',
  times: 'vlm_emp_times',
  msgs: 'vlm_emp_msgs',
  me: 'vlm_emp_me',
  outbox: 'vlm_emp_outbox',
  read: 'vlm_emp_read',
  addrs: 'vlm_emp_addrs',
  kmdone: 'vlm_emp_kmdone',
  notifs: 'vlm_emp_notifs',
  settings: 'vlm_emp_settings',
} as const;

/** What the crew member says of the job: on the way, done, or neither yet. */
export type EmpState = '' | 'onway' | 'done';

export interface PhonePhoto extends Partial<Photo> {
  /** Taken on this phone, and not yet among those that the owner sends. */
  readonly _crewLocal?: boolean;
}

/** The phone's copy of a job: never a price or a document. */
export interface PhoneJob extends Omit<CrewJob, 'photos'> {
  readonly photos?: readonly PhonePhoto[];
  readonly empState: EmpState;
  /** The day on which the member said so. */
  readonly saidOn?: string;
  /** The last change of its status that the phone knows, in the time of the business's records. */
  readonly statusAt?: number;
}

export interface PhoneMessage {
  readonly id: string;
  readonly text: string;
  /** The crew member's own. */
  readonly mine: boolean;
  readonly at: number;
  readonly unread?: boolean;
}

interface PhoneProfile {
  readonly name: string;
  /** The business's name. */
  readonly boss: string;
  /** The phone's slot on the crew. */
  readonly employeeId: string;
  /** Where the member's day starts: an address that they typed, never a position. */
  readonly homeAddr: string;
  readonly homeLat: number | null;
  readonly homeLng: number | null;
  readonly vehicleId: string;
  readonly vehicleName: string;
  /** The questions before the first trip have been answered. */
  readonly setupDone: boolean;
  /** The owner has taken this phone off the crew. */
  readonly cutOff: boolean;
}

interface PhoneAddress extends Coordinates {
  readonly label: string;
  readonly address: string;
}

export interface PhoneNotice {
  readonly id: string;
  readonly kind: 'new' | 'change' | 'removed' | 'refused';
  readonly text: string;
  readonly sub: string;
  readonly jobId: string;
  readonly at: number;
  readonly read: boolean;
}

/** An event that waits to be sent. */
export interface WaitingEvent<Type extends SentType = SentType> {
  readonly type: Type;
  readonly payload: SentEvents[Type];
  /** The same for every attempt: the rail takes an event once. */
  readonly cid: string;
}

/** Calls that go up: filled in src/app. */
export const phoneStoreHooks = {
  /** Something that the screens show has changed: once a turn. */
  changed: (): void => {},
};

let isTold = false;

export function _empSave(key: string, value: unknown): void {
  writeText(key, JSON.stringify(value), () => toast('Device storage full'));
  if (isTold) return;
  isTold = true;
  queueMicrotask(() => {
    isTold = false;
    phoneStoreHooks.changed();
  });
}

function listOf<Entry>(key: string): readonly Entry[] {
  return parseList(readText(key));
}

/** Work may go on for days: the member sets out again on each of them. */
export function empJobs(): readonly PhoneJob[] {
  const today = todayStr();
  return listOf<PhoneJob>(EMP_K.jobs).map((job) =>
    job.empState === 'onway' && job.saidOn !== today ? { ...job, empState: '' } : job,
  );
}

export function empJobById(id: string): PhoneJob | null {
  return empJobs().find((job) => job.id === id) ?? null;
}

/** Changes a job of the phone's list; nothing happens when it isn't there any more. */
export function changeJob(id: string, change: (job: PhoneJob) => Partial<PhoneJob>): void {
  if (!empJobById(id)) return;
  const jobs = empJobs().map((job) => (job.id === id ? { ...job, ...change(job) } : job));
  _empSave(EMP_K.jobs, jobs);
}

/** The sessions of work in the order in which they began. */
export function empTimes(): readonly TimeEntry[] {
  return listOf(EMP_K.times);
}

export function empMsgs(): readonly PhoneMessage[] {
  return listOf(EMP_K.msgs);
}

export function empNotifs(): readonly PhoneNotice[] {
  return listOf(EMP_K.notifs);
}

export function empAddrs(): readonly PhoneAddress[] {
  return listOf(EMP_K.addrs);
}

/** Oldest first. */
export function _empOutbox(): readonly WaitingEvent[] {
  return listOf(EMP_K.outbox);
}

export function empMe(): PhoneProfile {
  return {
    name: '',
    boss: '',
    employeeId: '',
    homeAddr: '',
    homeLat: null,
    homeLng: null,
    vehicleId: '',
    vehicleName: '',
    setupDone: false,
    cutOff: false,
    ...parseObject(readText(EMP_K.me)),
  };
}

export function empSetMe(patch: Partial<PhoneProfile>): void {
  _empSave(EMP_K.me, { ...empMe(), ...patch });
}

/** The rail refuses this phone. Nothing is wiped: a timer may run, and hours may wait here. */
export function empCutOff(): void {
  if (!empMe().cutOff) empSetMe({ cutOff: true });
}

/** The phone's one link: a crew phone belongs to one crew. */
export function empConn(): RailLink | null {
  return railConnsOf('employee')[0] ?? null;
}

export function empId(): string {
  return empConn()?.employeeId || empMe().employeeId;
}

/** An id of something that this phone makes. */
export function phoneId(prefix: string): string {
  return freshId(`${prefix}_`);
}
