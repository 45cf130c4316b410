import type { Backend } from '../backend';
import type { Claims } from '../database/database';

/** What a server function is called with. */
export interface FunctionCall {
  backend: Backend;
  caller: Claims;
  /** The request's method with the `action` of its address: 'POST push'. */
  action: string;
  parameters: URLSearchParams;
  body: Record<string, unknown>;
}
