import type { PasswordGuesses } from '../backend/auth/password-guesses';
import type { Backend } from '../backend/backend';
import type { Database } from '../backend/database/database';

/** What every part of the rail works with. */
export interface Rail {
  /** Where it is reached, without a trailing slash. */
  address: string;
  database: Database;
  /** Knows whose session an access token is, and reads receipts on a business's allowance. */
  backend: Backend;
  /** The codes that were tried of late. */
  guesses: PasswordGuesses;
  settings: RailSettings;
  /** Tells the phone with this push token that there is news. */
  knock: (pushToken: string) => void;
  /** Plays a rail in trouble: the status that it answers everything with, and how late. */
  trouble: { status?: number; delayMs?: number };
}

export interface RailSettings {
  codeMinutes: number;
  linkDays: number;
  /** Unfollowed invites that a business may ask for in an hour. */
  invitesPerHour: number;
  /** What one crew phone may have read. */
  scansPerDay: number;
  scansPerMonth: number;
}

/** One call of a server function. */
export interface RailRequest {
  rail: Rail;
  body: Record<string, unknown>;
}

/** `address` is where the call comes from. */
export type RailFunction = (request: RailRequest, address: string) => Promise<object>;
