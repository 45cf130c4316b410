/*
 * Turns the stamps on a document into a short list of who did what and when. buildActivityLog has
 * stepsOf collect the steps and lays them out, or gives nothing when there are none. The document
 * is only read, so the list reflects its present state and not a history: a step goes when its
 * stamp or status does.
 */
import { fmtMoment } from '#core/days';
import type { Doc } from '#core/types';
import { _byBit } from '#features/team/attribution';
import { html, nothing, type Paintable } from '#ui/paint';

/**
 * The actor's text brings its own separator, as in ' · Anna', because it is printed straight after
 * the title.
 */
interface Step {
  title: string;
  time: string;
  actor?: string;
  hue: string;
}

/** The key moments of a document, for the owner's records: nothing when none was recorded. */
export function buildActivityLog(doc: Doc, isInvoice: boolean): Paintable {
  const steps = stepsOf(doc, isInvoice);
  if (!steps.length) return nothing;
  return html`<section class="activity">
    <h2>Activity Log</h2>
    <ul>
      ${steps.map(
        ({ title, time, actor, hue }) =>
          html`<li>
            <i class="dot ${hue}"></i>
            <span><b>${title}</b><span class="soft">${actor}</span></span>
            <time>${time}</time>
          </li>`,
      )}
    </ul>
    <p class="soft">For your records. Useful if a client query arises.</p>
  </section>`;
}

/** In the order of the lifecycle, whatever the times say. */
function stepsOf(doc: Doc, isInvoice: boolean): Step[] {
  const { status, createdAt, sentAt, approvedAt, approvedBy, paidAt } = doc;
  const steps: Step[] = [];
  if (createdAt) {
    const actor = _byBit(doc.createdBy);
    steps.push({ title: 'Created', time: fmtMoment(createdAt), actor, hue: 'grey' });
  }
  if (sentAt) {
    const title = isInvoice ? 'Invoice sent' : 'Quote sent';
    steps.push({ title, time: fmtMoment(sentAt), actor: _byBit(doc.sentBy), hue: 'blue' });
  }
  // Both are needed: a quote whose status has moved on no longer shows this step, even if its
  // approval time is still there.
  if (status === 'approved' && approvedAt) {
    // The customer's own name, not a user id.
    const actor = approvedBy && ` · ${approvedBy}`;
    steps.push({ title: 'Approved by client', time: fmtMoment(approvedAt), actor, hue: 'green' });
  }
  // Here the status alone decides, so a paid document without paidAt keeps its step and says that
  // the time is missing.
  if (status === 'paid') {
    const time = paidAt ? fmtMoment(paidAt) : '(time not recorded)';
    steps.push({ title: 'Marked paid', time, actor: _byBit(doc.paidBy ?? ''), hue: 'green' });
  }
  return steps;
}
