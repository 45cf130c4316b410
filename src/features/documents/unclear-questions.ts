import { dollars } from '#core/money';
import { html, repeat, type TemplateResult } from '#ui/paint';
import { chargeToo, leaveOut, type UnclearWork } from './unclear-work';

/**
 * Names what an invoice leaves out, with a button for each answer, and beneath it what another invoice
 * will bill. `take` gives the answer, and draws anew what follows from it.
 */
export function unclearNotices(
  unclear: readonly UnclearWork[],
  later: readonly string[],
  take: (answer: () => void) => void,
): TemplateResult {
  const notice = ({ jobId, id, text, amount, leaveOut: label }: UnclearWork) =>
    html`<div class="notice gold">
      <p>${text}: <b>${dollars(amount)}</b> isn’t on the invoice.</p>
      <button type="button" class="btn small" @click=${() => take(() => chargeToo(jobId, id))}>
        Add it
      </button>
      <button type="button" class="btn small quiet" @click=${() => take(() => leaveOut(jobId, id))}>
        ${label}
      </button>
    </div>`;
  // Each has buttons of its own: the second half of a double click must not answer the next question.
  return html`${repeat(unclear, ({ id }) => id, notice)}
  ${later.map((text) => html`<p class="notice">${text}</p>`)}`;
}
