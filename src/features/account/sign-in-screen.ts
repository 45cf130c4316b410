import { openCrewScanner } from '#crew-phone/join-crew';
import { coachHide } from '#features/coach/coach-marks';
import { loadDemoMode } from '#features/demo/demo-mode';
import { LAST_EMAIL_KEY } from '#data/session';
import { readText, writeText } from '#data/storage';
import { IS_WEB_APP } from '#platform/browser-adapter';
import { closeDialogs } from '#ui/dialogs';
import { LEAF } from '#ui/icons';
import { legalLink } from '#ui/legal-link';
import { control, element, html, paint, type TemplateResult } from '#ui/paint';
import { suppressNavigation } from '#ui/screens';
import { authForgotPassword, authLogin, authSignup } from './sign-in';
import { pressLogo, releaseLogo } from './try-demo';

/** The door of every device that holds no session and is no crew phone. */

const NO_ROOM =
  'This device can’t keep you logged in — its storage may be full. Free up some space first.';

type AuthMode = 'login' | 'signup' | 'forgot';

/** What the screen shows beside the typed fields. */
const shown = {
  _authMode: 'login' as AuthMode,
  /** What the main button says while a request is under way. */
  busy: '',
  message: '',
  good: false,
  demoOffered: false,
};

export function signInScreens(): TemplateResult {
  return html`<div id="auth-screen" hidden></div>`;
}

export function showLogin(): void {
  // Whoever signs in next must not answer what the person before them was asked.
  closeDialogs();
  coachHide();
  paintSignIn();
  authToggleMode('login');
  element('auth-screen').hidden = false;
  suppressNavigation(true);
  const email = control('auth-email');
  const last = readText(LAST_EMAIL_KEY);
  // Without room the device loses each login with the next start: whatever it's told to write tells.
  writeText(LAST_EMAIL_KEY, last ?? '', () => showAuthMessage(NO_ROOM));
  if (!last || email.value) return;
  email.value = last;
  setTimeout(() => {
    // Somebody may be typing another address by now: the rest of it would land in the password.
    if (!element('auth-screen').contains(document.activeElement)) control('auth-pass').focus();
  }, 150);
}

export function hideLogin(): void {
  element('auth-screen').hidden = true;
  suppressNavigation(false);
  document.querySelector<HTMLFormElement>('#auth-screen form')?.reset();
}

/** Without a mode: from log-in to sign-up, and from anywhere else back to log-in. */
export function authToggleMode(mode?: AuthMode): void {
  shown._authMode = mode ?? (shown._authMode === 'login' ? 'signup' : 'login');
  if (shown._authMode !== 'signup') control('auth-consent-cb').checked = false;
  showAuthMessage('');
}

/** The line over the fields: a refusal, or a confirmation when `good`. */
export function showAuthMessage(message: string, good = false): void {
  Object.assign(shown, { message, good });
  paintSignIn();
}

/** Locks the main button while a request is under way; '' frees it. */
export function showAuthBusy(text: string): void {
  shown.busy = text;
  paintSignIn();
}

export function isAuthBusy(): boolean {
  return shown.busy !== '';
}

/** Shows or hides the Try Demo section. */
export function offerDemo(on: boolean): void {
  shown.demoOffered = on;
  paintSignIn();
}

interface ModeTexts {
  button: string;
  act: () => void;
  toggle: string;
  toggleTo?: AuthMode;
}

function modeTexts(mode: AuthMode): ModeTexts {
  switch (mode) {
    case 'login':
      return { button: 'Log In', act: authLogin, toggle: "Don't have an account? Sign up" };
    case 'signup':
      return { button: 'Sign Up', act: authSignup, toggle: 'Already have an account? Log in' };
    case 'forgot':
      return {
        button: 'Send Reset Email',
        act: authForgotPassword,
        toggle: 'Back to login',
        toggleTo: 'login',
      };
  }
}

function paintSignIn(): void {
  paint(
    'auth-screen',
    html`<div class="auth-page">
      <header>
        <div
          id="auth-logo"
          @pointerdown=${pressLogo}
          @pointerup=${releaseLogo}
          @pointerleave=${releaseLogo}
          @pointercancel=${releaseLogo}
          @touchmove=${releaseLogo}
        >
          ${LEAF}
        </div>
        <h1>Kestravon</h1>
        <p>Business management for tradies</p>
      </header>
      ${form()} ${crewEntry()}
      <section id="demo-try-section" ?hidden=${!shown.demoOffered}>
        <p>Want to explore first?</p>
        <button type="button" class="btn" @click=${loadDemoMode}>Try Demo</button>
      </section>
      <footer>Kestravon v1.0 — Built for Australian tradies</footer>
    </div>`,
  );
}

function form(): TemplateResult {
  const { button, act } = modeTexts(shown._authMode);
  return html`<form class="auth-card" @submit=${(event: Event) => event.preventDefault()}>
    <p
      id="auth-err"
      role="alert"
      class="notice ${shown.good ? 'green' : 'red'}"
      ?hidden=${!shown.message}
    >
      ${shown.message}
    </p>
    <label class="field">
      <span class="label">Email</span>
      <input
        id="auth-email"
        type="email"
        name="email"
        autocomplete="username"
        placeholder="you@example.com"
      />
    </label>
    ${passwordFields()}
    <button
      id="auth-btn"
      type="button"
      class="btn gold wide ${shown.busy ? 'busy' : ''}"
      @click=${act}
    >
      ${shown.busy || button}
    </button>
    ${otherModes()}
  </form>`;
}

function passwordFields(): TemplateResult {
  const mode = shown._authMode;
  const onEnter = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && mode === 'login') void authLogin();
  };
  return html`<label class="field" ?hidden=${mode === 'forgot'}>
      <span class="label">Password</span>
      <input
        id="auth-pass"
        type="password"
        name="password"
        autocomplete="current-password"
        placeholder="Password"
        @keydown=${onEnter}
      />
    </label>
    <label class="field" id="auth-pass2-row" ?hidden=${mode !== 'signup'}>
      <span class="label">Confirm Password</span>
      <input
        id="auth-pass2"
        type="password"
        autocomplete="new-password"
        placeholder="Confirm password"
      />
    </label>
    <label class="tick" id="auth-consent-row" ?hidden=${mode !== 'signup'}>
      <input id="auth-consent-cb" type="checkbox" />
      <span>
        I agree to the ${legalLink('terms', 'Terms of Service')} and
        ${legalLink('privacy', 'Privacy Policy')}
      </span>
    </label>`;
}

function otherModes(): TemplateResult {
  const { toggle, toggleTo } = modeTexts(shown._authMode);
  return html`<button
      id="auth-toggle"
      type="button"
      class="link"
      @click=${() => authToggleMode(toggleTo)}
    >
      ${toggle}
    </button>
    <button
      id="auth-forgot-link"
      type="button"
      class="link"
      ?hidden=${shown._authMode === 'forgot'}
      @click=${() => authToggleMode('forgot')}
    >
      Forgot your password?
    </button>`;
}

/** Joining a crew is for phones only. */
function crewEntry(): TemplateResult {
  return html`<section class="auth-crew" ?hidden=${IS_WEB_APP}>
    <p>or</p>
    <button id="auth-join-crew" type="button" class="btn wide" @click=${openCrewScanner}>
      Joining a crew? Scan your boss's code
    </button>
  </section>`;
}
