/** The parts that every screen is made of. Screens that need another part add it here. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { ifDefined } from 'lit-html/directives/if-defined.js';
import { guarded } from '#core/guard';
import { ICO, type IconName } from './icons';
import { focusField, type Paintable } from './paint';
import type { ModalId, ScreenId } from './screen-ids';
import { closeM, closeScreen } from './screens';
import { typedTexts } from './typed-fields';

interface Lifetime {
  /** Runs whenever it has opened. */
  onOpened?: () => void;
  /**
   * Runs however it ends: closed by its own buttons, by Back, or with the session. What must not
   * outlive it (a microphone, a draft) ends here.
   */
  onClosed?: () => void;
}

interface ScreenParts extends Lifetime {
  id: ScreenId;
  title: Paintable;
  /** Id for the title, where code changes it (with `paint`). */
  titleId?: string;
  /** Buttons at the right of the header. */
  actions?: Paintable;
  body: Paintable;
  footer?: Paintable;
  /** Another screen or dialog has opened over it. */
  onCovered?: () => void;
  /** Stacking floor, for the one screen that opens over the sign-in screen. */
  zBase?: number;
}

/** A full screen (class fs-screen), hidden until openScreen. */
export function screen(parts: ScreenParts): TemplateResult {
  const titleId = parts.titleId ?? `${parts.id}-title`;
  const back = () => closeScreen(parts.id);
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape' && !typedTexts(`#${parts.id}`).length) back();
  };
  return html`<section
    id=${parts.id}
    class="fs-screen"
    role="dialog"
    aria-labelledby=${titleId}
    data-z-base=${ifDefined(parts.zBase)}
    @keydown=${onKey}
    @surface-opened=${alone(parts.id, parts.onOpened)}
    @surface-covered=${alone(parts.id, parts.onCovered)}
    @surface-closed=${alone(parts.id, parts.onClosed)}
  >
    <header class="fs-head">
      <button type="button" class="btn icon quiet" aria-label="Back" @click=${back}>
        ${ICO.back}
      </button>
      <h1 id=${titleId}>${parts.title}</h1>
      ${parts.actions ?? nothing}
    </header>
    <div class="fs-body" tabindex="0">${parts.body}</div>
    ${parts.footer ? html`<footer class="fs-foot">${parts.footer}</footer>` : nothing}
  </section>`;
}

/** A failure in there must not keep the screen from opening or closing. */
function alone(id: string, call: (() => void) | undefined): (() => void) | undefined {
  return call && (() => void guarded(id, call));
}

interface ModalParts extends Lifetime {
  id: ModalId;
  title: Paintable;
  /** Id for the title, where code changes it (with `paint`). */
  titleId?: string;
  body: Paintable;
  footer?: Paintable;
  /** 400 for modals that open over screens, 420 for those that open over these. */
  z?: number;
  /** A few choices, within the thumb's reach on a phone. */
  sheet?: boolean;
}

/** A dialog on a dimmed backdrop (class mo), hidden until openM. */
export function modal(parts: ModalParts): TemplateResult {
  const titleId = parts.titleId ?? `${parts.id}-title`;
  const close = () => closeM(parts.id);
  const onBackdrop = (event: Event) => {
    if (event.target === event.currentTarget) close();
  };
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') close();
  };
  return html`<div
    id=${parts.id}
    class=${parts.sheet ? 'mo sheet' : 'mo'}
    style=${ifDefined(parts.z ? `z-index: ${parts.z}` : undefined)}
    @click=${onBackdrop}
    @keydown=${onKey}
    @surface-opened=${alone(parts.id, parts.onOpened)}
    @surface-closed=${alone(parts.id, parts.onClosed)}
  >
    <div class="mo-box" role="dialog" aria-modal="true" aria-labelledby=${titleId} tabindex="-1">
      <header class="mo-head">
        <h2 id=${titleId}>${parts.title}</h2>
        <button type="button" class="btn icon quiet" aria-label="Close" @click=${close}>
          ${ICO.close}
        </button>
      </header>
      <div class="mo-body">${parts.body}</div>
      ${parts.footer ? html`<footer class="mo-foot">${parts.footer}</footer>` : nothing}
    </div>
  </div>`;
}

interface PickFieldParts {
  /** What the ids begin with: `<id>-btn`, and `<id>-main` and `<id>-sub` for its two lines. */
  id: string;
  label: string;
  icon: IconName;
  open: () => void;
}

/**
 * A button in place of a field: it shows what was chosen and opens the screen to choose on.
 * `_rpSyncBtn` of the record picker paints it.
 */
export function pickField({ id, label, icon, open }: PickFieldParts): TemplateResult {
  // Where a press gives no focus, it would go back to the field typed in last, and the form scroll there.
  const onPress = () => {
    focusField(`${id}-btn`);
    open();
  };
  return html`<div class="field">
    <span class="label" id="${id}-label">${label}</span>
    <button
      type="button"
      class="pick"
      id="${id}-btn"
      aria-labelledby="${id}-label ${id}-main ${id}-sub"
      @click=${onPress}
    >
      ${ICO[icon]}
      <span class="pick-main" id="${id}-main"></span>
      <span class="pick-sub" id="${id}-sub"></span>
    </button>
  </div>`;
}

/** A button that shows only an icon; its name is for screen readers and the mouse. */
export function iconButton(
  icon: IconName,
  name: string,
  press: () => void,
  look = 'quiet',
): TemplateResult {
  return html`<button
    type="button"
    class="btn icon ${look}"
    title=${name}
    aria-label=${name}
    @click=${press}
  >
    ${ICO[icon]}
  </button>`;
}

interface DateButtonParts {
  id: string;
  /** What it's for, to those who don't see it. */
  name: string;
  face: Paintable;
  look?: string;
  /** The day that its dates open on, when it isn't today. */
  preset?: () => string;
  pick: (day: string) => void;
}

/**
 * A button that asks for a day. The date field lies over it, unseen: iPhones open their dates only
 * for a press on the field itself.
 */
export function dateButton({
  id,
  name,
  face,
  look,
  preset,
  pick,
}: DateButtonParts): TemplateResult {
  const fieldOf = (event: Event) => event.currentTarget as HTMLInputElement;
  // Empty, it opens on today all the same, and choosing today counts as a change.
  const prepare = (event: Event) => (fieldOf(event).value = preset?.() ?? '');
  const open = (event: Event) => fieldOf(event).showPicker();
  return html`<span class="btn quiet date-button ${look ?? ''}" title=${name}>
    ${face}
    <input
      type="date"
      id=${id}
      aria-label=${name}
      @pointerdown=${prepare}
      @click=${open}
      @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && open(event)}
      @change=${(event: Event) => pick(fieldOf(event).value)}
    />
  </span>`;
}

/** What stands in place of an empty list: what it will hold, and the way to the first entry. */
export function emptyState(
  icon: IconName,
  title: string,
  hint = '',
  action: Paintable = nothing,
): TemplateResult {
  return html`<div class="empty">
    ${ICO[icon]}
    <p class="empty-title">${title}</p>
    ${hint ? html`<p>${hint}</p>` : nothing} ${action}
  </div>`;
}

/** A wait that nothing can be drawn for yet. */
export function waiting(text = 'Loading…'): TemplateResult {
  return html`<div class="waiting" role="status"><span class="spinner"></span>${text}</div>`;
}
