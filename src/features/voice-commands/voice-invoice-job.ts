import { notBuilt } from '#core/not-built';

export function _voiceInvoiceJob(): void {
  notBuilt('_voiceInvoiceJob');
}
