/** The Account section of the settings: the login, and what protects the business's data. */
import { deletionBlock } from '#features/account/account-deletion';
import { loginForms, showAccountForm } from '#features/account/login-forms';
import { backupArea, renderBackup } from '#features/backup/backup-area';
import { reportAiContent } from '#services/ai';
import { html, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';

/**
 * Builds the markup; fillAccount then brings the login form and the backup area up to date. The id
 * of the screen is also what the login forms are told apart by, so it has to be the same in all
 * three places.
 */
export function accountSection(): TemplateResult {
  return screen({
    id: 'm-set-account',
    title: 'Account',
    body: html`<div class="account-actions">
        ${loginForms('m-set-account')}
        <button type="button" class="btn" @click=${() => reportAiContent('settings')}>
          Report a problem with AI content
        </button>
        ${deletionBlock()}
      </div>
      ${backupArea()}`,
  });
}

/**
 * Looks for the forms under the id given above.
 */
export function fillAccount(): void {
  showAccountForm('m-set-account');
  renderBackup();
}
