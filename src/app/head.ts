/**
 * Runs while the page is being read, before the app: its own small bundle, since the page's policy
 * takes no scripts written into the page.
 */
import smallIcon from './icons/app-192.png';
import largeIcon from './icons/app-512.png';

declare global {
  /** When the page was built, as YYYYMMDD-HHMM; the build fills it in. */
  const __BUILD_STAMP__: string;
  var __VLM_HTML_BUILD__: string;
}

globalThis.__VLM_HTML_BUILD__ = __BUILD_STAMP__;
describeApp();

/**
 * Lets the host install the app as one that stands alone. The description is made here because the
 * start address must be the page's own, wherever it was loaded from.
 */
function describeApp(): void {
  const [address = ''] = location.href.split('#');
  const icon = (src: string, sizes: string) => ({ src, sizes, type: 'image/png', purpose: 'any' });
  const manifest = {
    name: 'Kestravon',
    short_name: 'Kestravon',
    description: 'Quote, schedule and invoice by voice.',
    display: 'standalone',
    background_color: '#FFFFFF',
    theme_color: '#C9A84C',
    icons: [icon(smallIcon, '192x192'), icon(largeIcon, '512x512')],
    start_url: address,
    scope: address.slice(0, address.lastIndexOf('/') + 1),
  };
  const text = new Blob([JSON.stringify(manifest)], { type: 'application/manifest+json' });
  const link = document.createElement('link');
  link.rel = 'manifest';
  link.href = URL.createObjectURL(text);
  document.head.append(link);
}
