/** A statement that the database refused. */
interface DatabaseError extends Error {
  code: string;
  detail?: string;
  hint?: string;
}

export function isDatabaseError(failure: unknown): failure is DatabaseError {
  return failure instanceof Error && 'code' in failure && 'severity' in failure;
}

/** Somebody else has what only one can have. */
export function isTaken(failure: unknown): boolean {
  return isDatabaseError(failure) && failure.code === '23505';
}
