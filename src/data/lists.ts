import type {
  CrewMember,
  Customer,
  Doc,
  Expense,
  InboxLead,
  Job,
  OdometerReading,
  RailConnection,
  RailInvite,
  SavedAddress,
  SavedItem,
  SentLogEntry,
  SettingsGroup,
  StoppedSeries,
  StoredRecord,
  Subbie,
  TimeEntry,
  Todo,
  Trip,
  Vehicle,
} from '#core/types';
import { type HeldList, heldList } from './held-lists';
import { storedGroups } from './storage';
import { dk, K, type StoreKey } from './store';

/** The record lists of the business by name, as they stand by now. They change through `./records`. */
export interface Lists {
  readonly jobs: readonly Job[];
  readonly docs: readonly Doc[];
  readonly custs: readonly Customer[];
  readonly ibJobs: readonly InboxLead[];
  readonly exps: readonly Expense[];
  readonly kms: readonly Trip[];
  readonly todos: readonly Todo[];
  readonly sentLog: readonly SentLogEntry[];
  readonly savedAddrs: readonly SavedAddress[];
  readonly subbies: readonly Subbie[];
  readonly vehicles: readonly Vehicle[];
  readonly odo: readonly OdometerReading[];
  readonly crew: readonly CrewMember[];
  readonly timeEntries: readonly TimeEntry[];
  readonly prods: readonly SavedItem[];
  readonly settings: readonly SettingsGroup[];
  /** The recurring expenses and jobs that somebody has stopped. */
  readonly stoppedSeries: readonly StoppedSeries[];
  readonly railConnections: readonly RailConnection[];
  readonly railInvites: readonly RailInvite[];
}

export type ListName = keyof Lists;
export type RecordOf<Name extends ListName> = Lists[Name][number];

/** The member of `K` under which each list is stored and synced. */
const STORED_AS: Readonly<Record<ListName, keyof typeof K>> = {
  jobs: 'jobs',
  docs: 'docs',
  custs: 'cust',
  ibJobs: 'ib',
  exps: 'exp',
  kms: 'km',
  todos: 'todos',
  sentLog: 'sent',
  savedAddrs: 'savedAddr',
  subbies: 'subbies',
  vehicles: 'vehicles',
  odo: 'odo',
  crew: 'crew',
  timeEntries: 'times',
  prods: 'prods',
  settings: 'settings',
  stoppedSeries: 'recurStop',
  railConnections: 'railConn',
  railInvites: 'railPend',
};

const NAMES = Object.keys(STORED_AS) as ListName[];

export const lists = Object.defineProperties(
  {},
  Object.fromEntries(
    NAMES.map((name) => [name, { enumerable: true, get: () => listOf(name).records }]),
  ),
) as Lists;

export function keyOf(name: ListName): StoreKey {
  return K[STORED_AS[name]];
}

/** The kind under which the backend knows the records of a list. */
export function typeOf(name: ListName): string {
  return keyOf(name).replace(/^vlm_/, '');
}

/** The list that is stored under a key; undefined for a kind that only a later version knows. */
export function listAt(key: string): ListName | undefined {
  return NAMES.find((name) => keyOf(name) === key);
}

export function listOf(name: ListName): HeldList {
  return heldList(dk(keyOf(name)));
}

/** Makes these records the whole list, as they are: nothing is stamped and nothing goes up. */
export function hold<Name extends ListName>(name: Name, records: readonly RecordOf<Name>[]): void {
  listOf(name).replace(records as readonly StoredRecord[]);
}

/** Long lists that the first picture can do without. */
const LATER: readonly ListName[] = ['exps', 'kms', 'sentLog', 'timeEntries'];

/**
 * Reads what the device holds: first what the first picture shows, then the rest. Until both are
 * done nothing may change or decide on records. False when some of it can't be read any more.
 */
export async function readLists(part: 'first' | 'rest'): Promise<boolean> {
  const first: string[] = NAMES.filter((name) => !LATER.includes(name)).map(keyOf);
  const isRest = (key: string) => /^(demo_)?vlm_/.test(key) && !first.includes(key);
  const keys = part === 'first' ? first : [...LATER.map(keyOf), ...(await storedGroups())];
  const wanted = new Set(part === 'first' ? keys : keys.filter(isRest));
  const whole = await Promise.all(Array.from(wanted, (key) => heldList(key).read()));
  return whole.every(Boolean);
}
