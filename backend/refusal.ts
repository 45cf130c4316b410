/** Ends a request with a status and a JSON reply, wherever it is thrown. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly reply: object,
  ) {
    super(JSON.stringify(reply));
  }
}
