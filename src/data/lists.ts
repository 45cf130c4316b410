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

/** Empties every list, in memory only. */
export function emptyLists(): void {
  for (const name of Object.keys(lists) as (keyof typeof lists)[]) lists[name] = [];
}
