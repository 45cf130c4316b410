import type { Query } from '../database/database';
import { Refusal } from '../refusal';

/** A table that requests may name. Only names that stand here ever get into a statement. */
export interface Table {
  name: string;
  columns: string[];
  primaryKey: string[];
}

export async function loadTables(query: Query): Promise<Map<string, Table>> {
  const tables = await query<Table>(
    `select relname as name,
       array_agg(attname::text order by attnum) as columns,
       coalesce(array_agg(attname::text) filter (where attnum = any (indkey)), '{}') as "primaryKey"
     from pg_class
       join pg_attribute on attrelid = pg_class.oid and attnum > 0 and not attisdropped
       left join pg_index on indrelid = pg_class.oid and indisprimary
     where relnamespace = 'public'::regnamespace and relkind = 'r'
     group by relname`,
  );
  return new Map(tables.map((table) => [table.name, table]));
}

/** The columns of a comma-separated list; all of them for `*`. */
export function readColumns(table: Table, list: string | null): string[] {
  return list === null || list === '*' ? table.columns : list.split(',').map(checkColumn(table));
}

export function checkColumn(table: Table): (name: string) => string {
  return (name) => {
    if (table.columns.includes(name)) return name;
    throw new Refusal(400, {
      code: '42703',
      message: `column ${table.name}.${name} does not exist`,
    });
  };
}

export function quoted(name: string): string {
  return `"${name.replaceAll('"', '""')}"`;
}
