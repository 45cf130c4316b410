import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

type Handler = (request: Request) => Promise<Response>;

export interface HttpServer {
  port: number;
  address: string;
  close(): void;
}

/**
 * In bytes. Every site that is open in a browser on this machine can send something here, and must
 * not fill the memory with it. The largest honest request is 500 old records with photos inside.
 */
const LARGEST_BODY = 200 * 1024 * 1024;

/** Serves requests of this machine only, in the web's own Request and Response. */
export async function serveHttp(port: number, handle: Handler): Promise<HttpServer> {
  const server = createServer((incoming, outgoing) => {
    answer(incoming, outgoing, handle).catch((failure: unknown) => {
      // Whoever asked has gone, or the server is closing.
      if (outgoing.destroyed) return;
      // The rest of the address may hold somebody's token.
      console.error(`${incoming.method} ${incoming.url?.split('?')[0]}`, failure);
      refuse(outgoing, 500, 'Something went wrong on the server.');
    });
  });
  // Whoever connects lets go of the line: closed here, it might just be taking the next request.
  server.keepAliveTimeout = 0;
  const taken = await listen(server, port);
  return {
    port: taken,
    address: `http://127.0.0.1:${taken}`,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}

async function listen(server: Server, port: number): Promise<number> {
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', resolve);
  });
  return (server.address() as AddressInfo).port;
}

function refuse(outgoing: ServerResponse, status: number, message: string): void {
  outgoing.writeHead(status, {
    'Content-Type': 'application/json',
    'Access-Control-Allow-Origin': '*',
    Connection: 'close',
  });
  // No `code` or `error`: a device would take it for the end of its session.
  outgoing.end(JSON.stringify({ message }));
}

/** Null for a body that is too large, whether or not it says so before it comes. */
async function readBody(incoming: IncomingMessage): Promise<Buffer<ArrayBuffer> | null> {
  if (Number(incoming.headers['content-length']) > LARGEST_BODY) return null;
  const parts: Buffer[] = [];
  let size = 0;
  // Leaving the loop must not cut off the line that the refusal takes.
  for await (const part of incoming.iterator({ destroyOnReturn: false })) {
    size += part.length;
    if (size > LARGEST_BODY) return null;
    parts.push(part);
  }
  return Buffer.concat(parts);
}

async function answer(
  incoming: IncomingMessage,
  outgoing: ServerResponse,
  handle: Handler,
): Promise<void> {
  const body = await readBody(incoming);
  if (!body) {
    refuse(outgoing, 413, 'The request is too large.');
    return;
  }
  const request = requestOf(incoming, body);
  if (!request) {
    refuse(outgoing, 400, 'The request can’t be read.');
    return;
  }
  const response = await handle(request);
  outgoing.writeHead(response.status, Object.fromEntries(response.headers));
  outgoing.end(Buffer.from(await response.arrayBuffer()));
}

/** Null for an address, method or body that no request can have. */
function requestOf(incoming: IncomingMessage, body: Buffer<ArrayBuffer>): Request | null {
  const { method, url, headers } = incoming;
  try {
    return new Request(`http://${headers.host}${url}`, {
      method,
      headers: Object.entries(headers).map(([name, value]) => [name, String(value)]),
      body: body.length > 0 ? body : undefined,
    });
  } catch {
    return null;
  }
}
