import { randomBytes } from 'node:crypto';
import { errors, jwtVerify, SignJWT } from 'jose';
import type { Backend } from '../backend';
import type { Claims, Database } from '../database/database';
import { Refusal } from '../refusal';

/** The data folder's own signing key, made at its first start. */
export async function loadSigningKey(database: Database): Promise<Uint8Array> {
  await database.query(
    'insert into auth.signing_keys (secret) values ($1) on conflict do nothing',
    [randomBytes(32).toString('base64')],
  );
  const [key] = await database.query<{ secret: string }>('select secret from auth.signing_keys');
  return Buffer.from(key!.secret, 'base64');
}

export async function signAccessToken(
  backend: Backend,
  claims: Claims & { app_metadata: object },
): Promise<{ token: string; expiresAt: number }> {
  const now = Math.floor(Date.now() / 1000);
  const expiresAt = now + backend.settings.accessTokenSeconds;
  const token = await new SignJWT({ ...claims })
    .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
    .setAudience('authenticated')
    .setIssuedAt(now)
    .setExpirationTime(expiresAt)
    .sign(backend.signingKey);
  return { token, expiresAt };
}

/**
 * Who sends a request: the person of its access token, or nobody when it carries the publishable
 * key alone. Refuses a wrong key and a token that is forged or has expired.
 */
export async function callerOf(backend: Backend, request: Request): Promise<Claims> {
  const { key } = backend.settings;
  // A phone's card reader can send no headers and has the key in its address.
  const given = request.headers.get('apikey') ?? new URL(request.url).searchParams.get('apikey');
  if (given !== key) {
    throw new Refusal(401, { message: 'Invalid API key' });
  }
  const token = /^Bearer (.+)$/i.exec(request.headers.get('authorization') ?? '')?.[1] ?? key;
  return token === key ? { role: 'anon' } : readAccessToken(backend, token);
}

/** What an access token says. Refuses one that is forged or has expired. */
export async function readAccessToken(backend: Backend, token: string): Promise<Claims> {
  try {
    const { payload } = await jwtVerify<Claims>(token, backend.signingKey, {
      algorithms: ['HS256'],
      audience: 'authenticated',
    });
    return payload;
  } catch (failure) {
    // Devices know an expired token by this code, get a new one and ask again.
    throw failure instanceof errors.JWTExpired
      ? new Refusal(401, { code: 'PGRST303', message: 'JWT expired', details: null, hint: null })
      : new Refusal(401, { code: 'PGRST301', message: 'Invalid JWT', details: null, hint: null });
  }
}

/** The signed-in person that a request comes from; refuses when there is none. */
export function personOf(caller: Claims): string {
  if (!caller.sub) throw new Refusal(401, { error: 'Log in first.', msg: 'Log in first.' });
  return caller.sub;
}
