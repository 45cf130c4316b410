import { isDatabaseError } from './database/database-error';

/** Ends a request with a status and a JSON reply, wherever it is thrown. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly reply: object,
  ) {
    super(JSON.stringify(reply));
  }
}

/** The answer to a request that failed by what it holds; any other failure is the server's own. */
export function refused(failure: unknown): Response {
  if (failure instanceof Refusal) return Response.json(failure.reply, { status: failure.status });
  // 22: a value that the database can't hold, such as text with a NUL. 54: one that is too large for it.
  if (isDatabaseError(failure) && /^(?:22|54)/.test(failure.code)) {
    // No `code` or `error`: a device would take it for the end of its session.
    return Response.json({ message: 'The request can’t be read.' }, { status: 400 });
  }
  throw failure;
}
