import type { BusinessSettings, Coordinates } from '#core/types';

/** What a business has before it sets anything. */
export function businessDefaults(): BusinessSettings {
  return {
    name: '',
    abn: '',
    phone: '',
    email: '',
    bccEmail: '',
    fwdEmails: [],
    web: '',
    bank: '',
    bsb: '',
    acc: '',
    accName: '',
    payid: '',
    logo: '',
    ig: '',
    review: '',
    gstRegistered: false,
    kmEnabled: true,
    timerEnabled: false,
    accountingMethod: 'cash',
    defaultPaymentDays: 7,
    defaultNotes: 'Payment within 7 days. EFT preferred.',
    trade: '',
    licences: [],
    handle: '',
    stripeChargesEnabled: false,
    notify: {
      on: true,
      jobReminder: true,
      jobLeadMin: 30,
      kmHome: true,
      quoteFollowup: true,
      invoiceOverdue: true,
      dailySummary: true,
      lookahead: true,
    },
  };
}

/** The business settings that every module reads. Change them through `setSetting`. */
export const BIZ: BusinessSettings = businessDefaults();

/** The home base of the business, and where that is. */
export let HOME_ADDR = '';
export let HOME_COORDS: Coordinates | null = null;

export function setHome(address: string, coords: Coordinates | null): void {
  HOME_ADDR = address;
  HOME_COORDS = coords;
}

/** Back to the defaults, as on an account switch. */
export function resetBusiness(): void {
  for (const field of Object.keys(BIZ)) delete (BIZ as unknown as Record<string, unknown>)[field];
  Object.assign(BIZ, businessDefaults());
  setHome('', null);
}
