/** The buttons at the foot of a record's screen, as a table: one line for each button. */
import { busyWhile } from './busy';
import { ICO, type IconName } from './icons';
import { html, ifDefined, nothing, repeat, type TemplateResult } from './paint';

type Look = 'gold' | 'green' | 'wide' | 'side' | 'side dark';

export interface Action<T> {
  label: string | ((record: T) => string);
  icon?: IconName | ((record: T) => IconName);
  /**
   * Without one it is a next step and shares its row. `gold`, `green` and `wide` take a whole row;
   * `side` ones are small and stand together, with `dark` for the one that is looked for most.
   */
  look?: Look | ((record: T) => Look | undefined);
  id?: string;
  /** Always shown without it. */
  when?: (record: T) => boolean;
  /** What it does is under way already, started elsewhere. */
  busy?: (record: T) => boolean;
  /** The button waits until what it returns has settled. */
  run: (record: T) => unknown;
}

/** `key` tells records apart: a button that is still busy with one must not wait on the next. */
export function actionBar<T>(
  actions: readonly Action<T>[],
  record: T,
  key: string,
): TemplateResult {
  const shown = actions.filter(({ when }) => !when || when(record));
  return html`<div class="actions">
    ${repeat(
      shown,
      (action) => `${key} ${actions.indexOf(action)}`,
      ({ label, icon, look, id, busy, run }) =>
        html`<button
          type="button"
          class="btn ${typeof look === 'function' ? look(record) : look} ${busy?.(record) ? 'busy' : ''}"
          id=${ifDefined(id)}
          @click=${(event: MouseEvent) => press(event, () => run(record))}
        >
          ${icon ? ICO[typeof icon === 'string' ? icon : icon(record)] : nothing}
          ${typeof label === 'string' ? label : label(record)}
        </button>`,
    )}
  </div>`;
}

async function press(event: MouseEvent, run: () => unknown): Promise<void> {
  // A double click is one press: the second half would send or charge once more.
  if (event.detail > 1) return;
  await busyWhile(event.currentTarget, run);
}
