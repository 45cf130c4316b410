import { find } from '#data/records';
import { html, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { openScreen } from '#ui/screens';

export function sourceEmailScreen(): TemplateResult {
  return screen({
    id: 'm-sourceemail',
    title: 'Original Email',
    body: html`<p class="as-typed" id="source-email-body"></p>`,
  });
}

/** Shows the e-mail that a job or a document was made from. */
export function viewSourceEmail(recordId: string): void {
  const record = find('jobs', recordId) ?? find('docs', recordId);
  if (!record?.sourceEmail) return;
  paint('source-email-body', record.sourceEmail);
  openScreen('m-sourceemail');
}
