import type {
  CrewMember,
  Customer,
  Doc,
  Expense,
  InboxLead,
  Job,
  SavedAddress,
  SavedItem,
  SentLogEntry,
  Subbie,
  TimeEntry,
  Todo,
  Trip,
  Vehicle,
} from '#core/types';
import { K, load } from './store';

/**
 * The record lists in memory, loaded at start and again after every pull. The feature that owns a
 * list changes it and then saves it whole with `save`.
 */
export const lists = {
  jobs: [] as Job[],
  docs: [] as Doc[],
  custs: [] as Customer[],
  ibJobs: [] as InboxLead[],
  exps: [] as Expense[],
  kms: [] as Trip[],
  todos: [] as Todo[],
  /** Ids of stopped recurring-expense series, folded from their records. */
  recurStop: [] as string[],
  sentLog: [] as SentLogEntry[],
  savedAddrs: [] as SavedAddress[],
  subbies: [] as Subbie[],
  vehicles: [] as Vehicle[],
  crew: [] as CrewMember[],
  timeEntries: [] as TimeEntry[],
  prods: [] as SavedItem[],
};

/** The member of `K` under which each list is stored. */
const STORED_AS = {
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
  crew: 'crew',
  timeEntries: 'times',
  prods: 'prods',
} as const satisfies Partial<Record<keyof typeof lists, keyof typeof K>>;

/**
 * Reads the lists as they are stored, all of them or those under some keys; `recurStop` is folded
 * from its records by `loadRecurStop`.
 */
export function readLists(keys?: ReadonlySet<string>): void {
  for (const [name, member] of Object.entries(STORED_AS)) {
    if (keys && !keys.has(K[member])) continue;
    const stored: unknown = load(K[member]);
    Object.assign(lists, { [name]: Array.isArray(stored) ? stored : [] });
  }
}

/** Empties every list, in memory only. */
export function emptyLists(): void {
  for (const name of Object.keys(lists) as (keyof typeof lists)[]) lists[name] = [];
}
