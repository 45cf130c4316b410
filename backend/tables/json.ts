import { isObject } from '#core/text';
import { Refusal } from '../refusal';

/** Records are a few levels deep. The database gives up on thousands, and its work with it. */
const DEEPEST = 100;

/** The objects of a body: one, or a list of them. */
export function parseBody(body: string): Record<string, unknown>[] {
  try {
    const given: unknown = JSON.parse(body);
    const rows = Array.isArray(given) ? given : [given];
    if (rows.every(isObject) && !isDeeper(rows, DEEPEST)) return rows;
  } catch {
    // Refused below, like every other body that holds no records.
  }
  throw new Refusal(400, { code: 'PGRST102', message: 'Empty or invalid json' });
}

function isDeeper(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((part) => isDeeper(part, levels - 1));
}

/** A reply whose JSON the database has written: a page of a thousand records is passed on as it is. */
export function jsonReply(json: string, status: number): Response {
  return new Response(json, { status, headers: { 'Content-Type': 'application/json' } });
}
