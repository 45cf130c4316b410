import { dollars } from '#core/money';
import { html, nothing, repeat, type TemplateResult } from '#ui/paint';
import { chargeToo, leaveOut } from './unclear-answers';
import type { UnclearWork } from './unclear-work';

/**
 * Names what an invoice leaves out, with a button for each answer, and beneath it what else there is to
 * know. `take` gives the answer, and draws anew what follows from it.
 */
export function unclearNotices(
  unclear: readonly UnclearWork[],
  hints: readonly string[],
  take: (answer: () => void) => void,
): TemplateResult {
  const notice = ({ jobId, id, text, add, leaveOut: label }: UnclearWork) =>
    html`<div class="notice gold">
      <p>${text(dollars)}.</p>
      ${
        add
          ? html`<button
              type="button"
              class="btn small"
              @click=${() => take(() => chargeToo(jobId, id))}
            >
              ${add}
            </button>`
          : nothing
      }
      <button type="button" class="btn small quiet" @click=${() => take(() => leaveOut(jobId, id))}>
        ${label}
      </button>
    </div>`;
  // Each has buttons of its own: the second half of a double click must not answer the next question.
  return html`${repeat(unclear, ({ id }) => id, notice)}
  ${hints.map((text) => html`<p class="notice">${text}</p>`)}`;
}
