import { jwtVerify, SignJWT } from 'jose';
import type { Backend } from '../backend';

/** What a signed link lets its holder do; a link for one thing is no good for another. */
type Purpose = 'card-setup' | 'accounting-consent';

/** The address of one of our pages with a token for somebody who isn't signed in there. */
export async function signLink(
  backend: Backend,
  purpose: Purpose,
  subject: string,
): Promise<string> {
  const token = await new SignJWT()
    .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
    .setAudience(purpose)
    .setSubject(subject)
    .setExpirationTime('1 hour')
    .sign(backend.signingKey);
  return `${backend.address}/${purpose}?token=${token}`;
}

/** Whom or what the token of such a link is about; null when it's forged or has expired. */
export async function readLink(
  backend: Backend,
  purpose: Purpose,
  token: string,
): Promise<string | null> {
  try {
    const options = { algorithms: ['HS256'], audience: purpose };
    return (await jwtVerify(token, backend.signingKey, options)).payload.sub ?? null;
  } catch {
    return null;
  }
}
