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
