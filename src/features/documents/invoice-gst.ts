/** GST follows the business: one that isn't registered may charge its customers none. */
import { hasGoneOut } from '#core/document-figures';
import { docSubtotal, dollars, hasGst, shownTotal } from '#core/money';
import type { Doc, DocType, Job } from '#core/types';
import { BIZ } from '#data/business';
import { accountOf } from '#data/job-accounts';
import { change, find } from '#data/records';
import { ask } from '#ui/dialogs';
import { html, nothing, type Paintable } from '#ui/paint';

/** Whether GST may stand on a document of a type. An invoice that has gone out stays as it was sent. */
export function mayAddGst(type: DocType, stored?: Doc | null): boolean {
  return type !== 'invoice' || BIZ.gstRegistered || (stored?.type === type && hasGoneOut(stored));
}

/**
 * Takes the GST off a draft from before the registration was given up, once the person knows what it comes
 * to. False when it had better not go out.
 */
export async function isWithoutWrongGst(docId: string): Promise<boolean> {
  const invoice = find('docs', docId);
  if (!invoice || !hasGst(invoice) || mayAddGst(invoice.type, invoice)) return true;
  const [total, before] = [docSubtotal(invoice), shownTotal(invoice)].map(dollars);
  const question = `You aren’t registered for GST.\n\n${invoice.number} goes out without it, at ${total} in place of ${before}.`;
  if (!(await ask(question, { yes: 'Take GST off' }))) return false;
  change('docs', docId, { gst: '0' });
  return true;
}

/** Names the quotes whose GST differs from what the next invoice of a job has; '' when none does. */
export function gstHint(job: Job): string {
  const { gstRegistered } = BIZ;
  const differing = accountOf(job).pieces.flatMap(({ state, quote, hasGst: isTaxed }) => {
    const differs = quote && !isTaxed && (gstRegistered || hasGst(quote));
    return state === 'open' && differs ? quote.number : [];
  });
  if (!differing.length) return '';
  const numbers = [...new Set(differing)];
  const were = `${numbers.join(' and ')} ${numbers.length > 1 ? 'were' : 'was'} quoted`;
  return gstRegistered
    ? `${were} without GST`
    : `${were} with GST, and you aren’t registered for it`;
}

/** `take` gives the answer, and draws anew what follows from it. */
export function gstNotice(job: Job, take: (answer: () => void) => void): Paintable {
  const text = gstHint(job);
  if (!text) return nothing;
  // Kept on the job: another total would take the customer's approval off the quote.
  const add = () => void change('jobs', job.id, { gstOnTop: true });
  const button = html`<button type="button" class="btn small" @click=${() => take(add)}>
    Add GST
  </button>`;
  return html`<div class="notice gold">
    <p>${text}.</p>
    ${BIZ.gstRegistered ? button : nothing}
  </div>`;
}
