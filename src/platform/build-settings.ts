/**
 * The settings of the build. They stand in the page's head as one JSON text, put there when the
 * page is written (scripts/page.mjs), so that one bundle serves every backend.
 */
export interface BuildSettings {
  /** Base address of the hosted backend, without a trailing slash. */
  SB_URL: string;
  /** The backend's publishable key. */
  SB_KEY: string;
  /** The product's public site: account, approval and pay pages. */
  SITE_URL: string;
  /** Upload address and delivery host name of the image host, and its upload preset. */
  IMAGE_UPLOAD_URL: string;
  IMAGE_DELIVERY_HOST: string;
  IMAGE_UPLOAD_PRESET: string;
  /** The address that the product's own mail comes from. */
  SENDING_EMAIL: string;
  /** The domain of the addresses that businesses forward their work orders to. */
  FWD_DOMAIN: string;
  /** Where reports of AI-written text go. */
  REVIEW_EMAIL: string;
  /** The payment provider's dashboard, and the interface that the page may call. */
  PAYMENT_DASHBOARD_URL: string;
  PAYMENT_API_URL: string;
  /** Base address of the rail, the second hosted project: its functions are below /functions/v1/. */
  RAIL_URL: string;
  /** The property managers' own site, where they open a business's link. */
  PM_SITE_URL: string;
  /** Shows the settings that start a link with a property manager. */
  RAIL_PM_LINKING_ENABLED: boolean;
  /** User id of the one account that maintains the app: only it can purge crew members. */
  CREW_PURGE_UID: string;
  /** User id of the one account that always sees the developer tools of voice. */
  DEVELOPER_UID: string;
  /** Base address of the public geocoder, which is asked below /search. */
  GEOCODER_URL: string;
  /** Tap to Pay charges test cards only, or runs on a simulated reader. */
  TTP_IS_TEST: boolean;
  TTP_SIMULATED: boolean;
}

function read(): BuildSettings {
  const text = globalThis.document
    ?.querySelector('meta[name="kestravon-settings"]')
    ?.getAttribute('content');
  return {
    SB_URL: '',
    SB_KEY: '',
    SITE_URL: '',
    IMAGE_UPLOAD_URL: '',
    IMAGE_DELIVERY_HOST: '',
    IMAGE_UPLOAD_PRESET: '',
    SENDING_EMAIL: '',
    FWD_DOMAIN: '',
    REVIEW_EMAIL: '',
    PAYMENT_DASHBOARD_URL: '',
    PAYMENT_API_URL: '',
    RAIL_URL: '',
    PM_SITE_URL: '',
    RAIL_PM_LINKING_ENABLED: false,
    CREW_PURGE_UID: '',
    DEVELOPER_UID: '',
    GEOCODER_URL: '',
    TTP_IS_TEST: false,
    TTP_SIMULATED: false,
    ...(text ? (JSON.parse(text) as Partial<BuildSettings>) : {}),
  };
}

export const SETTINGS: BuildSettings = read();
