import { notBuilt } from '#core/not-built';

export function backfillQuoteInvoiceLinks(): void {
  notBuilt('backfillQuoteInvoiceLinks');
}

export function backfillInvoiceScope(): void {
  notBuilt('backfillInvoiceScope');
}

export function repairDocNumberClashes(): void {
  notBuilt('repairDocNumberClashes');
}

export function repairSentInvoiceJobStates(): void {
  notBuilt('repairSentInvoiceJobStates');
}
