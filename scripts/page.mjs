// @ts-check
/** Writes the page's entry document for one backend: its settings and its content policy. */
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';

/** @typedef {import('../src/platform/build-settings.ts').BuildSettings} BuildSettings */

export const BUILD_STAMP = '20260827-0643';

/**
 * The settings of the build: the environment first, else what the local backend serves.
 * @param {string} backend base address of the backend
 * @param {string | null} [rail] base address of the rail that runs beside it
 * @returns {BuildSettings}
 */
export function buildSettings(backend, rail) {
  const env = process.env;
  return {
    SB_URL: base(env.KESTRAVON_BACKEND_URL) ?? backend,
    SB_KEY: env.KESTRAVON_BACKEND_KEY ?? 'sb_publishable_local_development_only_00000',
    SITE_URL: base(env.KESTRAVON_SITE_URL) ?? backend,
    IMAGE_UPLOAD_URL:
      env.KESTRAVON_IMAGE_UPLOAD_URL ?? `${backend}/images/v1_1/kestravon/image/upload`,
    IMAGE_DELIVERY_HOST: env.KESTRAVON_IMAGE_DELIVERY_HOST ?? new URL(backend).host,
    IMAGE_UPLOAD_PRESET: env.KESTRAVON_IMAGE_UPLOAD_PRESET ?? 'kestravon',
    SENDING_EMAIL: env.KESTRAVON_SENDING_EMAIL ?? 'jobs@kestravon.example',
    FWD_DOMAIN: env.KESTRAVON_FWD_DOMAIN ?? 'in.kestravon.example',
    REVIEW_EMAIL: env.KESTRAVON_REVIEW_EMAIL ?? 'review@kestravon.example',
    PAYMENT_DASHBOARD_URL: env.KESTRAVON_PAYMENT_DASHBOARD_URL ?? `${backend}/payment-dashboard`,
    PAYMENT_API_URL: env.KESTRAVON_PAYMENT_API_URL ?? backend,
    RAIL_URL: base(env.KESTRAVON_RAIL_URL) ?? rail ?? `${backend}/rail`,
    PM_SITE_URL: env.KESTRAVON_PM_SITE_URL ?? `${rail ?? backend}/`,
    // The local rail has a page that plays the property manager.
    RAIL_PM_LINKING_ENABLED: env.KESTRAVON_PM_LINKING === '1' || !!rail,
    CREW_PURGE_UID: env.KESTRAVON_CREW_PURGE_UID ?? '',
    DEVELOPER_UID: env.KESTRAVON_DEVELOPER_UID ?? '',
    GEOCODER_URL: base(env.KESTRAVON_GEOCODER_URL) ?? `${backend}/geocoder`,
    TTP_IS_TEST: env.KESTRAVON_TTP_TEST === '1',
    TTP_SIMULATED: env.KESTRAVON_TTP_SIMULATED === '1',
  };
}

/**
 * An address that paths are put after: people write it with a slash at its end as well.
 * @param {string | undefined} address
 */
function base(address) {
  return address?.replace(/\/+$/, '');
}

/**
 * The only places that the page may load from and connect to.
 * @param {BuildSettings} settings
 */
export function contentPolicy(settings) {
  const upload = new URL(settings.IMAGE_UPLOAD_URL);
  const images = `${upload.protocol}//${settings.IMAGE_DELIVERY_HOST}`;
  const services = [
    settings.SB_URL,
    settings.RAIL_URL,
    settings.SITE_URL,
    settings.IMAGE_UPLOAD_URL,
    images,
    settings.GEOCODER_URL,
    settings.PAYMENT_API_URL,
  ];
  const named = services.filter((address) => address !== '');
  const connect = new Set(named.map((address) => new URL(address).origin));
  return [
    "default-src 'self' data: blob:",
    "script-src 'self' 'wasm-unsafe-eval'",
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data:",
    `img-src 'self' data: blob: https: ${images}`,
    `connect-src 'self' ${[...connect].join(' ')} data: blob:`,
    "object-src 'self' blob: data:",
    "frame-src 'self' blob: data:",
    "base-uri 'none'",
    "form-action 'none'",
    "require-trusted-types-for 'script'",
    'trusted-types lit-html wake-runtime',
  ].join('; ');
}

/** @param {string} text */
function attribute(text) {
  return text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
}

/**
 * @param {string} backend base address of the backend
 * @param {string | null} [rail] base address of the rail that runs beside it
 * @param {boolean} [isPhone] the page runs as a phone build, with stand-ins for what phones offer
 * @returns {Promise<string>} the entry document
 */
export async function pageDocument(backend, rail, isPhone = false) {
  const settings = buildSettings(backend, rail);
  const template = await readFile(
    fileURLToPath(new URL('../src/app/index.html', import.meta.url)),
    'utf8',
  );
  return template
    .replace('{{policy}}', () => attribute(contentPolicy(settings)))
    .replace('{{settings}}', () => attribute(JSON.stringify(settings)))
    .replace('{{build}}', () => BUILD_STAMP)
    .replace('<!--phone-->', isPhone ? '<script src="phone.js"></script>' : '');
}
