import { auContactNumber, PHONE_NUMBER } from '#core/text';
import { html, type Paintable } from '#ui/paint';

/** A site contact as it was typed, its first Australian phone number ready to call. */
export function siteContactHTML(text: string | undefined, gold = false): Paintable {
  const number = PHONE_NUMBER.exec(text ?? '');
  if (!text || !number) return text ?? '';
  const end = number.index + number[0].length;
  return html`${text.slice(0, number.index)}<a
      class="site-phone ${gold ? 'gold' : ''}"
      href="tel:${auContactNumber(text)}"
      >${number[0]}</a
    >${text.slice(end)}`;
}
