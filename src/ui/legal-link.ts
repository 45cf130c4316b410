import { SETTINGS } from '#platform/build-settings';
import { openLegalDoc } from '#platform/outside-links';
import { html, type TemplateResult } from './paint';

/** A link to a page of the product's public site, which opens outside the app. */
export function legalLink(page: string, text: string): TemplateResult {
  const address = `${SETTINGS.SITE_URL}/${page}/`;
  const open = (event: Event) => {
    event.preventDefault();
    openLegalDoc(address);
  };
  return html`<a href=${address} @click=${open}>${text}</a>`;
}
