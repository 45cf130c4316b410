import { isObject } from '#core/text';
import type { StoredRecord } from '#core/types';
import { type Change, type KeysOf, type Order, RecordIndex } from './record-index';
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
  /**
   * Those that have lost records, with what can still be read. The list's next write mends their rows, or
   * every start would find them again.
   */
  private damaged: Page[] = [];
  private readonly byId = new Map<string, StoredRecord>();
  /** The records of all pages in one, until one of them changes. */
  private all: readonly StoredRecord[] | null = null;
  private readonly indexes = new Map<KeysOf, RecordIndex>();

  constructor(private readonly key: string) {}

  get records(): readonly StoredRecord[] {
    // Many times as quick as `flatMap`, and every change of a long list does it.
    return (this.all ??= ([] as StoredRecord[]).concat(...this.pages.map((page) => page.records)));
  }

  find(id: string): StoredRecord | undefined {
    return this.byId.get(id);
  }

  /** The records by what the function says of each; see `indexed`. */
  by(keysOf: KeysOf, order?: Order): ReadonlyMap<string, readonly StoredRecord[]> {
    let index = this.indexes.get(keysOf);
    if (!index) this.indexes.set(keysOf, (index = new RecordIndex(this, keysOf, order)));
    return index.byKey;
  }

  /** The record in the place of the one with its id, else at the end. */
  put(record: StoredRecord): void {
    const held = this.byId.get(String(record.id));
    const page = held ? this.pageOf(held) : this.lastPage();
    if (held) page.records[page.records.indexOf(held)] = record;
    else page.records.push(record);
    this.enter(record);
    this.noteChange({ was: held, now: record });
    this.write(page);
  }

  remove(id: string): void {
    const held = this.byId.get(id);
    if (!held) return;
    const page = this.pageOf(held);
    page.records.splice(page.records.indexOf(held), 1);
    this.byId.delete(id);
    this.noteChange({ was: held });
    if (page.records.length) return this.write(page);
    this.pages.splice(this.pages.indexOf(page), 1);
    this.drop(page);
  }

  /** Holds these records and no others. */
  replace(records: readonly StoredRecord[]): void {
    for (const page of [...this.pages, ...this.damaged.splice(0)]) this.drop(page);
    const pages: Page[] = [];
    for (let at = 0; at < records.length; at += PAGE) {
      pages.push({ row: pages.length, records: records.slice(at, at + PAGE) });
    }
    this.takePages(pages);
    for (const page of pages) this.write(page);
  }

  /** Takes in what the device holds; true unless some of it can't be read any more. */
  async read(): Promise<boolean> {
    const pages: Page[] = [];
    const ids = new Map<unknown, unknown>();
    this.damaged = [];
    for (const [row, text] of await readRows(this.key)) {
      const stored = contents(text);
      const entries = Array.isArray(stored) ? (stored as (StoredRecord | null)[]) : [null];
      const page = { row: Number(row), records: entries.filter((entry) => entry !== null) };
      for (const record of page.records) shareIds(record, ids);
      if (page.records.length) pages.push(page);
      if (page.records.length === entries.length) continue;
      this.keepAside(text);
      this.damaged.push(page);
    }
    this.takePages(pages);
    const isWhole = !this.damaged.length;
    return this.takeOverText() && isWhole;
  }

  /** The first versions stored a list as one text. What isn't a list is for its feature to convert. */
  private takeOverText(): boolean {
    const text = readText(this.key);
    const stored = contents(text ?? '{}', []);
    if (isObject(stored)) return true;
    if (stored) this.replace(stored as StoredRecord[]);
    else this.keepAside(text!);
    removeKey(this.key);
    return !!stored;
  }

  /** Somebody may still be able to rescue what it holds. */
  private keepAside(text: string): void {
    const key = this.key + UNREADABLE;
    const kept = readText(key) ?? '';
    if (!kept.includes(text)) writeText(key, kept + text);
  }

  /** Looked for, since keeping it for every record takes a megabyte. */
  private pageOf(held: StoredRecord): Page {
    return this.pages.find(({ records }) => records.includes(held))!;
  }

  private lastPage(): Page {
    const last = this.pages.at(-1);
    if (last && last.records.length < PAGE) return last;
    const page = { row: (last?.row ?? -1) + 1, records: [] };
    this.pages.push(page);
    return page;
  }

  private takePages(pages: Page[]): void {
    this.pages = pages;
    this.all = null;
    this.byId.clear();
    for (const page of pages) page.records.forEach((record) => this.enter(record));
    for (const index of this.indexes.values()) index.forget();
  }

  private enter(record: StoredRecord): void {
    // Also numbers were ids once.
    if (_hasId(record)) this.byId.set(String(record.id), record);
  }

  private noteChange(change: Change): void {
    for (const index of this.indexes.values()) index.note(change);
  }

  private write(page: Page): void {
    this.all = null;
    this.mendDamaged();
    writeRow(this.key, page.row, () => JSON.stringify(page.records));
  }

  private mendDamaged(): void {
    for (const page of this.damaged.splice(0)) {
      if (page.records.length) this.write(page);
      else this.drop(page);
    }
  }

  private drop(page: Page): void {
    this.all = null;
    removeRow(this.key, page.row);
  }
}

/** Parsing gives every record and entry of a history its own copy of who changed it: megabytes in all. */
function shareIds(record: StoredRecord, ids: Map<unknown, unknown>): void {
  const share = (holder: Record<string, unknown> | null, field: '_by' | 'by') => {
    const id = holder?.[field];
    if (typeof id !== 'string') return;
    if (ids.has(id)) holder![field] = ids.get(id);
    else ids.set(id, id);
  };
  share(record as object as Record<string, unknown>, '_by');
  if (Array.isArray(record._log)) for (const entry of record._log) share(entry, 'by');
}

/** The list or the object that a stored text holds; null when it can't be read. */
function contents(text: string, empty: object | null = null): object | null {
  try {
    const stored: unknown = JSON.parse(text || 'null') ?? empty;
    return typeof stored === 'object' ? stored : null;
  } catch {
    return null;
  }
}
