import { notBuilt } from '#core/not-built';

export function pollInboxEmails(): void {
  notBuilt('pollInboxEmails');
}

export function ensureHandle(): void {
  notBuilt('ensureHandle');
}

export function renderInbox(): void {
  notBuilt('renderInbox');
}

/** Tells the backend from which other addresses the business forwards its mail. */
export function syncForwarding(): void {
  notBuilt('syncForwarding');
}
