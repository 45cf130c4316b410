/** Finds records by words that may stand anywhere in them. */
import { newestFirst } from '#core/records';
import type { Customer, Doc, Expense, Job, LineItem, StoredRecord } from '#core/types';
import { wait } from '#core/waits';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { maySee } from '#data/roles';

/** How many rows of a group are shown. */
const _SEARCH_CAP = 12;

/** In records: a few milliseconds' work. */
const SLICE = 500;

export interface Found<T> {
  /** The first of them. */
  rows: readonly T[];
  count: number;
}

interface SearchResult {
  jobs: Found<Job>;
  docs: Found<Doc>;
  custs: Found<Customer>;
  exps: Found<Expense>;
  total: number;
}

/**
 * What a record can be found by. Records never change, their lists get new ones: each is read once,
 * however often somebody searches.
 */
const texts = new WeakMap<StoredRecord, string>();

export function runSearch(query: string): SearchResult {
  // "INV-020" means that number, and not every invoiced job with an 020 somewhere.
  const asTyped = holding(query.split(/\s+/).map(_sFlat).filter(Boolean));
  return asTyped.total ? asTyped : holding(_sTokens(query));
}

function holding(words: readonly string[]): SearchResult {
  const exps = maySee('exps') ? lists.exps : [];
  const jobs = matches(lists.jobs, words, jobTexts)
    .filter((job) => !job.seriesHidden)
    .sort(newestFirst);
  const docs = numberedFirst(matches(lists.docs, words, docTexts).toSorted(newestFirst), words);
  const custs = matches(lists.custs, words, customerTexts).toSorted(byName);
  const found = {
    jobs: firstOf(jobs),
    docs: firstOf(docs),
    custs: firstOf(custs),
    exps: firstOf(matches(exps, words, expenseTexts).toSorted(newestFirst)),
  };
  const total = Object.values(found).reduce((sum, { count }) => sum + count, 0);
  return { ...found, total };
}

/**
 * Reads what hasn't been read since it changed, a little at a time: the first letter needn't wait for
 * it, and neither does whoever types meanwhile.
 */
export async function readForSearch(): Promise<void> {
  await readSlices(lists.jobs, jobTexts);
  await readSlices(lists.docs, docTexts);
  await readSlices(lists.custs, customerTexts);
  await readSlices(lists.exps, expenseTexts);
}

async function readSlices<T extends StoredRecord>(
  records: readonly T[],
  fields: Texts<T>,
): Promise<void> {
  for (let start = 0; start < records.length; start += SLICE) {
    for (const record of records.slice(start, start + SLICE)) textOf(record, fields);
    await wait(0);
  }
}

/** The words of a query; it must hold them all. */
export function _sTokens(query: string): string[] {
  return _sNorm(query)
    .split(/[^a-z0-9]+/)
    .filter(Boolean);
}

function _sNorm(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '');
}

/** Letters and digits alone, so that "inv020" finds INV-020. */
function _sFlat(text: string): string {
  return _sNorm(text).replace(/[^a-z0-9]+/g, '');
}

type Texts<T> = (record: T) => unknown[];

function textOf<T extends StoredRecord>(record: T, fields: Texts<T>): string {
  let text = texts.get(record);
  if (text === undefined) {
    // Apart from each other: else QT-3440 at 21 High St would hold "021".
    text = fields(record)
      .map((part) => _sFlat(String(part ?? '')))
      .join(' ');
    texts.set(record, text);
  }
  return text;
}

function matches<T extends StoredRecord & { customerId?: string | null }>(
  records: readonly T[],
  words: readonly string[],
  fields: Texts<T>,
): T[] {
  if (!words.length) return [];
  return records.filter((record) => {
    const text = textOf(record, fields);
    // The saved customer's name isn't part of the record, and changes by itself.
    const customer = find('custs', record.customerId);
    const name = customer ? nameOf(customer) : '';
    return words.every((word) => text.includes(word) || name.includes(word));
  });
}

const names = new WeakMap<Customer, string>();

function nameOf(customer: Customer): string {
  let name = names.get(customer);
  if (name === undefined) names.set(customer, (name = _sFlat(String(customer.name ?? ''))));
  return name;
}

function jobTexts(job: Job): unknown[] {
  const { customerName, type, address, notes, siteContact, phone, custEmail, status } = job;
  return [
    customerName,
    type,
    address,
    notes,
    siteContact,
    phone,
    custEmail,
    status,
    ...lineTexts(job.lineItems),
  ];
}

function docTexts(doc: Doc): unknown[] {
  const { number, customerName, siteAddress, description, notes, scope, custEmail, status } = doc;
  return [
    number,
    customerName,
    siteAddress,
    description,
    notes,
    scope,
    custEmail,
    status,
    ...lineTexts(doc.items),
  ];
}

function lineTexts(lines: readonly LineItem[] | undefined): unknown[] {
  return Array.isArray(lines) ? lines.flatMap((line: LineItem) => [line?.desc, line?.unit]) : [];
}

function customerTexts({ name, phone, email, address, notes, custTaxNo }: Customer): unknown[] {
  return [name, phone, email, address, notes, custTaxNo];
}

function expenseTexts({ category, note, paidTo, amount, subTaxNo }: Expense): unknown[] {
  return [category, note, paidTo, amount, subTaxNo];
}

/** "021" may stand in every postcode of the suburb: who types it means INV-021. */
function numberedFirst(docs: readonly Doc[], [word = '', ...others]: readonly string[]): Doc[] {
  const isMeant = ({ number }: Doc) =>
    !others.length && Number(/\d+$/.exec(String(number))?.[0]) === Number(word);
  return [...docs.filter(isMeant), ...docs.filter((doc) => !isMeant(doc))];
}

const NAMES = new Intl.Collator('en-AU', { sensitivity: 'base', numeric: true });

function byName(one: Customer, other: Customer): number {
  return NAMES.compare(one.name ?? '', other.name ?? '');
}

function firstOf<T>(records: readonly T[]): Found<T> {
  return { rows: records.slice(0, _SEARCH_CAP), count: records.length };
}
