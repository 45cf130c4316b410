import { createHash, randomBytes } from 'node:crypto';

/** A token that nobody can guess. */
export function newToken(): string {
  return randomBytes(24).toString('base64url');
}

/** What the database keeps of a token: enough to know it again, useless to whoever reads it. */
export function tokenHash(token: string): string {
  return createHash('sha256').update(token).digest('hex');
}
