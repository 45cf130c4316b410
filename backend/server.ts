import { answerAuth } from './auth/auth-requests';
import { callerOf, loadSigningKey } from './auth/access-tokens';
import { PasswordGuesses } from './auth/password-guesses';
import type { Backend, BackendSettings, OutsideService } from './backend';
import { type Claims, openDatabase } from './database/database';
import { chaseOverdueInvoices, ROUND_MS } from './documents/overdue-invoices';
import { answerFunction } from './functions/server-functions';
import { serveHttp } from './http-server';
import { answerImages } from './images/image-host';
import { answerGeocoder } from './outside/geocoder';
import { answerSite } from './pages/site';
import { refused } from './refusal';
import { buildSettings } from '../scripts/page.mjs';
import { loadTables } from './tables/catalogue';
import { answerTables } from './tables/table-requests';

export interface BackendOptions extends Partial<BackendSettings> {
  /** 0 takes any free port. */
  port?: number;
  /** Folder that keeps the data; null keeps it in memory. */
  data?: string | null;
}

export interface RunningBackend extends Backend {
  port: number;
  close(): Promise<void>;
}

type Service = (backend: Backend, request: Request, path: string) => Promise<Response>;

const SERVICES: Record<string, Service> = {
  '/auth/v1/': forCallers(answerAuth),
  '/rest/v1/': forCallers(answerTables),
  '/functions/v1/': forCallers(answerFunction),
  '/images/': answerImages,
  '/geocoder/': answerGeocoder,
};

/** The app's page may come from any origin, `null` included: it's the tokens that let callers in. */
const OPEN_TO_PAGES = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET, POST, PUT, PATCH, DELETE',
  'Access-Control-Allow-Headers': 'accept, apikey, authorization, content-type, prefer, user-agent',
  'Access-Control-Expose-Headers': 'X-AI-Warn',
  'Access-Control-Max-Age': '86400',
};

/** Runs the hosted backend on this machine: data, sign-in, server functions and pages. */
export async function startBackend(options: BackendOptions = {}): Promise<RunningBackend> {
  const { port = 0, data = null, ...settings } = options;
  let ready: Promise<Backend> | undefined;
  const server = await serveHttp(port, async (request) => answer(await ready!, request));
  ready = open(server.address, data, settings);
  try {
    const backend = await ready;
    const rounds = setInterval(() => {
      chaseOverdueInvoices(backend).catch((failure: unknown) => console.error(failure));
    }, ROUND_MS);
    return Object.assign(backend, {
      port: server.port,
      async close() {
        clearInterval(rounds);
        server.close();
        await backend.database.close();
      },
    });
  } catch (failure) {
    server.close();
    throw failure;
  }
}

async function open(
  address: string,
  data: string | null,
  settings: Partial<BackendSettings>,
): Promise<Backend> {
  const database = await openDatabase(data);
  return {
    // Behind a proxy it's the proxy's: links in mails are opened on other machines.
    address: buildSettings(address).SITE_URL,
    database,
    tables: await loadTables(database.query),
    signingKey: await loadSigningKey(database),
    guesses: new PasswordGuesses(),
    departures: { ofAccount: async () => {}, ofMember: async () => {} },
    settings: { ...defaultSettings(address), ...settings },
  };
}

function defaultSettings(address: string): BackendSettings {
  const { env } = process;
  const build = buildSettings(address);
  return {
    key: build.SB_KEY,
    mailServer: env.KESTRAVON_MAIL_SERVER ?? null,
    sendingEmail: build.SENDING_EMAIL,
    inboxDomain: build.FWD_DOMAIN,
    reviewEmail: build.REVIEW_EMAIL,
    uploadPreset: build.IMAGE_UPLOAD_PRESET,
    page: null,
    rail: null,
    phone: null,
    callerHeader: env.KESTRAVON_CALLER_HEADER ?? null,
    accessTokenSeconds: 3600,
    // Else whoever knows that somebody is invited to a business could sign up with their address. Mail that
    // is kept here proves nothing: all who reach this server can read it.
    confirmSignUps: !!env.KESTRAVON_MAIL_SERVER,
    aiService: outsideService(env.KESTRAVON_AI_URL, env.KESTRAVON_AI_KEY),
    speechService: env.KESTRAVON_SPEECH_URL
      ? {
          address: env.KESTRAVON_SPEECH_URL,
          key: env.KESTRAVON_SPEECH_KEY ?? '',
          model: env.KESTRAVON_SPEECH_MODEL ?? '',
        }
      : null,
    aiMonthlyTokens: Number(env.KESTRAVON_AI_MONTHLY_TOKENS ?? 2_000_000),
    routeService: outsideService(env.KESTRAVON_ROUTE_URL, env.KESTRAVON_ROUTE_KEY),
  };
}

function outsideService(address?: string, key?: string): OutsideService | null {
  return address && key ? { address, key } : null;
}

async function answer(backend: Backend, request: Request): Promise<Response> {
  const path = new URL(request.url).pathname;
  const base = Object.keys(SERVICES).find((start) => path.startsWith(start));
  if (!base) return answerSite(backend, request).catch(refused);
  const response =
    request.method === 'OPTIONS'
      ? new Response(null, { status: 204 })
      : await SERVICES[base]!(backend, request, path.slice(base.length)).catch(refused);
  for (const [name, value] of Object.entries(OPEN_TO_PAGES)) response.headers.set(name, value);
  return response;
}

/** A service that works for whoever the request's key and token name. */
function forCallers(
  service: (backend: Backend, request: Request, path: string, caller: Claims) => Promise<Response>,
): Service {
  return async (backend, request, path) =>
    service(backend, request, path, await callerOf(backend, request));
}
