/**
 * All that Help knows: it answers from here without a network and, on a crew phone, without any AI.
 * Whoever changes a screen changes what is said of it here, and the version below.
 */
import { ABOUT_BUSINESS } from './help-about-business';
import { ABOUT_CLIENTS } from './help-about-clients';
import { ABOUT_DOCUMENTS } from './help-about-documents';
import { ABOUT_JOBS } from './help-about-jobs';
import { ABOUT_MONEY } from './help-about-money';
import { ABOUT_REMINDERS } from './help-about-reminders';
import { ABOUT_TEAM } from './help-about-team';
import type { HelpFaqEntry } from './help-entry';

/** Sent with whatever is asked and reported, so that it's known which guide somebody had. */
export const HELP_FAQ_VERSION = '2026.12.23.1';

/** How it's said on site: with slang, sums and names. */
export const HELP_FIELD_ALIASES: Readonly<Record<string, readonly string[]>> = {
  'PAY-001': ['Sarah gave me three hundred bucks cash'],
  'PAY-004': ['he already gave me five hundred deposit'],
  'CREW-005': ['flick the Paddington job to Dougie'],
  'CREW-012': ['my bloke got a new phone'],
  'TEAM-002': ['what can the missus get into'],
  'CREW-007': ['can my leading hand sack someone'],
  'INB-002': ['where does the agent send jobs'],
  'DOC-003': ['just tell them two grand all up'],
  'JOB-011': ['the timer was left on overnight'],
  'JOB-003': ['Sarah wants nine on the dot'],
  'EXP-004': ['bill the client for the hardware run'],
  'REM-004': ['my phone never went off this morning'],
  'VOI-004': ['ask help by talking instead of typing', 'will the help microphone create a job'],
  'BND-004': ['can I write off my new ute'],
  'TEAM-005': ['make the supervisor office from now on'],
  'PAY-010': ['chuck that invoice over to Xero'],
  'DOC-009': ['old mate rang and said go ahead'],
  'INB-007': ['what did the agent say in the email'],
};

/** In the order in which they're listed. */
export const HELP_FAQS: readonly HelpFaqEntry[] = [
  ...ABOUT_BUSINESS,
  ...ABOUT_JOBS,
  ...ABOUT_DOCUMENTS,
  ...ABOUT_CLIENTS,
  ...ABOUT_MONEY,
  ...ABOUT_REMINDERS,
  ...ABOUT_TEAM,
].map((entry) => ({
  ...entry,
  aliases: [...entry.aliases, ...(HELP_FIELD_ALIASES[entry.id] ?? [])],
}));

export const HELP_POPULAR: readonly string[] = [
  'PAY-001',
  'JOB-002',
  'DOC-015',
  'EXP-002',
  'INB-001',
  'CREW-001',
  'REM-004',
  'VOI-004',
];
