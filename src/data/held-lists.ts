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
  /** Those that can't be read. The list's next write takes their rows, or every start would find them again. */
  private damaged: Page[] = [];
  private readonly byId = new Map<string, StoredRecord>();
  private readonly pageOf = new Map<string, Page>();
  /** The records of all pages in one, until one of them changes. */
  private all: readonly StoredRecord[] | null = null;

  constructor(private readonly key: string) {}

  get records(): readonly StoredRecord[] {
    // Many times as quick as `flatMap`, and every change of a long list does it.
    return (this.all ??= ([] as StoredRecord[]).concat(...this.pages.map((page) => page.records)));
  }

  find(id: string): StoredRecord | undefined {
    return this.byId.get(id);
  }

  /** The record in the place of the one with its id, else at the end. */
  put(record: StoredRecord): void {
    const id = String(record.id);
    const held = this.byId.get(id);
    const page = this.pageOf.get(id) ?? this.lastPage();
    if (held) page.records[page.records.indexOf(held)] = record;
    else page.records.push(record);
    this.place(record, page);
    this.write(page);
  }

  remove(id: string): void {
    const held = this.byId.get(id);
    const page = this.pageOf.get(id);
    if (!held || !page) return;
    page.records.splice(page.records.indexOf(held), 1);
    this.byId.delete(id);
    this.pageOf.delete(id);
    if (page.records.length) return this.write(page);
    this.pages.splice(this.pages.indexOf(page), 1);
    this.drop(page);
  }

  /** Holds these records and no others. */
  replace(records: readonly StoredRecord[]): void {
    for (const page of this.pages) this.drop(page);
    this.dropDamaged();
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
    this.damaged = [];
    for (const [row, text] of await readRows(this.key)) {
      const records = contents(text);
      if (Array.isArray(records)) pages.push({ row: Number(row), records });
      else {
        this.keepAside(text);
        this.damaged.push({ row: Number(row), records: [] });
      }
    }
    this.takePages(pages);
    const isWhole = !this.damaged.length;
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
    const key = this.key + UNREADABLE;
    const kept = readText(key) ?? '';
    if (!kept.includes(text)) writeText(key, kept + text);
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
    this.pageOf.clear();
    for (const page of pages) for (const record of page.records) this.place(record, page);
  }

  private place(record: StoredRecord, page: Page): void {
    if (!_hasId(record)) return;
    // Also numbers were ids once.
    this.byId.set(String(record.id), record);
    this.pageOf.set(String(record.id), page);
  }

  private write(page: Page): void {
    this.all = null;
    this.dropDamaged();
    writeRow(this.key, page.row, () => JSON.stringify(page.records));
  }

  private dropDamaged(): void {
    for (const page of this.damaged.splice(0)) this.drop(page);
  }

  private drop(page: Page): void {
    this.all = null;
    removeRow(this.key, page.row);
  }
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
