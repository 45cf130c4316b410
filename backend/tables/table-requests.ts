import type { Backend } from '../backend';
import type { Claims, Query } from '../database/database';
import { Refusal } from '../refusal';
import { checkColumn, quoted, readColumns, type Table } from './catalogue';
import { asRefusal } from './database-errors';
import { callFunction } from './function-calls';
import { jsonReply, parseBody } from './json';
import { whereClause } from './where';

/**
 * The tables, as PostgREST offers them: everything below /rest/v1/. Names come from the catalogue,
 * values are always parameters, and the database's own rules decide what the caller may see and do.
 */
export async function answerTables(
  backend: Backend,
  request: Request,
  path: string,
  caller: Claims,
): Promise<Response> {
  const body = await request.text();
  try {
    return await backend.database.as(caller, async (query) => {
      await query('select private.check_membership()');
      if (path.startsWith('rpc/')) return callFunction(query, path.slice('rpc/'.length), body);
      const table = backend.tables.get(path);
      if (!table) throw new Refusal(404, { code: 'PGRST205', message: `No table ${path}` });
      return answerTable(query, table, request, body);
    });
  } catch (failure) {
    throw asRefusal(failure, caller);
  }
}

async function answerTable(
  query: Query,
  table: Table,
  request: Request,
  body: string,
): Promise<Response> {
  const parameters = new URL(request.url).searchParams;
  const prefer = request.headers.get('prefer') ?? '';
  const values: unknown[] = [];
  if (request.method === 'GET') {
    return jsonReply(await rowsAsJson(query, selectSql(table, parameters, values), values), 200);
  }
  const statement = writeSql(table, request.method, parameters, prefer, body, values);
  if (!prefer.includes('return=representation')) {
    if (statement) await query(statement, values);
    return new Response(null, { status: request.method === 'POST' ? 201 : 204 });
  }
  const returned = columnList(readColumns(table, parameters.get('select')));
  const written = `${statement} returning ${returned}`;
  return jsonReply(
    statement ? await rowsAsJson(query, written, values) : '[]',
    request.method === 'POST' ? 201 : 200,
  );
}

function selectSql(table: Table, parameters: URLSearchParams, values: unknown[]): string {
  const columns = columnList(readColumns(table, parameters.get('select')));
  const where = whereClause(table, parameters, values);
  const order = parameters.get('order');
  const sorted = order ? ` order by ${orderSql(table, order)}` : '';
  const limited = ['limit', 'offset']
    .filter((word) => parameters.has(word))
    .map((word) => ` ${word} $${values.push(parameters.get(word))}`);
  return `select ${columns} from ${quoted(table.name)}${where}${sorted}${limited.join('')}`;
}

/** `server_updated_at.asc,record_id.desc` */
function orderSql(table: Table, order: string): string {
  return order
    .split(',')
    .map((part) => {
      const [column = '', direction = 'asc'] = part.split('.');
      return `${quoted(checkColumn(table)(column))} ${direction === 'desc' ? 'desc' : 'asc'}`;
    })
    .join(', ');
}

/** The statement of a write; empty when there is nothing to write. */
function writeSql(
  table: Table,
  method: string,
  parameters: URLSearchParams,
  prefer: string,
  body: string,
  values: unknown[],
): string {
  const name = quoted(table.name);
  if (method === 'DELETE') return `delete from ${name}${whereClause(table, parameters, values)}`;
  const columns = readBodyColumns(table, body);
  if (columns.length === 0) return '';
  const list = columnList(columns);
  values.push(body.trimStart().startsWith('[') ? body : `[${body}]`);
  const given = `select ${list} from json_populate_recordset(null::${name}, $1::json)`;
  if (method === 'PATCH') {
    return `update ${name} set (${list}) = (${given})${whereClause(table, parameters, values)}`;
  }
  if (method !== 'POST') throw new Refusal(405, { message: `${method} isn't supported` });
  const insert = `insert into ${name} (${list}) ${given}`;
  if (!prefer.includes('resolution=merge-duplicates')) return insert;
  const key = parameters.get('on_conflict')?.split(',').map(checkColumn(table)) ?? table.primaryKey;
  const replaced = columns.map((column) => `${quoted(column)} = excluded.${quoted(column)}`);
  return `${insert} on conflict (${columnList(key)}) do update set ${replaced.join(', ')}`;
}

/** The columns that a body's rows give; all rows must give the same. */
function readBodyColumns(table: Table, body: string): string[] {
  const rows = parseBody(body);
  const columns = Object.keys(rows[0] ?? {}).map(checkColumn(table));
  for (const row of rows) {
    const names = Object.keys(row);
    if (names.length !== columns.length || !names.every((name) => columns.includes(name))) {
      throw new Refusal(400, { code: 'PGRST102', message: 'All object keys must match' });
    }
  }
  return columns;
}

function columnList(columns: string[]): string {
  return columns.map(quoted).join(', ');
}

async function rowsAsJson(query: Query, statement: string, values: unknown[]): Promise<string> {
  const [result] = await query<{ json: string }>(
    `with result as (${statement}) select coalesce(json_agg(result), '[]')::text as json from result`,
    values,
  );
  return result!.json;
}
