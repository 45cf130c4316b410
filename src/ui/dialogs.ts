/** Questions and notices that wait for an answer, over everything else. Text only, never markup. */
import { html, nothing } from 'lit-html';
import { addBackStep } from './back-steps';
import { paint } from './paint';

interface AskOptions {
  yes?: string;
  no?: string;
  /** The yes deletes or discards something. */
  danger?: boolean;
}

export async function ask(text: string, options: AskOptions = {}): Promise<boolean> {
  const { yes = 'OK', no = 'Cancel', danger = false } = options;
  return answer(text, yes, no, danger);
}

export async function tell(text: string): Promise<void> {
  await answer(text, 'OK', '', false);
}

/** Nobody is there any more to answer: no is the answer to all questions. */
export function closeDialogs(): void {
  for (const dialog of document.querySelectorAll('dialog')) dialog.close();
}

/** Does what Escape does to the browser's dialog that lies on top: no is the answer to a question. */
export function escapeDialog(): boolean {
  const open = [...document.querySelectorAll<HTMLDialogElement>('dialog[open]')].at(-1);
  if (open?.dispatchEvent(new Event('cancel', { cancelable: true }))) open.close();
  return open !== undefined;
}

/** A native modal dialog lies over every screen, keeps the focus and gives it back by itself. */
function answer(text: string, yes: string, no: string, danger: boolean): Promise<boolean> {
  const dialog = document.createElement('dialog');
  dialog.className = 'ask';
  dialog.setAttribute('aria-label', text);
  const close = (given: string) => () => dialog.close(given);
  // What deletes takes a deliberate choice: Enter alone must not do it.
  paint(
    dialog,
    html`<p>${text}</p>
      <div class="ask-buttons">
        ${
          no
            ? html`<button type="button" class="btn" ?autofocus=${danger} @click=${close('')}>
                ${no}
              </button>`
            : nothing
        }
        <button
          type="button"
          class="btn ${danger ? 'danger' : 'gold'}"
          ?autofocus=${!danger}
          @click=${close('yes')}
        >
          ${yes}
        </button>
      </div>`,
  );
  document.body.append(dialog);
  return new Promise((resolve) => {
    dialog.addEventListener('close', () => {
      dialog.remove();
      resolve(dialog.returnValue === 'yes');
    });
    dialog.showModal();
    addBackStep();
  });
}
