import { notBuilt } from '#core/not-built';

export function _voiceInvoiceDay(): void {
  notBuilt('_voiceInvoiceDay');
}
