import { isObject } from '#core/text';
import { isTooDeep } from '../json-body';
import { Refusal } from '../refusal';

/** The objects of a body: one, or a list of them. */
export function parseBody(body: string): Record<string, unknown>[] {
  try {
    const given: unknown = JSON.parse(body);
    const rows = Array.isArray(given) ? given : [given];
    if (rows.every(isObject) && !isTooDeep(rows)) return rows;
  } catch {
    // Refused below, like every other body that holds no records.
  }
  throw new Refusal(400, { code: 'PGRST102', message: 'Empty or invalid json' });
}

/** A reply whose JSON the database has written: a page of a thousand records is passed on as it is. */
export function jsonReply(json: string, status: number): Response {
  return new Response(json, { status, headers: { 'Content-Type': 'application/json' } });
}
