/** The Inbox's card that reads an uploaded work order. */
import { messageOf } from '#core/guard';
import { freshId } from '#core/records';
import { put, remove } from '#data/records';
import { reportAiContent } from '#services/ai';
import { isPdf, openFile, scanBlock } from '#services/scan-file';
import { ICO } from '#ui/icons';
import { control, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { waiting } from '#ui/parts';
import { businessOnShow } from './business-on-show';
import { orderFacts } from './inbox-cards';
import { inboxLeads } from './inbox-leads';
import { _woPrefillFromAI, readWorkOrder } from './scan-answer';
import { openWoView, orderKind, type ShownOrder } from './work-order-view';

/**
 * How many of the entries in inboxLeads() stay; keepLead removes what lies beyond them after each
 * new one.
 */
const MOST_LEADS = 20;

/** The order whose card stands under the button, and whose business it is. */
let _woDetected: ShownOrder | null = null;
/**
 * The business at the last renderScanResult, kept to notice when another one comes on show.
 */
let uploader = '';

export function scanCard(): TemplateResult {
  return html`<div class="panel" id="inbox-scan-card">
    <h2>Scan Work Order with AI</h2>
    <p class="soft">
      Upload a work order or quote request — a PDF or a screenshot. AI reads it and pre-fills the
      job or quote for you.
    </p>
    <button type="button" class="btn gold wide" @click=${() => control('wo-file').click()}>
      ${ICO.upload} Upload PDF or photo
    </button>
    <input
      type="file"
      id="wo-file"
      accept="application/pdf,.pdf,image/*"
      aria-label="Work order"
      hidden
      @change=${woFileSelected}
    />
    <p class="soft" id="wo-file-name"></p>
    <div id="wo-result" role="status"></div>
  </div>`;
}

/** What was uploaded goes with the business that it was uploaded for. */
export function renderScanResult(): void {
  // Rendering again for the same business leaves the card and the file's name standing. The
  // comparison has to come before uploader is overwritten, or a switch would go unnoticed.
  if (uploader !== businessOnShow()) clearResult();
  uploader = businessOnShow();
}

/**
 * Forgets the order and empties both places together, on a switch of business or when the order on
 * show reports itself used.
 */
function clearResult(): void {
  _woDetected = null;
  paint('wo-file-name', nothing);
  paint('wo-result', nothing);
}

async function woFileSelected(event: Event): Promise<void> {
  const input = event.target as HTMLInputElement;
  // Taken out before the input is emptied, because that empties its list of files too. Without a
  // chosen file nothing happens, and an earlier result stays.
  const file = input.files?.[0];
  // The same file can be picked again.
  input.value = '';
  if (file) await scanWorkOrder(file);
}

async function scanWorkOrder(file: File): Promise<void> {
  // Noted before the first await, since another business may come on show while the AI is reading.
  const business = businessOnShow();
  paint('wo-file-name', html`${isPdf(file) ? ICO.doc : ICO.image} ${file.name}`);
  paint('wo-result', waiting('Reading work order…'));
  // A failure in any step of read becomes a notice here, so what follows has just two cases: an
  // order, or something to paint in its place.
  const outcome = await read(file).catch(
    (failure: unknown) =>
      html`<p class="notice red">Scan failed: ${messageOf(failure, 'Unknown error')}</p>`,
  );
  // An answer that arrives under another business is dropped whole: it is neither painted nor kept
  // as a lead.
  if (businessOnShow() !== business) return;
  if ('prefill' in outcome) {
    _woDetected = outcome;
    paint('wo-file-name', nothing);
    paint('wo-result', resultCard(outcome));
    keepLead(outcome);
  } else {
    // The notice takes the place of an earlier card, so the order of that card is forgotten with
    // it.
    _woDetected = null;
    paint('wo-result', outcome);
  }
}

/** The order, or what to say in its place. */
async function read(file: File): Promise<ShownOrder | TemplateResult> {
  // The steps run from the inside out: the file is opened, turned into a block for the AI, then
  // read. Whatever one of them throws reaches the catch in scanWorkOrder.
  const reading = await readWorkOrder(await scanBlock(await openFile(file)));
  if ('capped' in reading) return html`<p class="notice">${reading.capped}</p>`;
  const { answer } = reading;
  if (answer.not_job) {
    return html`<p class="notice">
      That doesn't look like a work order or quote request. Try a clearer scan.
    </p>`;
  }
  // The function in used refers to this very object and looks at _woDetected only when called. If
  // order A was scanned and then order B, A's used() finds B there and leaves B's card alone.
  const order: ShownOrder = {
    prefill: _woPrefillFromAI(answer, '', ''),
    isQuote: Boolean(answer.is_quote),
    // By then another one may stand there.
    used: () => _woDetected === order && clearResult(),
  };
  return order;
}

function resultCard(order: ShownOrder): TemplateResult {
  const { prefill, isQuote } = order;
  return html`<article class="card edge ${isQuote ? 'green' : 'orange'} inbox-order">
    <button type="button" class="cover card-title" @click=${() => openWoView(order)}>
      ${orderKind(isQuote)}
    </button>
    ${orderFacts(prefill)}
    ${prefill.notes ? html`<p class="soft as-typed">${prefill.notes}</p>` : nothing}
    <footer>
      <button
        type="button"
        class="btn small quiet"
        aria-label="Report this AI-generated text"
        @click=${() => reportAiContent('work-order-scan')}
      >
        ⚑ Report AI content
      </button>
      <span class="soft">Tap to view &amp; create →</span>
    </footer>
  </article>`;
}

/** The Inbox's history shows what was read lately. */
function keepLead({ prefill, isQuote }: ShownOrder): void {
  const { from, address, jobType } = prefill;
  put('ibJobs', {
    id: freshId('ib_'),
    type: isQuote ? 'quote-request' : 'work-order',
    from,
    address,
    jobType,
    at: new Date().toISOString(),
  });
  // With 21 leads the slice holds one and that one is removed; with 20 or fewer it is empty and
  // remove isn't called. The order that inboxLeads() gives decides which ones go.
  const old = inboxLeads().slice(MOST_LEADS);
  if (old.length) remove('ibJobs', ...old.map(({ id }) => id));
}
