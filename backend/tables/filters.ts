import { Refusal } from '../refusal';

/** What a table request asks of its rows. */
export type Condition =
  | { all: Condition[] }
  | { any: Condition[] }
  | { column: string; operator: string; values: string[] };

/** Devices ask for two groups within each other; the reader of thousands would run out of room. */
const DEEPEST = 20;

/** Parameters of a table's address that are not filters on a column. */
const NOT_COLUMNS = new Set(['select', 'order', 'limit', 'offset', 'on_conflict']);

/** Reads the filters of a table's address: `user_id=eq.7&or=(a.gt.1,and(a.eq.1,b.gt."x"))`. */
export function readFilters(parameters: URLSearchParams): Condition[] {
  return [...parameters]
    .filter(([name]) => !NOT_COLUMNS.has(name))
    .map(([name, text]) => {
      const reader = new FilterReader(text);
      const condition =
        name === 'and' || name === 'or' ? reader.group(name) : reader.comparison(name);
      reader.end();
      return condition;
    });
}

class FilterReader {
  private at = 0;

  constructor(private readonly text: string) {}

  /** `(condition,condition,…)`, of which all or any must hold. */
  group(kind: 'and' | 'or', levels = DEEPEST): Condition {
    if (levels === 0) this.fail();
    const conditions = this.list(() => {
      const inner = this.take(/(and|or)(?=\()/y);
      if (inner) return this.group(inner as 'and' | 'or', levels - 1);
      const column = this.take(/[^.,()]+/y);
      this.expect('.');
      return this.comparison(column, true);
    });
    if (conditions.length === 0) this.fail();
    return kind === 'and' ? { all: conditions } : { any: conditions };
  }

  /** `operator.value`; a bare value ends at a comma only inside a group. */
  comparison(column: string, grouped = false): Condition {
    const operator = this.take(/[a-z]+/y);
    this.expect('.');
    const values =
      operator === 'in' ? this.list(() => this.value()) : [grouped ? this.value() : this.rest()];
    return { column, operator, values };
  }

  end(): void {
    if (this.at < this.text.length) this.fail();
  }

  private list<T>(item: () => T): T[] {
    this.expect('(');
    const items: T[] = [];
    if (this.text[this.at] !== ')') {
      do items.push(item());
      while (this.take(/,/y));
    }
    this.expect(')');
    return items;
  }

  /** A bare value, or one in double quotes, in which a backslash keeps the next character. */
  private value(): string {
    if (this.text[this.at] !== '"') return this.take(/[^,()]*/y);
    const quoted = this.take(/"(?:[^"\\]|\\.)*"/sy);
    if (!quoted) this.fail();
    return quoted.slice(1, -1).replace(/\\(.)/gs, '$1');
  }

  private rest(): string {
    return this.take(/.*/sy);
  }

  private take(pattern: RegExp): string {
    pattern.lastIndex = this.at;
    const found = pattern.exec(this.text)?.[0] ?? '';
    this.at += found.length;
    return found;
  }

  private expect(character: string): void {
    if (this.text[this.at] !== character) this.fail();
    this.at += 1;
  }

  private fail(): never {
    throw new Refusal(400, { code: 'PGRST100', message: `Can't read the filter ${this.text}` });
  }
}
