/*
 * Finds the server function for a name, reads the request's body and passes both on as one
 * FunctionCall. The name is checked first, so a call to an unknown function is refused before its
 * body is read. Who the caller is isn't checked here: each function decides that itself, since
 * some also answer people who are signed out.
 */
import type { Backend } from '../backend';
import type { Claims } from '../database/database';
import { readObject } from '../json-body';
import { Refusal } from '../refusal';
import { aiProxy } from './ai-proxy';
import { deleteAccount } from './delete-account';
import type { FunctionCall } from './function-call';
import { googleRoute } from './google-route';
import { helpReport } from './help-report';
import { members } from './members';
import { sendEmail } from './send-email';
import { stripeConnect } from './stripe-connect';
import { terminalPayment } from './terminal-payment';
import { terminalToken } from './terminal-token';
import { voiceStt } from './voice-stt';
import { xeroOauth } from './xero-oauth';

/** The server functions by the name that the app calls them by: one file each. */
const FUNCTIONS: Record<string, (call: FunctionCall) => Promise<Response>> = {
  'ai-proxy': aiProxy,
  'delete-account': deleteAccount,
  'google-route': googleRoute,
  'help-report': helpReport,
  members,
  'send-email': sendEmail,
  'stripe-connect': stripeConnect,
  'terminal-payment': terminalPayment,
  'terminal-token': terminalToken,
  'voice-stt': voiceStt,
  'xero-oauth': xeroOauth,
};

/** Everything below /functions/v1/. */
export async function answerFunction(
  backend: Backend,
  request: Request,
  name: string,
  caller: Claims,
): Promise<Response> {
  // The name comes from the request, and names such as toString exist on every object. This check
  // also makes the lookup at the end certain to find an entry.
  if (!Object.hasOwn(FUNCTIONS, name)) {
    throw new Refusal(404, { error: `There is no server function ${name}.` });
  }
  // An empty body counts as an empty object, so a GET request gets through without one.
  const body = readObject((await request.text()) || '{}');
  if (!body) throw new Refusal(400, { error: 'The request holds no JSON object.' });
  const parameters = new URL(request.url).searchParams;
  // A GET with ?action=status gives "GET status"; without the parameter a POST gives "POST null".
  // This is separate from an action in the body, which some functions read instead.
  const action = `${request.method} ${parameters.get('action')}`;
  return FUNCTIONS[name]!({ backend, caller, action, parameters, body });
}
