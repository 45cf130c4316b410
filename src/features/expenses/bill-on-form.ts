/** The part of the expense form that bills an expense on to a customer. */
import { fmtDate } from '#core/days';
import { isFinished } from '#core/job-statuses';
import { docTotal, dollars, lineTotal } from '#core/money';
import { toNumber } from '#core/numbers';
import { dotted } from '#core/text';
import type { Doc, Expense, Job, JobStatus } from '#core/types';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import {
  _rpNorm,
  _rpSetSelect,
  _rpSyncBtn,
  openRecordPicker,
  type PickerRow,
} from '#features/records/record-picker';
import { control, element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { pickField } from '#ui/parts';
import { badgeCls } from '#ui/status-look';
import { _expBillTargets, billTargetLabel, chargedLine, chargeOf, expBillLine } from './billing-on';
import { expenseDraft } from './expense-draft';

/**
 * The select with this id holds the choice as kind, colon and id, such as job:j. It stays hidden:
 * the picker writes to it, and the button, the preview and readBillOn all read from it.
 */
const TARGET = 'e-bill-target';

export type BilledTo = NonNullable<Expense['billedTo']>;

export function billOnBlock(): TemplateResult {
  return html`<div class="panel">
    <label class="switch">
      <input type="checkbox" id="e-bill" @change=${toggleExpBill} />
      <span>Bill this on to a client</span>
    </label>
    <div id="e-bill-options" hidden>
      ${pickField({ id: 'e-bill', label: 'Add to', icon: 'job', open: openExpBillPicker })}
      <select id=${TARGET} hidden @change=${renderExpBillPreview}></select>
      <label class="field">
        <span class="label">Markup % (on amount paid)</span>
        <input
          id="e-markup"
          type="number"
          inputmode="decimal"
          min="0"
          max="1000"
          step="0.1"
          placeholder="e.g. 20"
          @input=${renderExpBillPreview}
        />
      </label>
      <p class="notice" id="e-bill-preview" role="status"></p>
    </div>
  </div>`;
}

/** Fills the block in for an expense; without a tag it's switched off. */
export function showBillOn(billedTo?: BilledTo): void {
  control('e-bill').checked = !!billedTo;
  // A markup of 0 or none leaves the field blank, so that its placeholder shows.
  control('e-markup').value = String(toNumber(billedTo?.markupPct) || '');
  // Years of work are listed only for those who bill something on.
  element(TARGET).replaceChildren();
  // This has to come before toggleExpBill, which fills an empty list without a choice and then
  // draws the button and the preview from whatever is chosen.
  if (billedTo) fillExpBillDD(`${billedTo.kind}:${billedTo.id}`);
  toggleExpBill();
}

/** What the block says: undefined when it's switched off, null while its target is missing. */
export function readBillOn(): Omit<BilledTo, 'at'> | undefined | null {
  if (!control('e-bill').checked) return undefined;
  // Splits at the first colon, so doc:a:b gives the kind doc and the id a:b. Where nothing is
  // chosen the value doesn't match, id stays undefined and the answer is null.
  const [, kind, id] = /^(job|doc):(.+)$/s.exec(control(TARGET).value) ?? [];
  if (!id) return null;
  // The markup is passed on as typed; expBillLine keeps it within 0 to 1000 when it works out the
  // charge.
  return { kind: kind as BilledTo['kind'], id, markupPct: toNumber(control('e-markup').value) };
}

/** What the expense was billed on to stays to choose when it's closed by now. */
function fillExpBillDD(preset: string): void {
  const targets = _expBillTargets();
  const select = element<HTMLSelectElement>(TARGET);
  select.replaceChildren(
    new Option('- Select job, quote or invoice -', ''),
    ...targets.map((target) => new Option(billTargetLabel(target), target.v)),
  );
  // A preset is missing here when its record is paid, void, finalised, cancelled or hidden in its
  // series, or can't be found at all.
  if (preset && !targets.some(({ v }) => v === preset)) {
    select.prepend(new Option('(this record)', preset));
  }
  // A select drops a value that none of its options has. Without the option put in above,
  // readBillOn would answer null for an expense that is billed on already.
  select.value = preset;
}

/**
 * Runs for the checkbox, for showBillOn and after a pick, and brings the options, the button and
 * the preview in line with the checkbox.
 */
function toggleExpBill(): void {
  const isOn = control('e-bill').checked;
  element('e-bill-options').hidden = !isOn;
  // Filled only while the list is empty, so switching the block off and on again keeps what was
  // chosen.
  if (isOn && !element<HTMLSelectElement>(TARGET).length) fillExpBillDD('');
  syncExpBillBtn();
  renderExpBillPreview();
}

/** Shows what the customer will be charged, while it's being typed. */
export function renderExpBillPreview(): void {
  const paid = toNumber(control('e-amount').value);
  const markup = toNumber(control('e-markup').value);
  // An amount of 0 or one that can't be read has no line to show, so the preview asks for it
  // instead.
  if (!paid) {
    paint('e-bill-preview', 'Enter the amount paid above to see the line.');
    return;
  }
  const name = targetName(control(TARGET).value);
  const { opened } = expenseDraft;
  // Off and not chosen yet count the same here: the expense is then looked at as billed on to
  // nobody, and no line is found.
  const billOn = readBillOn() ?? undefined;
  // Looks for the line on the target chosen now, not on the saved one. It decides between the
  // words for a line that's there and for one that saving will add.
  const line = opened && chargedLine({ ...opened, billedTo: billOn });
  const charge = expBillLine(paid, markup);
  // What somebody has typed on the line stays as long as this and the customer are the same.
  const isSame = billOn?.id === opened?.billedTo?.id;
  // Say 110 was saved with 20% on top, which charges 132, and somebody typed 140 on the line. The
  // preview says 140 while the form still comes to 132; with a markup of 30 it says 143, as the
  // form then overrules the line.
  const price = line && isSame && charge === chargeOf(opened) ? lineTotal(line) : charge;
  const sum = `(paid ${dollars(paid)}${markup ? ` + ${markup}%` : ''}, GST added by the document)`;
  paint(
    'e-bill-preview',
    html`${line ? 'Line added' : 'Saving adds a line'}${name ? html` to <b>${name}</b>` : nothing}:
      <b>${dollars(price)}</b> ${sum}<br />This expense stays claimable — it is tagged Billed on,
      not removed.`,
  );
}

/**
 * Whatever doesn't begin with job: is looked up among the documents. Both fields can come back
 * undefined, as the record may be gone since it was chosen.
 */
function targetOf(value: string): { job?: Job; doc?: Doc } {
  const id = value.slice(value.indexOf(':') + 1);
  return value.startsWith('job:') ? { job: find('jobs', id) } : { doc: find('docs', id) };
}

/**
 * Names a job by its customer and a document by its number, as the message after saving does. An
 * empty answer makes the preview leave out whom the line goes to.
 */
function targetName(value: string): string {
  const { job, doc } = targetOf(value);
  if (job) return customerOf(job) || 'that job';
  return doc ? doc.number || 'that document' : '';
}

/**
 * The rows are made anew at each opening, from the lists as they are by then. Splitting the
 * targets into two groups keeps the newest first in both.
 */
function openExpBillPicker(): void {
  const jobs: PickerRow[] = [];
  const docs: PickerRow[] = [];
  for (const { v, kind, rec } of _expBillTargets()) {
    if (kind === 'job') jobs.push(jobRow(v, rec));
    else docs.push(docRow(v, rec));
  }
  openRecordPicker({
    title: 'Bill this on to',
    what: 'The line gets added to whatever you pick here.',
    groups: [
      { label: 'Jobs', items: jobs },
      { label: 'Quotes & invoices', items: docs },
    ],
    current: control(TARGET).value,
    searchPlaceholder: 'Search jobs, quotes, invoices…',
    noneLabel: 'Don’t bill it on',
    emptyText: 'No open jobs, quotes or invoices to bill this on to.',
    onPick: (value) => {
      _rpSetSelect(TARGET, value);
      // Picking none also switches the block off. With an empty select and the box still ticked,
      // readBillOn would answer null, a missing target, and not undefined.
      if (!value) control('e-bill').checked = false;
      toggleExpBill();
    },
  });
}

/** All others read as pending. */
const BADGES: Partial<Record<JobStatus, string>> = {
  confirmed: 'Confirmed',
  done: 'Done',
  invoiced: 'Invoiced',
  paid: 'Paid',
};

/**
 * The id is the whole select value with its kind, so a pick can be stored as it is. The search
 * also covers the phone number, which the row doesn't show.
 */
function jobRow(id: string, job: Job): PickerRow {
  const { type, address, date, phone, status } = job;
  const title = customerOf(job) || 'Job';
  return {
    id,
    title,
    sub: dotted(type, address),
    meta: date ? fmtDate(date) : 'No date',
    badge: BADGES[status ?? 'pending'] ?? 'Pending',
    badgeCls: isFinished(job) ? badgeCls(status) : 'grey',
    accent: 'blue',
    search: _rpNorm([title, type, address, date, phone].join(' ')),
  };
}

/**
 * Without a customer the number becomes the title, and without that the kind. The site address can
 * be searched for but isn't shown.
 */
function docRow(id: string, doc: Doc): PickerRow {
  const { type, number, description, date, siteAddress } = doc;
  const isInvoice = type === 'invoice';
  const title = customerOf(doc) || number || (isInvoice ? 'Invoice' : 'Quote');
  return {
    id,
    title,
    sub: dotted(number, description),
    meta: dotted(date && fmtDate(date), dollars(docTotal(doc))),
    badge: isInvoice ? 'Invoice' : 'Quote',
    badgeCls: isInvoice ? 'blue' : 'green',
    accent: isInvoice ? 'blue' : 'green',
    search: _rpNorm([title, number, description, date, siteAddress].join(' ')),
  };
}

function syncExpBillBtn(): void {
  const value = control(TARGET).value;
  const [main, sub] = buttonTexts(value);
  _rpSyncBtn('e-bill-btn', 'e-bill-main', 'e-bill-sub', main, sub, value !== '');
}

/**
 * A value whose record can't be found still gets a text of its kind, so that the button doesn't
 * look as if nothing had been picked.
 */
function buttonTexts(value: string): [main: string, sub: string] {
  if (!value) return ['Pick a job, quote or invoice', 'Search your open work'];
  const { job, doc } = targetOf(value);
  if (job) return [customerOf(job) || 'Job', dotted('Job', job.date && fmtDate(job.date))];
  // Reached only when the job wasn't found; without this line it would be called a document.
  if (value.startsWith('job:')) return ['That job', 'Job'];
  if (!doc) return ['That document', 'Document'];
  const kind = doc.type === 'invoice' ? 'Invoice' : 'Quote';
  return [customerOf(doc) || doc.number || 'Document', dotted(kind, doc.number)];
}
