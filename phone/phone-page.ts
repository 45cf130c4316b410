import { serveHttp } from '../backend/http-server';
import type { Rail } from '../rail/rail';
import { readPageFile } from '../scripts/page-files.mjs';
import { pageDocument } from '../scripts/page.mjs';

/**
 * The app's page as a phone build. It has a port of its own: windows of one address share their
 * storage, and a page with a stored login is never a crew phone.
 */
interface PhonePage {
  address: string;
  close(): void;
}

interface PhonePageOptions {
  /** Folder of the app's page. */
  page: string;
  /** Any free port is taken where this one isn't. */
  port?: number;
}

/** Browsers and what lies between give up on answers that take much longer. */
const LONGEST_WAIT_MS = 25_000;

export async function startPhonePage(
  rail: Rail,
  { page, port = 0 }: PhonePageOptions,
): Promise<PhonePage> {
  /** The phones that wait to hear of news, by push token. */
  const listening = new Map<string, (status: number) => void>();

  /** Those that were knocked while they weren't listening: between two answers, or without signal. */
  const missed = new Set<string>();

  const answerPush = async (token: string): Promise<Response> => {
    if (missed.delete(token)) return new Response(null, { status: 200 });
    const status = await new Promise<number>((answerNow) => {
      listening.set(token, answerNow);
      setTimeout(() => {
        answerNow(204);
        // By then the phone may have asked anew.
        if (listening.get(token) === answerNow) listening.delete(token);
      }, LONGEST_WAIT_MS).unref();
    });
    return new Response(null, { status });
  };

  const answer = async (request: Request): Promise<Response> => {
    const { pathname, searchParams } = new URL(request.url);
    if (pathname === '/push') return answerPush(searchParams.get('token') ?? '');
    if (pathname === '/') {
      const document = await pageDocument(rail.backend.address, rail.address, true);
      return fresh(document, 'text/html; charset=utf-8');
    }
    const file = await readPageFile(page, pathname);
    return file ? fresh(file.bytes, file.type) : new Response('Not found', { status: 404 });
  };

  const server = await serveHttp(port, answer).catch(() => serveHttp(0, answer));
  rail.knock = (token) => {
    const answerNow = listening.get(token);
    if (answerNow) answerNow(200);
    else missed.add(token);
    listening.delete(token);
  };
  rail.backend.settings.phone = server.address;
  return { address: server.address, close: server.close };
}

function fresh(body: BodyInit, type: string): Response {
  return new Response(body, { headers: { 'Content-Type': type, 'Cache-Control': 'no-cache' } });
}
