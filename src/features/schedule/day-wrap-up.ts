/** The day in four figures, opened from the evening's reminder. */
import { dollars } from '#core/money';
import { goQuotesAttention } from '#features/documents/doc-list';
import { ICO } from '#ui/icons';
import { html, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { attentionText, wrapupStats } from './day-figures';

export function wrapUpScreen(): TemplateResult {
  return screen({ id: 'm-wrapup', title: "Today's wrap-up", body: html`<div id="wrapup"></div>` });
}

export function openWrapup(): void {
  renderWrapup();
  openScreen('m-wrapup');
}

export function renderWrapup(): void {
  const { jobsDone, invoiced, km, quotesAttn } = wrapupStats();
  const day = new Intl.DateTimeFormat('en-AU', { weekday: 'long', day: 'numeric', month: 'long' });
  paint(
    'wrapup',
    html`<p class="soft">${day.format(new Date())}</p>
      <h2 class="wrapup-head">Here’s your day</h2>
      <div class="wrapup-figures">
        ${figure(String(jobsDone), `${jobsDone === 1 ? 'job' : 'jobs'} completed`)}
        ${figure(dollars(invoiced), 'invoiced today', 'money')}
        ${figure(`${km}km`, 'logged for your logbook')}
      </div>
      ${quotesAttn ? quotesCard(quotesAttn) : html`<p class="wrapup-clear">No quotes waiting — all clear ✓</p>`}`,
  );
}

function figure(amount: string, label: string, look = ''): TemplateResult {
  return html`<p class="wrapup-figure ${look}"><b>${amount}</b> <span>${label}</span></p>`;
}

function quotesCard(count: number): TemplateResult {
  return html`<button type="button" class="card edge orange wrapup-quotes" @click=${wrapupGoQuotes}>
    <span class="card-title">${attentionText(count)}</span>
    <span class="card-line">Sent, awaiting a response — tap to review</span>
    <span class="card-side">${ICO.next}</span>
  </button>`;
}

function wrapupGoQuotes(): void {
  closeScreen('m-wrapup');
  goQuotesAttention();
}
