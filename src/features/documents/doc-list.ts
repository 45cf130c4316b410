/** The Quotes tab: two money figures, the filter chips and the list of quotes and invoices. */
import { daysBetween, fmtDate, todayStr } from '#core/days';
import { dueDay, owingOn } from '#core/document-figures';
import { docTotal, dollars, inDollars } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Doc } from '#core/types';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { emptyList } from '#features/account/business-loading';
import { ICO } from '#ui/icons';
import { paintCards } from '#ui/long-list';
import { element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { badgeCls } from '#ui/status-look';
import { show } from '#ui/tabs';
import { newDoc } from './doc-editor';
import {
  applyChip,
  type DocChip,
  filter,
  isUnfit,
  listedDocs,
  type StateChip,
  type TypeChip,
  type UrgentChip,
  urgentDocs,
} from './doc-filter';
import { viewDoc } from './doc-viewer';

/**
 * Each entry holds the filter value, the label and the element id. `fdocsPaint` and
 * `paintUrgentChips` find the buttons again by that id.
 */
const URGENT_CHIPS: readonly [UrgentChip, string, id: string][] = [
  ['needs-sched', '📅 Needs Scheduling', 'chip-sched'],
  ['attention', '⏳ Needs Attention', 'chip-attn'],
];
const TYPE_CHIPS: readonly [TypeChip, string, id: string][] = [
  ['all', 'All', 'chip-all'],
  ['quote', 'Quotes', 'chip-quote'],
  ['invoice', 'Invoices', 'chip-invoice'],
];
const STATE_CHIPS: readonly [StateChip, string, id: string][] = [
  ['active', 'Active', 'chip-active'],
  ['pending', 'Pending', 'chip-pending'],
  ['approved', 'Approved', 'chip-approved'],
  ['unpaid', 'Unpaid', 'chip-unpaid'],
  ['finalised', '✓ Finalised', 'chip-finalised'],
];

/** The fixed part of the Quotes tab; `renderDocs` paints what is in it. */
export function docsTab(): TemplateResult {
  // The figures and the list start empty, and the urgent row starts hidden until
  // `paintUrgentChips` finds work for it.
  return html`
    <div class="section-head">
      <h1>Quotes &amp; Invoices</h1>
      <button type="button" class="btn small" @click=${() => newDoc('quote')}>+ New</button>
    </div>
    <dl class="doc-figures">
      <div>
        <dt>Owed</dt>
        <dd id="docs-owed"></dd>
      </div>
      <div>
        <dt>Paid</dt>
        <dd id="docs-paid"></dd>
      </div>
    </dl>
    <div id="df0" class="chips" role="group" aria-label="Urgent" hidden>
      ${URGENT_CHIPS.map(chip)}
    </div>
    <div class="chips" role="group" aria-label="Type">${TYPE_CHIPS.map(chip)}</div>
    <div class="chips" role="group" aria-label="State">${STATE_CHIPS.map(chip)}</div>
    <div id="doc-list"></div>
  `;
}

function chip([value, label, id]: readonly [DocChip, string, string]): TemplateResult {
  return html`<button type="button" class="chip" id=${id} @click=${() => fdocs(value)}>
    ${label}
  </button>`;
}

/** Repaints the whole tab. */
export function renderDocs(): void {
  paintFigures();
  fdocsPaint();
  paintList(listedDocs());
  // Comes last because it can change the filter and start a whole repaint of its own through
  // `fdocs`.
  paintUrgentChips();
}

/** A tap on a chip. */
export function fdocs(chip: DocChip): void {
  // The filter has to change first, since everything that `renderDocs` paints is read from it.
  applyChip(chip);
  renderDocs();
}

export function goOverdueInvoices(): void {
  show('docs');
  // Picks the chips as two taps would, the type first and then the state. No due day is looked at
  // here.
  fdocs('invoice');
  fdocs('unpaid');
}

export function goQuotesAttention(): void {
  show('docs');
  fdocs('attention');
}

/** Lights the chosen chips and dims the states that don't fit the type. */
function fdocsPaint(): void {
  const { docUrgent, docTypeF, docStateF } = filter;
  // An urgent chip takes the place of both other choices, so it's lit alone. Otherwise one type
  // and one state are lit together, such as Invoices with Unpaid.
  const lit: DocChip[] = docUrgent ? [docUrgent] : [docTypeF, docStateF];
  for (const [value, , id] of [...URGENT_CHIPS, ...TYPE_CHIPS, ...STATE_CHIPS]) {
    const button = element(id);
    // Compares values across all three groups, so no two chips may share a value, even in
    // different groups.
    const isLit = lit.includes(value);
    button.classList.toggle('active', isLit);
    button.setAttribute('aria-pressed', String(isLit));
  }
  // Only a look: the button isn't disabled here and can still be tapped.
  for (const [value, , id] of STATE_CHIPS) element(id).classList.toggle('unfit', isUnfit(value));
}

/** The urgent chips are there only while work waits behind them. */
function paintUrgentChips(): void {
  // The callback also shows or hides each chip as it goes, so it has to visit all of them and
  // can't stop at the first match.
  const waiting = URGENT_CHIPS.filter(([value, , id]) => {
    const some = urgentDocs(value).length > 0;
    element(id).hidden = !some;
    return some;
  });
  element('df0').hidden = !waiting.length;
  const { docUrgent } = filter;
  // When the last piece of work behind the chosen chip is done, the chip disappears and its filter
  // would hold with nothing to switch it off. Choosing 'active' repaints the tab, which comes back
  // through here. That ends only because `docUrgent` no longer names an empty chip by then.
  if (docUrgent && !waiting.some(([value]) => value === docUrgent)) fdocs('active');
}

/** Over all invoices, whatever the list shows. */
function paintFigures(): void {
  let owed = 0;
  let paid = 0;
  for (const doc of lists.docs) {
    // Quotes and cancelled invoices count in neither figure.
    if (doc.type !== 'invoice' || doc.status === 'cancelled') continue;
    // Part payments count whatever the status: an invoice of 800 with 300 paid adds 300 here. A
    // missing amount has to count as zero, or one such invoice would spoil the sum.
    paid += toNumber(doc.amountPaid);
    owed += owingOn(doc);
  }
  paint('docs-owed', inDollars(owed));
  paint('docs-paid', inDollars(paid));
}

function paintList(docs: readonly Doc[]): void {
  // Read once for the whole list, so that all cards count their days from the same date.
  const today = todayStr();
  if (docs.length) paintCards('doc-list', docs, (doc) => docCard(doc, today));
  else {
    // Tells a list that the filters have emptied from a business that has no documents at all.
    const hint = lists.docs.length
      ? 'Nothing matches these filters.'
      : 'Start with a quote: tap + New.';
    paint('doc-list', emptyList('doc', 'No documents yet', hint));
  }
}

function docCard(doc: Doc, today: string): TemplateResult {
  // A document without a status is shown as a draft.
  const { id, number, type, status = 'draft', siteAddress, description, date } = doc;
  // A sent quote waits for its customer: it gets a purple edge and reads 'quote pending' instead
  // of 'sent'. Other quotes are green, and invoices are blue whatever their status.
  const isWaiting = type === 'quote' && status === 'sent';
  return html`<button
    type="button"
    class="card doc edge ${type === 'invoice' ? 'blue' : isWaiting ? 'purple' : 'green'}"
    @click=${() => viewDoc(id)}
  >
    <span class="card-title">${number} - ${customerOf(doc) || '-'}</span>
    <span class="card-side">${dollars(docTotal(doc))}</span>
    <span class="card-tags">
      <span><span class="badge">${type}</span> ${fmtDate(date)}</span>
      <span class="doc-state">
        ${
          isWaiting
            ? html`<span class="badge purple">quote pending</span>`
            : html`<span class="badge ${badgeCls(status)}">${status}</span>`
        }
        ${dueBadge(doc, today)}
      </span>
    </span>
    ${siteAddress ? html`<span class="card-line">${ICO.pin} ${siteAddress}</span>` : nothing}
    ${description ? html`<span class="card-line">${description}</span>` : nothing}
  </button>`;
}

function dueBadge(doc: Doc, today: string): TemplateResult | typeof nothing {
  // Only an invoice with the status 'sent' has a due badge; a draft or a paid one shows just its
  // status.
  if (doc.type !== 'invoice' || doc.status !== 'sent') return nothing;
  // Positive while the due day lies ahead. On 12 February, a due day of the 19th gives 7 and 'Due
  // in 7 days', and one of the 10th gives -2 and 'Overdue 2 days'.
  const days = daysBetween(today, dueDay(doc));
  if (days > 1) return html`<span class="badge gold">Due in ${days} days</span>`;
  if (days === 1) return html`<span class="badge orange">Due tomorrow</span>`;
  if (days === 0) return html`<span class="badge red">Due today</span>`;
  // A value that isn't a number fails every comparison, this one included, and so ends without a
  // badge.
  return days < 0 ? html`<span class="badge red">Overdue ${-days} days</span>` : nothing;
}
