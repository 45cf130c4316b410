import type { Licence } from '#core/types';
import { BIZ } from '#data/business';

/** The licensing authorities and what documents call a licence of theirs. */
export const LIC_AUTHORITIES: Record<string, string> = {
  QBCC: 'QBCC Licence',
  'NSW Fair Trading': 'NSW Fair Trading Licence',
  VBA: 'VBA Registration',
  'Energy Safe Victoria': 'Energy Safe Victoria Licence',
  CBS: 'CBS Licence',
  'WA Building Services': 'WA Building Services Licence',
  ACT: 'ACT Licence',
  NT: 'NT Licence',
  TAS: 'TAS Licence',
};

export function licLabelFor(licence: Licence | undefined): string {
  if (!licence) return '';
  const { authority, label } = licence;
  return (authority === 'other' ? label : LIC_AUTHORITIES[authority] || authority) || 'Licence';
}

/** The trade licences as documents print them, near the ABN. */
export function _docLicences(): { label: string; number: string }[] {
  return (BIZ.licences ?? [])
    .filter((licence) => licence.number)
    .map((licence) => ({ label: licLabelFor(licence), number: licence.number }));
}
