import type { Claims } from '../database/database';
import { isDatabaseError } from '../database/database-error';
import { Refusal } from '../refusal';

const STATUS: Record<string, number> = {
  '23503': 409,
  '23505': 409,
  '42883': 404,
  '42P01': 404,
  PT401: 401,
};

/** A statement that the database refused, as the reply that PostgREST gives; anything else as it is. */
export function asRefusal(failure: unknown, caller: Claims): unknown {
  if (!isDatabaseError(failure)) return failure;
  const { code, message, detail = null, hint = null } = failure;
  const forbidden = caller.role === 'anon' ? 401 : 403;
  return new Refusal(code === '42501' ? forbidden : (STATUS[code] ?? 400), {
    code,
    message,
    details: detail,
    hint,
  });
}
