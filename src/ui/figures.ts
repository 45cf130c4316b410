/** What the money screens are made of: figures at a glance, and amounts side by side as bars. */
import { html, type Paintable, type TemplateResult } from './paint';

export interface Figure {
  label: string;
  value: string;
  /** A hue of the styles: 'orange'. */
  hue?: string;
}

export function figureTiles(figures: readonly Figure[]): TemplateResult {
  return html`<dl class="figures">
    ${figures.map(
      ({ label, value, hue = '' }) =>
        html`<div class=${hue}>
          <dt>${label}</dt>
          <dd>${value}</dd>
        </div>`,
    )}
  </dl>`;
}

export interface Bar {
  label: Paintable;
  amount: number;
  /** The amount as it's shown. */
  value: string;
  hue: string;
}

/** Each bar is as long as its share of the largest amount. */
export function barRows(bars: readonly Bar[]): TemplateResult {
  const largest = Math.max(1, ...bars.map(({ amount }) => amount));
  const share = (amount: number) => Math.round((Math.max(0, amount) / largest) * 100);
  return html`<ul class="bars">
    ${bars.map(
      ({ label, amount, value, hue }) =>
        html`<li class=${hue} style="--share: ${share(amount)}%">
          <span>${label}</span><b>${value}</b>
        </li>`,
    )}
  </ul>`;
}
