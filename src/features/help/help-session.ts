/** What one opening of Help has come to so far. */

export interface HelpAnswer {
  source: 'guide' | 'assistant';
  title: string;
  answer: string;
  /** The entries that it came from. */
  faqIds: readonly string[];
}

export const help = {
  /** The answer that was shown last in this opening. */
  _helpLast: null as HelpAnswer | null,
  /** Tells the metrics of one opening from another's; empty before the first. */
  _helpInteraction: '',
  /** Counts the questions to the assistant: only the last one's answer is still wanted. */
  _helpAsked: 0,
};

export const helpHooks = {
  /** Leads to the screen that an entry is about; undefined where there is none to open. */
  wayTo: (entry: string): (() => void) | undefined => void entry,
};

export function _helpNewInteraction(): void {
  help._helpInteraction = newUuid() ?? `h_${Date.now()}_${Math.random().toString(36).slice(2)}`;
  help._helpLast = null;
}

/** Browsers make UUIDs only for pages that came over a secure connection. */
export function newUuid(): string | undefined {
  return globalThis.crypto?.randomUUID?.();
}
