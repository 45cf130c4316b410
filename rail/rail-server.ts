/*
 * Starts the rail's HTTP server and database beside a running backend and ties the two together:
 * the backend learns the rail's address and gets callbacks for accounts and members that leave. A
 * request under /functions/v1/ passes through answer and call to a function from a fixed table,
 * which receives the parsed JSON body; other paths go to the manager's pages. Functions refuse by
 * throwing, and answer turns what they throw into a response.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { callerAddress } from '../backend/auth/caller-address';
import { PasswordGuesses } from '../backend/auth/password-guesses';
import type { Backend } from '../backend/backend';
import { openDatabase } from '../backend/database/database';
import type { Tables } from '../backend/database/fresh-database';
import { serveHttp } from '../backend/http-server';
import { readObject } from '../backend/json-body';
import { Refusal, refused } from '../backend/refusal';
import { eraseBusiness, eraseForgotten } from './business-erasure';
import { scanReceipt } from './crew-receipt-scan';
import { pullEvents, pushEvent, registerPush, revokeConnection } from './event-functions';
import { confirmConnection, issueLink, resolveConnection } from './invite-functions';
import { answerManager } from './manager-page';
import type { Rail, RailFunction, RailSettings } from './rail';
import tables from './rail-tables.sql?raw';
import { renewTokens } from './token-renewal';

interface RailOptions extends Partial<RailSettings> {
  /** Any free port is taken where this one isn't. */
  port?: number;
  /** Folder that keeps the data; null keeps it in memory. */
  data?: string | null;
}

export interface RunningRail extends Rail {
  close(): Promise<void>;
}

export const RAIL: Tables = { name: 'rail', schema: 'rail', sql: tables };

const FUNCTIONS: Record<string, RailFunction> = {
  'issue-link': issueLink,
  'resolve-connection': resolveConnection,
  'confirm-connection': confirmConnection,
  'revoke-connection': revokeConnection,
  'push-event': pushEvent,
  'pull-events': pullEvents,
  'scan-receipt': scanReceipt,
  'register-push': registerPush,
};

const PATH = '/functions/v1/';

/** The app's page may come from any origin: it's the tokens in the requests that let callers in. */
const OPEN_TO_PAGES = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'POST, OPTIONS',
  'Access-Control-Allow-Headers': 'content-type',
  'Access-Control-Max-Age': '86400',
};

/** Runs the rail beside a backend, whose page it makes known to it. */
export async function startRail(backend: Backend, options: RailOptions = {}): Promise<RunningRail> {
  const { port = 0, data = null, ...settings } = options;
  const database = await openDatabase(data, RAIL);
  // The address is known only once the server listens, so the handler is made first and looks this
  // variable up anew at each request.
  let rail: Rail;
  const handle = async (request: Request) => answer(rail, request);
  // Whatever keeps the server from listening, not just a taken port, leads to a second try on a
  // free one; if that fails too, startRail rejects.
  const server = await serveHttp(port, handle).catch(() => serveHttp(0, handle));
  // Options replace these one by one: with scansPerDay given as 5, scansPerMonth stays at 400.
  const defaults = {
    codeMinutes: 15,
    linkDays: 7,
    invitesPerHour: 20,
    scansPerDay: 40,
    scansPerMonth: 400,
  };
  rail = {
    address: server.address,
    database,
    backend,
    guesses: new PasswordGuesses(),
    settings: { ...defaults, ...settings },
    knock: () => {},
    trouble: {},
  };
  await eraseForgotten(rail);
  backend.settings.rail = server.address;
  backend.departures = {
    ofAccount: (person) => eraseBusiness(rail, person),
    ofMember: (business) => renewTokens(rail, business),
  };
  // This stays the object that the handler uses, so setting trouble or knock on the returned rail
  // changes what the next request meets.
  return Object.assign(rail, {
    async close() {
      server.close();
      await database.close();
    },
  });
}

async function answer(rail: Rail, request: Request): Promise<Response> {
  const { pathname } = new URL(request.url);
  if (!pathname.startsWith(PATH)) return answerManager(rail, request).catch(refused);
  const response =
    request.method === 'OPTIONS'
      ? new Response(null, { status: 204 })
      : await call(rail, request, pathname.slice(PATH.length)).catch(refused);
  // Refusals get these headers as well, or a page from another origin couldn't read why it was
  // refused.
  for (const [name, value] of Object.entries(OPEN_TO_PAGES)) response.headers.set(name, value);
  return response;
}

async function call(rail: Rail, request: Request, name: string): Promise<Response> {
  // A delay without a status only makes the call late, and it then goes on as usual. OPTIONS
  // requests are answered before they get here.
  const { status, delayMs = 0 } = rail.trouble;
  await pause(delayMs);
  if (status) return new Response('<h1>Trouble</h1>', { status });
  // Looking only at the table's own keys keeps out names that every object inherits, such as
  // constructor, which would otherwise be found and called.
  if (request.method !== 'POST' || !Object.hasOwn(FUNCTIONS, name)) {
    throw new Refusal(404, { ok: false, error: `There is no server function ${name}.` });
  }
  const body = readObject(await request.text());
  if (!body) throw new Refusal(400, { ok: false, error: 'The request holds no JSON object.' });
  const address = callerAddress(rail.backend, request);
  // The ok stands first, so a function that answers with an ok of its own overrides it.
  return Response.json({ ok: true, ...(await FUNCTIONS[name]!({ rail, body }, address)) });
}
