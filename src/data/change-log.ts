import { toCents } from '#core/numbers';
import type { ChangeLogEntry, Draft, LineItem } from '#core/types';
import { _who } from './session';

/** The history that a record carries with it. Whoever logs also saves the record, a copy. */

interface Logged {
  readonly _log?: readonly ChangeLogEntry[];
}

/** What one call adds: the time and the person are the same for all its entries. */
type Change = Omit<ChangeLogEntry, 't' | 'by' | 'w'>;

const LOG_MAX = 40;

/** Logs the fields that differ from the record as it was; one entry for a record that is new. */
export function logChanges<T extends Logged>(
  prev: object | null | undefined,
  next: T,
  fields: readonly string[],
  who?: string,
): T {
  if (!next) return next;
  if (!prev) return append(next, [{ a: 'new' }], who);
  const before = new Map(Object.entries(prev));
  const after = new Map(Object.entries(next));
  const changes = fields.flatMap((f) => difference('set', f, before.get(f), after.get(f)));
  return append(next, changes, who);
}

/** Logs added, removed, repriced and recounted lines. Lines are told apart by their description. */
export function logLines<T extends Logged>(
  before: readonly LineItem[] | undefined,
  after: readonly LineItem[] | undefined,
  record: T,
  who?: string,
): T {
  const [old, now] = [byDescription(before), byDescription(after)];
  const changes: Change[] = [];
  for (const [name, line] of now) {
    const was = old.get(name);
    const f = String(line.desc);
    if (!was) changes.push({ a: 'line+', f, n: asText(line.price) });
    else {
      changes.push(
        ...difference('price', f, was.price, line.price),
        ...difference('qty', f, was.qty, line.qty),
      );
    }
  }
  for (const [name, line] of old) {
    if (!now.has(name)) changes.push({ a: 'line-', f: String(line.desc) });
  }
  return append(record, changes, who);
}

export function logEventOn<T extends Logged>(
  record: T,
  action: string,
  detail?: string,
  who?: string,
): T {
  return append(record, [{ a: String(action), f: String(detail ?? '') }], who);
}

function append<T extends Logged>(record: T, changes: readonly Change[], who?: string): T {
  if (!record || !changes.length) return record;
  const author = { t: Date.now(), by: _who(), ...(who && { w: String(who) }) };
  const entries = changes.map((change) => ({ ...author, ...change }));
  (record as Draft<Logged>)._log = [...(record._log ?? []), ...entries].slice(-LOG_MAX);
  return record;
}

function difference(a: string, f: string, before: unknown, after: unknown): Change[] {
  const [o, n] = [asText(before), asText(after)];
  return o === n ? [] : [{ a, f, o, n }];
}

function byDescription(lines: readonly LineItem[] | undefined): Map<string, LineItem> {
  return new Map(
    (lines ?? [])
      .map((line) => [asText(line?.desc).trim().toLowerCase(), line] as const)
      .filter(([name]) => name),
  );
}

function asText(value: unknown): string {
  return typeof value === 'number' ? String(toCents(value)) : String(value ?? '');
}
