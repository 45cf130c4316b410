/** The parts that every screen is made of. Screens that need another part add it here. */
import { html, type TemplateResult } from 'lit-html';
import type { Paintable } from './paint';

export interface ScreenParts {
  id: string;
  title: Paintable;
  /** Id for the title, where code changes it. */
  titleId?: string;
  /** In place of closing the screen when the back arrow is pressed. */
  onBack?: () => void;
  /** Buttons at the right of the header. */
  actions?: Paintable;
  body: Paintable;
  footer?: Paintable;
  /** Stacking floor, for the one screen that opens over the sign-in screen. */
  zBase?: number;
}

/** A full screen (class fs-screen), hidden until openScreen. */
export function screen(parts: ScreenParts): TemplateResult {
  return html`<div id=${parts.id}>${parts.body}</div>`;
}

export interface ModalParts {
  id: string;
  title: Paintable;
  body: Paintable;
  footer?: Paintable;
  /** 400 for modals that open over screens, 420 for those that open over these. */
  z?: number;
  onClose?: () => void;
}

/** A dialog on a dimmed backdrop (class mo), hidden until openM. */
export function modal(parts: ModalParts): TemplateResult {
  return html`<div id=${parts.id}>${parts.body}</div>`;
}
