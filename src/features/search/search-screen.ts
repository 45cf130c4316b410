/** One field that finds jobs, documents, customers and expenses. */
import { fmtDate } from '#core/days';
import { docTotal, dollars } from '#core/money';
import { dashed, dotted, streetOf } from '#core/text';
import type { Customer, Doc, Expense, Job } from '#core/types';
import { customerOf } from '#data/names';
import { viewCust } from '#features/customers/customer-form';
import { viewDoc } from '#features/documents/doc-viewer';
import { editExp } from '#features/expenses/expense-form';
import { viewJob } from '#features/jobs/job-detail';
import { ICO } from '#ui/icons';
import {
  control,
  element,
  focusField,
  html,
  nothing,
  paint,
  type Paintable,
  type TemplateResult,
} from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { _sTokens, type Found, readForSearch, runSearch } from './search-index';

/** Until the screen has slid in. */
const READ_MS = 250;
/**
 * In milliseconds, counted anew from the last input: letters at 0, 100 and 200 lead to one search,
 * at 340.
 */
const PAUSE_MS = 140;

/**
 * The one waiting search, shared by typing, clearing and closing, so that each of them can cancel
 * it.
 */
let pause: ReturnType<typeof setTimeout> | undefined;

export function searchScreen(): TemplateResult {
  return screen({
    id: 'm-search',
    title: 'Search',
    body: html`<div class="search-field">
        ${ICO.scan}
        <input
          id="search-q"
          type="search"
          enterkeyhint="search"
          autocomplete="off"
          autocapitalize="off"
          spellcheck="false"
          aria-label="Search everything"
          placeholder="Name, address, number, material…"
          @input=${searchInput}
        />
        <button
          type="button"
          class="btn icon quiet"
          id="search-clear"
          aria-label="Clear"
          hidden
          @click=${clearSearch}
        >
          ${ICO.close}
        </button>
      </div>
      <div id="search-results" aria-live="polite"></div>`,
    // Without this, a search still waiting would run after the screen has closed.
    onClosed: () => clearTimeout(pause),
  });
}

/**
 * The field is emptied before the results are painted, because painting reads the field: the last
 * query gives way to the hint. Reading the records ahead starts later, and nothing waits for it; a
 * search that comes sooner reads what it needs by itself.
 */
export function openSearch(): void {
  openScreen('m-search');
  control('search-q').value = '';
  renderSearch();
  // At once: whoever knows the way is typing already.
  focusField('search-q');
  setTimeout(() => void readForSearch(), READ_MS);
}

function searchInput(): void {
  clearTimeout(pause);
  pause = setTimeout(renderSearch, PAUSE_MS);
}

/**
 * Setting the value in code fires no input event, so the results have to be painted here. The
 * waiting search is cancelled first, as it would only paint the same hint again.
 */
function clearSearch(): void {
  clearTimeout(pause);
  control('search-q').value = '';
  control('search-q').focus();
  renderSearch();
}

/**
 * Takes the query from the field when it runs, so a delayed call sees the latest text. The Clear
 * button goes by the raw text, the results by the words in it: "?!" shows the button, yet still
 * the hint.
 */
export function renderSearch(): void {
  const query = control('search-q').value;
  element('search-clear').hidden = !query;
  paint('search-results', _sTokens(query).length ? results(query) : hint());
}

function hint(): TemplateResult {
  return html`<div class="empty">
    <p>
      Search everything — clients, addresses,<br />job numbers, invoice numbers,<br />notes and
      materials used.
    </p>
    <p class="search-hint">
      Try a suburb, a client name,<br />an invoice number like “INV-020” or a material like
      “decking”.
    </p>
  </div>`;
}

function results(query: string): TemplateResult {
  const { jobs, docs, custs, exps, total } = runSearch(query);
  // The total counts matches in all four groups, so this message appears when none of them has a
  // row to show.
  if (!total) {
    return html`<div class="empty">
      <p>Nothing found for “${query}”.</p>
      <p class="search-hint">Try fewer words, or part of a name.</p>
    </div>`;
  }
  return html`${group('Jobs', jobs, jobRow)} ${group('Quotes & Invoices', docs, docRow)}
  ${group('Clients', custs, customerRow)} ${group('Expenses', exps, expenseRow)}`;
}

/**
 * The heading gives the full count, though the rows may be cut: 30 jobs with 12 rows read "Jobs
 * (30) · showing 12 of 30", while 5 jobs read "Jobs (5)". An empty group leaves no heading behind.
 */
function group<T>(
  label: string,
  { rows, count }: Found<T>,
  row: (record: T) => TemplateResult,
): Paintable {
  if (!count) return nothing;
  const shown = count > rows.length ? ` · showing ${rows.length} of ${count}` : '';
  return html`<h2 class="search-head">${label} (${count})${shown}</h2>
    ${rows.map(row)}`;
}

interface Row {
  /**
   * Becomes a CSS class of the dot.
   */
  hue: string;
  title: string;
  line: readonly (string | undefined)[];
  /**
   * Left out for customers, whose rows show no date.
   */
  day?: string | undefined;
  open: () => void;
}

function searchRow({ hue, title, line, day, open }: Row): TemplateResult {
  // The search closes before the record opens, so the two screens aren't asked for the other way
  // round.
  const follow = () => {
    closeScreen('m-search');
    open();
  };
  const more = dotted(...line);
  return html`<button type="button" class="search-row" @click=${follow}>
    <span class="dot ${hue}"></span>
    <span class="search-text">
      <span>${title}</span>
      ${more ? html`<span class="soft">${more}</span>` : nothing}
    </span>
    ${day ? html`<span class="soft">${fmtDate(day)}</span>` : nothing}
  </button>`;
}

function jobRow(job: Job): TemplateResult {
  return searchRow({
    hue: 'gold',
    title: customerOf(job) || 'Job',
    line: [job.type, streetOf(job.address)],
    day: job.date,
    // Hands over the id and not the record: a change puts a new record in the list, and this row
    // may have been painted before it.
    open: () => viewJob(job.id),
  });
}

function docRow(doc: Doc): TemplateResult {
  return searchRow({
    hue: doc.type === 'invoice' ? 'blue' : 'gold',
    title: dashed(doc.number, customerOf(doc)),
    line: [doc.status, dollars(docTotal(doc))],
    day: doc.date,
    open: () => viewDoc(doc.id),
  });
}

function customerRow({ id, name, phone, address }: Customer): TemplateResult {
  return searchRow({
    hue: 'grey',
    title: name,
    line: [phone, address],
    open: () => viewCust(id),
  });
}

/**
 * Opens the form for editing, where the other kinds of row open a view. Without a category the
 * title starts with "Expense".
 */
function expenseRow({ id, category, amount, paidTo, note, date }: Expense): TemplateResult {
  return searchRow({
    hue: 'red',
    title: `${category || 'Expense'} — ${dollars(amount)}`,
    line: [paidTo, note],
    day: date,
    open: () => editExp(id),
  });
}
