import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import type { Backend } from '../backend';
import type { Person } from './people';

/** Stands in for the hash of an account that doesn't exist, so that both refusals take as long. */
const NO_PASSWORD = `${'00'.repeat(16)}:${'00'.repeat(32)}`;

export const TOO_MANY_GUESSES =
  'Too many wrong passwords. Wait ten minutes, or reset your password.';

const derive = promisify<string, Buffer, number, Buffer>(scrypt);

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(password, salt, 32);
  return `${salt.toString('hex')}:${hash.toString('hex')}`;
}

export async function isPassword(password: string, stored: string): Promise<boolean> {
  const [salt = '', hash = ''] = stored.split(':');
  const expected = Buffer.from(hash, 'hex');
  const given = await derive(password, Buffer.from(salt, 'hex'), 32);
  return given.length === expected.length && timingSafeEqual(given, expected);
}

/**
 * Whether somebody knows the password of the account with an address, if there is one. Wrong tries count
 * wherever passwords are asked for; null when there were too many of late.
 */
export async function knowsPassword(
  { guesses }: Backend,
  email: string,
  person: Person | undefined,
  password: string,
  caller: string,
): Promise<boolean | null> {
  if (!guesses.mayTry(email, caller)) return null;
  const isRight = await isPassword(password, person?.encrypted_password ?? NO_PASSWORD);
  if (isRight) guesses.pardon(email, caller);
  return isRight;
}
