import type { PasswordGuesses } from './auth/password-guesses';
import type { Database } from './database/database';
import type { Table } from './tables/catalogue';

/** What every part of the server works with. */
export interface Backend {
  /** Where people reach this server, without a trailing slash. */
  address: string;
  database: Database;
  /** The tables that requests may name. */
  tables: Map<string, Table>;
  settings: BackendSettings;
  /** Signs access tokens; each data folder has its own. */
  signingKey: Uint8Array;
  /** The passwords that were tried of late. */
  guesses: PasswordGuesses;
  /** What the rail beside this server does when people go. */
  departures: {
    /** An account was deleted. */
    ofAccount: (person: string) => Promise<void>;
    /** Somebody lost their access to a business. */
    ofMember: (business: string) => Promise<void>;
  };
}

export interface BackendSettings {
  /** The publishable key that every call must carry. */
  key: string;
  /** Folder of the app's page, which is served beside the data; null for none. */
  page: string | null;
  /** Where the rail beside this server is reached; null for none. */
  rail: string | null;
  /** Where a crew phone to try the app with is reached; null for none. */
  phone: string | null;
  /** The mail server that sends mail, as an address with its login; null to keep mail here. */
  mailServer: string | null;
  /** The address that mail comes from. */
  sendingEmail: string;
  /** The domain of the addresses that businesses forward their work orders to. */
  inboxDomain: string;
  /** The mailbox that reports of AI-written text go to. */
  reviewEmail: string;
  /** What an upload to the image host must name. */
  uploadPreset: string;
  /** The header in which a proxy before this server passes on its callers' addresses; null for none. */
  callerHeader: string | null;
  /** How long an access token is good for. */
  accessTokenSeconds: number;
  /** New accounts must follow a link in a mail before they can log in. */
  confirmSignUps: boolean;
  /** The AI model's service; null when none is set up. */
  aiService: OutsideService | null;
  /** Makes text of speech; null to know only the recordings that are kept here. */
  speechService: SpeechService | null;
  /** What one person may use of the AI in a month, in tokens read and written. */
  aiMonthlyTokens: number;
  /** The service that measures roads and finds addresses; null to use the places known here. */
  routeService: OutsideService | null;
}

/** Servers on one's own machine often want neither key nor model. */
export interface SpeechService extends OutsideService {
  model: string;
}

/** An outside service that requests are passed on to. */
export interface OutsideService {
  address: string;
  key: string;
}
