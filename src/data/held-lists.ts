import { isObject } from '#core/text';
import type { StoredRecord } from '#core/types';
import { readRows, readText, removeKey, removeRow, writeRow, writeText } from './storage';

/**
 * The record lists by storage key, each record once in memory. On the device a list is cut into
 * pages, so that a change writes a few records and not all of them.
 */

/** In records. Larger pages make a change write more, smaller ones make the start read more rows. */
const PAGE = 32;

/** Ends the name under which text that can't be read is kept aside. */
export const UNREADABLE = '_unreadable';

interface Page {
  readonly row: number;
  readonly records: StoredRecord[];
}

const heldLists = new Map<string, HeldList>();

export function heldList(key: string): HeldList {
  let list = heldLists.get(key);
  if (!list) heldLists.set(key, (list = new HeldList(key)));
  return list;
}

export function heldKeys(): string[] {
  return [...heldLists.keys()];
}

/** Takes the lists whose keys begin so off the device, those of a later version's kinds too. */
export function forgetLists(prefix: 'vlm_' | 'demo_'): void {
  for (const [key, list] of heldLists) if (key.startsWith(prefix)) list.replace([]);
}

export function _hasId(record: unknown): record is StoredRecord {
  const id = (record as Partial<StoredRecord> | null | undefined)?.id;
  return id != null && id !== '';
}

export class HeldList {
  private pages: Page[] = [];
  private readonly pageOf = new Map<string, Page>();
  /** The records of all pages in one, until one of them changes. */
  private all: readonly StoredRecord[] | null = null;

  constructor(private readonly key: string) {}

  get records(): readonly StoredRecord[] {
    return (this.all ??= this.pages.flatMap((page) => page.records));
  }

  find(id: string): StoredRecord | undefined {
    return this.pageOf.get(id)?.records.find((record) => isCalled(record, id));
  }

  /** The record in the place of the one with its id, else at the end. */
  put(record: StoredRecord): void {
    const id = String(record.id);
    const page = this.pageOf.get(id) ?? this.lastPage();
    const place = page.records.findIndex((other) => isCalled(other, id));
    if (place < 0) page.records.push(record);
    else page.records[place] = record;
    this.pageOf.set(id, page);
    this.write(page);
  }

  remove(id: string): void {
    const page = this.pageOf.get(id);
    if (!page) return;
    const place = page.records.findIndex((record) => isCalled(record, id));
    page.records.splice(place, 1);
    this.pageOf.delete(id);
    if (page.records.length) return this.write(page);
    this.pages.splice(this.pages.indexOf(page), 1);
    this.drop(page);
  }

  /** Holds these records and no others. Pages at the front that stay as they are aren't written. */
  replace(records: readonly StoredRecord[]): void {
    const before = this.pages;
    const same = before.findIndex((page, at) => {
      const start = at * PAGE;
      return (
        page.records.length !== PAGE ||
        page.records.some((record, place) => record !== records[start + place])
      );
    });
    const kept = same < 0 ? before.length : same;
    this.pages = before.slice(0, kept);
    this.pageOf.clear();
    for (const page of this.pages) this.place(page);
    for (const page of before.slice(kept)) this.drop(page);
    for (let at = kept * PAGE; at < records.length; at += PAGE) {
      const page = this.newPage(records.slice(at, at + PAGE));
      this.place(page);
      this.write(page);
    }
    this.all = null;
  }

  /** Takes in what the device holds; true unless some of it can't be read any more. */
  async read(): Promise<boolean> {
    const stored = await readRows(this.key);
    let isWhole = true;
    this.pages = stored.map(([row, text]) => {
      const records = contents(text);
      if (!records) this.keepAside(text);
      isWhole &&= !!records;
      return { row: Number(row), records: (records ?? []) as StoredRecord[] };
    });
    this.pageOf.clear();
    for (const page of this.pages) this.place(page);
    this.all = null;
    return this.takeOverText() && isWhole;
  }

  /** The first versions stored a list as one text. What isn't a list is for its feature to convert. */
  private takeOverText(): boolean {
    const text = readText(this.key);
    const stored = contents(text ?? '{}');
    if (isObject(stored)) return true;
    if (stored) this.replace(stored as StoredRecord[]);
    else this.keepAside(text!);
    removeKey(this.key);
    return !!stored;
  }

  /** Somebody may still be able to rescue what it holds. */
  private keepAside(text: string): void {
    writeText(this.key + UNREADABLE, text);
  }

  private lastPage(): Page {
    const last = this.pages.at(-1);
    return last && last.records.length < PAGE ? last : this.newPage([]);
  }

  private newPage(records: StoredRecord[]): Page {
    const page = { row: (this.pages.at(-1)?.row ?? -1) + 1, records };
    this.pages.push(page);
    return page;
  }

  private place(page: Page): void {
    for (const record of page.records) if (_hasId(record)) this.pageOf.set(String(record.id), page);
  }

  private write(page: Page): void {
    this.all = null;
    writeRow(this.key, page.row, () => JSON.stringify(page.records));
  }

  private drop(page: Page): void {
    this.all = null;
    removeRow(this.key, page.row);
  }
}

/** Also numbers were ids once. */
function isCalled(record: StoredRecord, id: string): boolean {
  return record === null ? false : String(record.id) === id;
}

/** The list or the object that a stored text holds; null when it can't be read. */
function contents(text: string): object | null {
  try {
    const stored: unknown = JSON.parse(text || '[]') ?? [];
    return typeof stored === 'object' ? stored : null;
  } catch {
    return null;
  }
}
