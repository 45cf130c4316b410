import { notBuilt } from '#core/not-built';
import { SB_SESSION } from '#data/session';
import { authLogout } from '#features/account/log-out';
import { html, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { openScreen } from '#ui/screens';
import { readStartAtLogin, startAtLoginBlock } from './start-at-login';

export function settingsScreens(): TemplateResult {
  return screen({
    id: 'm-settings',
    title: 'Settings',
    body: html`
      <div class="field">
        <span class="label">Signed in as</span>
        <span id="set-who"></span>
      </div>
      ${startAtLoginBlock()}
      <button type="button" class="btn danger" @click=${() => authLogout()}>Log Out</button>
    `,
  });
}

export function openSettings(): void {
  paint('set-who', SB_SESSION?.user?.email ?? '');
  openScreen('m-settings');
  void readStartAtLogin();
}

export function openSetSection(id: string): void {
  notBuilt('openSetSection');
  void id;
}

export function settingsScreenAllowed(id: string): boolean {
  notBuilt('settingsScreenAllowed');
  void id;
  return true;
}
