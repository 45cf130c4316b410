/**
 * Plain words that settle what is wanted. The AI confuses requests that all name a job or a
 * document: whoever says "paid" and "mark" wants a payment recorded, whatever else they said.
 */
const SAID = {
  directions: /\b(?:directions?|navigate|nav|take\s+me|get\s+me\s+to|how\s+do\s+i\s+get)\b/i,
  onMyWay:
    /\b(?:on\s+my\s+way|onmyway|omw|on\s+the\s+way|i(?:\s?a?|['’])m\s+coming|let\b.*\bknow|heads?\s?up)\b/i,
  message: /\b(?:text|message|msg|sms)\b/i,
  document: /\b(?:quote|invoice|document|receipt|statement)\b/i,
  logbook: /\b(?:log|logbook|record)\b/i,
  paid: /\b(?:paid|pay|payment|payed|settled|cleared)\b/i,
  mark: /\b(?:mark|record|log|set|as\s+paid)\b/i,
  addLine:
    /\badd\b[^.]*\b(?:line|item|another|extra|more)\b|\b(?:add|put)\b[^.]*\b(?:to|onto|on)\s+(?:the|my|this)\b/i,
  move: /\b(?:re-?schedule|push|move|shift|bump|change)\b/i,
  visit: /\b(?:job|visit|appointment)\b/i,
  email: /\b(?:e-?mail|emails)\b/i,
  wholeDay: /\b(?:all|every|everything|the\s+lot)\b/i,
  whatIsLeft: /\b(?:done|finished|finish\s+up|left|wrapped|that\s+it)\b/i,
} as const;

export type SaidWords = Readonly<Record<keyof typeof SAID, boolean>>;

/** Which of them were said: whole words only, so that "invoices" is no "invoice". */
export function saidWords(transcript: string): SaidWords {
  const tests = Object.entries(SAID).map(([name, words]) => [name, words.test(transcript)]);
  return Object.fromEntries(tests) as SaidWords;
}
