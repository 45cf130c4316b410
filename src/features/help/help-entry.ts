/** What Help knows is written in the files named help-about-…: one for each field of questions. */

export type HelpRole = 'owner' | 'office' | 'supervisor' | 'crew';

export interface HelpFaqEntry {
  readonly id: string;
  /** A group to browse by; never shown. */
  readonly category: string;
  /** The question as somebody would ask it. */
  readonly title: string;
  /** Other ways of asking: only the search reads them. */
  readonly aliases: readonly string[];
  readonly roles: readonly HelpRole[];
  readonly answer: string;
}

type Written = Omit<HelpFaqEntry, 'category'>;

export function inCategory(category: string, entries: readonly Written[]): HelpFaqEntry[] {
  return entries.map((entry) => ({ category, ...entry }));
}

/** Whom an entry is for. */
export const OWNER = ['owner'] as const;
export const FULL_ACCESS = ['owner', 'office'] as const;
export const LOGINS = ['owner', 'office', 'supervisor'] as const;
export const FULL_ACCESS_AND_CREW = ['owner', 'office', 'crew'] as const;
export const EVERYBODY = ['owner', 'office', 'supervisor', 'crew'] as const;
