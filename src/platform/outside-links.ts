import { plugin } from './browser-adapter';
import { IS_DESKTOP_APP } from './desktop-adapter';

/** Calls that go up: filled in src/app. */
export const outsideHooks = {
  /** True while the page may open nothing outside itself; the hook says why. */
  closed: (): boolean => false,
};

/** Ends the wait for the return from the last visit. */
let visit: AbortController | undefined;

/**
 * Opens an address outside the app, exactly once; true when it was handed over. The desktop host
 * hands the new window that is asked for here to the system and answers with none.
 */
export function _openExternal(address: string): boolean {
  if (!address) return false;
  if (outsideHooks.closed()) return true;
  const opened = window.open(address, '_blank');
  if (opened) opened.opener = null;
  else if (!IS_DESKTOP_APP) location.assign(address);
  return true;
}

/** Hands a text over to the phone's messaging app, where the person sends it. */
export function openTextMessage(number: string, text: string): void {
  const separator = isApplePhone() ? '&' : '?';
  const address = `sms:${number}${separator}body=${encodeURIComponent(text)}`;
  if (!outsideHooks.closed()) location.assign(address);
}

export function isApplePhone(): boolean {
  // iPads call themselves Macs, which have no touch screens.
  const isTablet = /Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 1;
  return isTablet || /iPhone|iPad|iPod/.test(navigator.userAgent);
}

/** Opens a page outside the app: on phones in a tab of its own over the app. */
export function openExternalUrl(address: string): void {
  const tab = plugin('Browser');
  if (!tab || outsideHooks.closed()) _openExternal(address);
  else tab.open({ url: address }).catch(() => _openExternal(address));
}

/** Opens a page of the product's public site: the terms or the privacy policy. */
export function openLegalDoc(address: string): void {
  openExternalUrl(address);
}

/**
 * Sends the person to a page where they do something for the app. Each time they come back `look`
 * sees how far it is, until it answers that it's done or the next visit begins.
 */
export function visitOutside(address: string, look: () => Promise<boolean>): void {
  visit?.abort();
  const current = (visit = new AbortController());
  const comeBack = async () => {
    if (await look()) current.abort();
  };
  window.addEventListener('focus', comeBack, { signal: current.signal });
  const closed = plugin('Browser')?.addListener('browserFinished', comeBack);
  current.signal.addEventListener(
    'abort',
    () => void closed?.then((listener) => listener.remove()),
  );
  openExternalUrl(address);
}
