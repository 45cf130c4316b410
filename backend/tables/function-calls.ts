import type { Query } from '../database/database';
import { Refusal } from '../refusal';
import { quoted } from './catalogue';
import { jsonReply, parseBody } from './json';

/** Calls a function of the database by name, with the body's fields as its arguments. */
export async function callFunction(query: Query, name: string, body: string): Promise<Response> {
  const given = (parseBody(body || '{}')[0] ?? {}) as Record<string, unknown>;
  const [found] = await query<{ arguments: string[]; many: boolean }>(
    `select coalesce(proargnames, '{}') as arguments, proretset as many from pg_proc
     where pronamespace = 'public'::regnamespace and proname = $1`,
    [name],
  );
  const names = Object.keys(given);
  if (!found || !names.every((argument) => found.arguments.includes(argument))) {
    throw new Refusal(404, { code: 'PGRST202', message: `No function ${name} with these fields` });
  }
  const values = names.map((argument, index) => `${quoted(argument)} := $${index + 1}`);
  const result = found.many ? `coalesce(json_agg(result), '[]')` : 'to_json(result)';
  const [row] = await query<{ json: string | null }>(
    `select ${result}::text as json from public.${quoted(name)}(${values.join(', ')}) as result`,
    Object.values(given),
  );
  return jsonReply(row?.json ?? 'null', 200);
}
