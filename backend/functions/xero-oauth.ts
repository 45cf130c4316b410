/*
 * Links a business to its accounting service and sends invoices there. The request's method and
 * action together pick an entry of ACTIONS, whose roles decide who may go on and whose function
 * makes the answer. The link is a row in vlm_accounting_links for each linked business: status and
 * push read it, disconnect deletes it, and connect only hands out a signed link.
 */
import { isObject } from '#core/text';
import type { Doc } from '#core/types';
import { businessOf, type Role } from '../auth/businesses';
import { signLink } from '../auth/signed-links';
import type { Backend } from '../backend';
import { textOf } from '../json-body';
import { addDraft } from '../outside/accounting-service';
import { Refusal } from '../refusal';
import type { FunctionCall } from './function-call';

interface Action {
  /** The roles that may do it, besides the owner. Supervisors send invoices, which pushes them. */
  roles: Role[];
  /**
   * The business is the one found for the caller, not one named in the request. The result is sent
   * as JSON; refusals are thrown.
   */
  answer(backend: Backend, business: string, body: Record<string, unknown>): Promise<object>;
}

const ACTIONS: Record<string, Action> = {
  'GET status': { roles: ['office', 'supervisor'], answer: status },
  'GET connect': { roles: ['office'], answer: connect },
  'POST disconnect': { roles: ['office'], answer: disconnect },
  'POST push': { roles: ['office', 'supervisor'], answer: push },
};

/** The link between a business and its accounting service. The app knows the errors by their codes. */
export async function xeroOauth({
  backend,
  caller,
  action,
  body,
}: FunctionCall): Promise<Response> {
  // The method counts too: POST status finds no entry and is refused, as is a request without an
  // action.
  if (!Object.hasOwn(ACTIONS, action)) throw new Refusal(404, { error: 'unknown_action' });
  const { roles, answer } = ACTIONS[action]!;
  const business = caller.sub && (await businessOf(backend.database.query, caller.sub, roles));
  // Somebody signed out gets 401 and somebody without a fitting role 403, both with the same code.
  if (!business) throw new Refusal(caller.sub ? 403 : 401, { error: 'unauthorized' });
  return Response.json(await answer(backend, business, body));
}

/**
 * Without a link tenantName is undefined, which JSON leaves out, so the answer is just connected:
 * false.
 */
async function status(backend: Backend, business: string): Promise<object> {
  const tenantName = await linkedOrganisation(backend, business);
  return { connected: !!tenantName, tenantName };
}

async function connect(backend: Backend, business: string): Promise<object> {
  return { authorizeUrl: await signLink(backend, 'accounting-consent', business) };
}

/**
 * Deleting a link that isn't there changes nothing and gives the same answer, so the call can be
 * repeated.
 */
async function disconnect(backend: Backend, business: string): Promise<object> {
  await backend.database.query('delete from vlm_accounting_links where user_id = $1', [business]);
  return { connected: false };
}

async function push(
  backend: Backend,
  business: string,
  { id, invoice }: Record<string, unknown>,
): Promise<object> {
  // The link is checked before the invoice, so a business without one gets 409 whatever it sent.
  const organisation = await linkedOrganisation(backend, business);
  if (!organisation) throw new Refusal(409, { error: 'not_connected' });
  if (!isObject(invoice) || !invoice.customerName) {
    throw new Refusal(400, { error: 'missing_invoice' });
  }
  const { query } = backend.database;
  // A draft that the service turns down comes back as a value with its reason, not as an
  // exception, so it has to be told apart here.
  const draft = await addDraft(query, organisation, textOf(id), invoice as Partial<Doc>);
  if ('rejected' in draft) {
    throw new Refusal(422, { error: 'xero_rejected', detail: draft.rejected });
  }
  return { ok: true, xeroInvoiceId: draft.id, xeroNumber: draft.number };
}

/**
 * No row leaves link undefined, and so the result, which status and push take to mean that the
 * business isn't linked.
 */
async function linkedOrganisation(backend: Backend, business: string): Promise<string | undefined> {
  const [link] = await backend.database.query<{ organisation: string }>(
    'select organisation from vlm_accounting_links where user_id = $1',
    [business],
  );
  return link?.organisation;
}
