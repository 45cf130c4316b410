/** The "+ New" menu of the top bar. */
import { guarded } from '#core/guard';
import { coachQuickAdd } from '#features/coach/coach-triggers';
import { newDoc, newVisitQuote } from '#features/documents/doc-editor';
import { newJob } from '#features/jobs/job-form';
import { openPhotoScan } from '#features/expenses/receipt-scan';
import { openNewTrip } from '#features/travel/trip-form';
import { addBackStep } from '#ui/back-steps';
import { ICO, type IconName } from '#ui/icons';
import { element, html, type TemplateResult } from '#ui/paint';

interface Entry {
  id: string;
  label: string;
  icon: IconName;
  open: () => void;
}

/**
 * The order here is the order in the menu, and the first entry gets the focus when it opens. The
 * ids end up in the page, so they must stay unique there.
 */
const ENTRIES: readonly Entry[] = [
  { id: 'qa-newjob', label: 'New Job', icon: 'job', open: () => newJob() },
  { id: 'qa-sitevisit', label: 'Site Visit', icon: 'pin', open: () => newVisitQuote() },
  { id: 'qa-newtrip', label: 'New Trip', icon: 'car', open: () => openNewTrip() },
  { id: 'qa-newquote', label: 'New Quote', icon: 'doc', open: () => newDoc('quote') },
  { id: 'qa-scanreceipt', label: 'Scan receipt', icon: 'camera', open: () => openPhotoScan() },
  { id: 'qa-newinvoice', label: 'New Invoice', icon: 'money', open: () => newDoc('invoice') },
];

export function quickAddButton(): TemplateResult {
  return html`<button
    type="button"
    id="quick-add-btn"
    class="btn gold small"
    @click=${showQuickAdd}
  >
    ${ICO.plus}New
  </button>`;
}

/**
 * The menu is painted hidden; showQuickAdd and closeQuickAdd then switch the element itself. An
 * entry closes the menu before its open runs, so the focus is already back on the button by then.
 */
export function quickAddScreens(): TemplateResult {
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') closeQuickAdd();
    // The focus moves only after this.
    if (event.key === 'Tab') setTimeout(closeUnlessFocused);
  };
  return html`<div id="quick-add" class="overlay" hidden @keydown=${onKey}>
    <div class="menu-layer" @click=${closeQuickAdd}></div>
    <nav class="menu" aria-label="New">
      ${ENTRIES.map(
        ({ id, label, icon, open }) =>
          html`<button
            type="button"
            id=${id}
            @click=${() => {
              closeQuickAdd();
              open();
            }}
          >
            ${ICO[icon]}${label}
          </button>`,
      )}
    </nav>
  </div>`;
}

export function showQuickAdd(): void {
  const menu = element('quick-add');
  // Must come before the focus call, since a hidden button can't take the focus.
  menu.hidden = false;
  addBackStep();
  menu.querySelector('button')?.focus();
  guarded('quick-add hints', coachQuickAdd);
}

/** True when it was open. */
export function closeQuickAdd(): boolean {
  const menu = element('quick-add');
  // Read before the menu is hidden, or the answer would be false each time. On a closed menu the
  // call changes nothing.
  const wasOpen = !menu.hidden;
  // What an entry opens gives the focus back there.
  if (menu.contains(document.activeElement)) element('quick-add-btn').focus();
  menu.hidden = true;
  return wasOpen;
}

/**
 * Tabbing from one entry to the next keeps the menu open; tabbing out closes it. The focus is
 * outside by then, so closeQuickAdd leaves it where it went.
 */
function closeUnlessFocused(): void {
  if (!element('quick-add').contains(document.activeElement)) closeQuickAdd();
}
