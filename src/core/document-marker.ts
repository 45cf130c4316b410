/**
 * Stands, unseen, at the head of every quote and invoice that is mailed. By it the inbox knows a
 * document that comes back to it, and doesn't take it for work.
 */
export const OUTBOUND_MARKER = 'QUORVEL-OUTBOUND-DOCUMENT-MARKER-DO-NOT-REIMPORT';
