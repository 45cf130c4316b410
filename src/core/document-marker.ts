import { Markup, markup } from './markup';

/**
 * Stands, unseen, at the head of every quote and invoice that is mailed. By it the inbox knows a
 * document that comes back to it, and doesn't take it for work.
 */
export const OUTBOUND_MARKER = 'QUORVEL-OUTBOUND-DOCUMENT-MARKER-DO-NOT-REIMPORT';

/** As much as an inbox has room for. */
const NOTHING = new Markup('&zwnj;&nbsp;\n'.repeat(150));

/**
 * Inboxes show the first text of a mail below its subject, also one that the mail itself hides: without
 * this before it they would show the marker.
 */
export function inboxPreview(kind: 'Invoice' | 'Quote', number: string, total: string): Markup {
  return markup`${kind} ${number}, ${total}${NOTHING}`;
}

/** Both, as they stand in the text of a mail that comes back. Older versions wrote the marker alone. */
export const UNSEEN_HEAD = new RegExp(
  String.raw`(?:(?:Invoice|Quote) .{0,80}, -?\$[\d,]*\.\d\d[^\p{L}\p{N}]*)?${OUTBOUND_MARKER}`,
  'gu',
);
