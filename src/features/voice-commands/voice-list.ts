import { html, nothing, type Paintable, type TemplateResult } from '#ui/paint';

/** Several records in the result area: a title, a row each, and what is to be said or done below. */
export function voiceList(
  title: string,
  listed: readonly TemplateResult[],
  below: Paintable = nothing,
): TemplateResult {
  return html`<div class="section-head"><h2>${title}</h2></div>
    <div class="cards voice-list">${listed}</div>
    ${below}`;
}

export interface ListRow {
  /** In front of the title. */
  time?: string;
  title: Paintable;
  line?: string;
  /** At the right: a badge, or an amount. */
  side: Paintable;
  /** Leaves the voice screen; without it the row can't be tapped. */
  open?: () => void;
}

export function listRow({ time, title, line, side, open }: ListRow): TemplateResult {
  const content = html`<span class="card-title">
      ${time ? html`<span class="voice-time">${time}</span>` : nothing}${title}
    </span>
    ${line ? html`<span class="card-line">${line}</span>` : nothing}
    <span class="card-side">${side}</span>`;
  return open
    ? html`<button type="button" class="card" @click=${open}>${content}</button>`
    : html`<div class="card">${content}</div>`;
}

export function badge(text: string, hue: string): TemplateResult {
  return html`<span class="badge ${hue}">${text}</span>`;
}
