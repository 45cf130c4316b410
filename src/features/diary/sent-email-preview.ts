/** One e-mail that the app sent, as its recipient got it. */
import { fmtMoment } from '#core/days';
import { guarded } from '#core/guard';
import { docGstTotal, docSubtotal, docTotal } from '#core/money';
import type { Doc } from '#core/types';
import { find } from '#data/records';
import { emailBody } from '#features/documents/doc-email';
import { detailRow } from '#ui/details';
import { toast } from '#ui/message-bar';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { openScreen } from '#ui/screens';

/**
 * Shown when the log has no text and none can be rebuilt either.
 */
const NOT_KEPT =
  '(The text of this email was not kept. Messages sent from this version onward are stored in full.)';

/**
 * The body starts empty: openEmailPreview paints the title and the text into these two ids, so
 * they must stay the same in both functions.
 */
export function emailPreviewScreen(): TemplateResult {
  return screen({
    id: 'm-emailview',
    title: 'Email',
    titleId: 'emailview-title',
    body: html`<div id="emailview-body"></div>`,
  });
}

export function openEmailPreview(sentId: string): void {
  const email = find('sentLog', sentId);
  // The entry may have gone since the list was drawn; then a message is shown and no screen opens.
  if (!email) {
    toast('That email is no longer in the sent log');
    return;
  }
  const { docId, docNumber, to, subject, at, status, body } = email;
  const doc = find('docs', docId);
  // The stored text wins. Only without it is one rebuilt from the document as it is now, and the
  // screen then says so.
  const rebuilt = body ? '' : rebuiltText(doc);
  paint('emailview-title', docNumber || 'Email');
  paint(
    'emailview-body',
    html`<dl class="details">
        ${detailRow('To', to)} ${detailRow('Subject', subject || '(none)')}
        ${detailRow('Sent', fmtMoment(at))}
      </dl>
      ${status === 'failed' ? html`<p class="notice red"><b>Send failed</b></p>` : nothing}
      ${status === 'unsure' ? html`<p class="notice orange">Nobody knows whether it arrived</p>` : nothing}
      ${
        rebuilt
          ? html`<p class="soft">
              Rebuilt from the current ${doc?.type === 'invoice' ? 'invoice' : 'quote'} — if it
              changed after sending, the wording may differ.
            </p>`
          : nothing
      }
      <p class="as-typed email-text">${body || rebuilt || NOT_KEPT}</p>`,
  );
  // Opened after painting, so the e-mail shown before doesn't appear first.
  openScreen('m-emailview');
}

/** Writing a quote's e-mail gives it an approval link when it has none: reading must not do that. */
export function rebuiltText(doc: Doc | undefined): string {
  // Invoices need no approval link, so they pass without a token. A missing document or a quote
  // without a token gives '', and the preview falls back on its notice.
  if (!doc || (doc.type !== 'invoice' && !doc.approvalToken)) return '';
  const write = () => emailBody(doc, docSubtotal(doc), docGstTotal(doc), docTotal(doc));
  // When guarded returns no text, the caller still gets a string.
  return guarded('text of a sent e-mail', write) ?? '';
}
