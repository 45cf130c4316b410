/** Changing the address and the password that a person logs in with: on two screens. */
import { SHORTEST_PASSWORD } from '#core/passwords';
import { parseObject } from '#core/text';
import { sbFetch, sbHeaders } from '#data/backend-client';
import { SB_SESSION } from '#data/session';
import { SETTINGS } from '#platform/build-settings';
import { busyWhile } from '#ui/busy';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control, element, html, type Paintable, type TemplateResult } from '#ui/paint';
import type { ScreenId } from '#ui/screen-ids';
import { refusal } from './auth-service';

/**
 * These names tie a button to its form: accountForm writes one into data-form, and showAccountForm
 * compares against it. 'delete' also picks the danger style for the submit button.
 */
type AccountForm = 'email' | 'password' | 'delete';

/** The two buttons with their forms. The ids of the fields begin with the screen's. */
export function loginForms(screen: ScreenId): TemplateResult {
  return html`<div class="settings-buttons">
      <button type="button" class="btn" @click=${() => showAccountForm(screen, 'email')}>
        Change Email
      </button>
      <button type="button" class="btn" @click=${() => showAccountForm(screen, 'password')}>
        Change Password
      </button>
    </div>
    ${accountForm({
      screen,
      form: 'email',
      submit: submitChangeEmail,
      button: 'Update Email',
      fields: html`<label class="field">
        <span class="label">New Email Address</span>
        <input
          id="${screen}-email"
          type="email"
          autocomplete="email"
          placeholder="you@example.com"
        />
      </label>`,
    })}
    ${accountForm({
      screen,
      form: 'password',
      submit: submitChangePassword,
      button: 'Update Password',
      fields: html`<label class="field">
          <span class="label">New Password</span>
          <input
            id="${screen}-pass"
            type="password"
            autocomplete="new-password"
            placeholder="Min ${SHORTEST_PASSWORD} characters"
          />
        </label>
        <label class="field">
          <span class="label">Confirm Password</span>
          <input
            id="${screen}-pass2"
            type="password"
            autocomplete="new-password"
            placeholder="Confirm new password"
          />
        </label>`,
    })}`;
}

interface FormParts {
  screen: ScreenId;
  form: AccountForm;
  fields: Paintable;
  button: Paintable;
  /**
   * Gets just the screen, since the handlers find their fields by ids built from it. The form
   * counts as under way until this promise settles.
   */
  submit: (screen: ScreenId) => Promise<void>;
}

/** A form that opens in its place; one is under way at a time. */
export function accountForm({ screen, form, fields, button, submit }: FormParts): TemplateResult {
  const onSubmit = async (event: SubmitEvent) => {
    event.preventDefault();
    // Hides the outer `button`, which is the caption. The first .btn in the form has to be the
    // submit button, so `fields` mustn't contain one. It is looked up before any await because
    // currentTarget is cleared once the event has been dispatched.
    const button = (event.currentTarget as HTMLFormElement).querySelector('.btn')!;
    // The pressed button isn't disabled, so Enter can submit again; while it is marked busy, that
    // second submit is dropped.
    if (button.classList.contains('busy')) return;
    const release = holdButtons(screen, button);
    try {
      await busyWhile(button, () => submit(screen));
    } finally {
      release();
    }
  };
  // novalidate lets a malformed address through to the submit handler, where the browser would
  // otherwise stop it with its own message.
  return html`<form class="panel" hidden novalidate data-form=${form} @submit=${onSubmit}>
    ${fields}
    <div class="settings-buttons">
      <button class="btn ${form === 'delete' ? 'danger' : 'gold'}">${button}</button>
      <button type="button" class="btn quiet" @click=${() => showAccountForm(screen)}>
        Cancel
      </button>
    </div>
  </form>`;
}

/**
 * What is on its way can't be called back, so Cancel mustn't look as if it could. Nor may the answer
 * close another form that somebody has opened and begun to fill in by then.
 */
function holdButtons(screen: ScreenId, pressed: Element): () => void {
  // The forms of a screen must share one parent with the buttons that open them, or those would
  // stay usable during a request.
  const area = element(screen).querySelector('[data-form]')!.parentElement!;
  // Takes enabled buttons alone, so that the release can't enable one that was disabled for
  // another reason. With just the markup of loginForms there are six: two openers and two in each
  // form. Less the pressed one, five are held.
  const buttons = area.querySelectorAll<HTMLButtonElement>('button:enabled');
  const held = [...buttons].filter((button) => button !== pressed);
  for (const button of held) button.disabled = true;
  return () => {
    for (const button of held) button.disabled = false;
  };
}

/** Opens one of a screen's account forms and empties the others; without a form it closes them all. */
export function showAccountForm(screen: ScreenId, open?: AccountForm): void {
  for (const form of element(screen).querySelectorAll<HTMLFormElement>('[data-form]')) {
    form.reset();
    // Without `open` the comparison is with undefined, which no data-form value equals, so each
    // form is hidden.
    form.hidden = form.dataset.form !== open;
    // Comes after the unhiding, because a hidden field can't take the focus.
    if (!form.hidden) form.querySelector('input')?.focus();
  }
}

async function submitChangeEmail(screen: ScreenId): Promise<void> {
  const field = `${screen}-email`;
  const email = control(field).value.trim();
  if (!email) return missing(field, 'Enter a new email address');
  // On failure changeLogin has already told the person why; the form stays open with what was
  // typed, ready for another try.
  if (!(await changeLogin({ email }, 'Could not update email'))) return;
  showAccountForm(screen);
  toast(`Confirmation sent to ${email}. Check your inbox.`);
}

async function submitChangePassword(screen: ScreenId): Promise<void> {
  const field = `${screen}-pass`;
  // Not trimmed, unlike the address: spaces at either end are part of the password and count
  // towards its length.
  const password = control(field).value;
  if (!password) return missing(field, 'Enter a new password');
  if (password.length < SHORTEST_PASSWORD) {
    return missing(field, `Password must be at least ${SHORTEST_PASSWORD} characters`);
  }
  // Appending 2 to `${screen}-pass` gives the id of the confirmation field, so the flash lands
  // there and not on the first field.
  if (password !== control(`${field}2`).value)
    return missing(`${field}2`, 'Passwords do not match');
  if (!(await changeLogin({ password }, 'Could not update password'))) return;
  showAccountForm(screen);
  toast('Password updated ✓');
}

function missing(field: string, message: string): void {
  toast(message);
  flashField(field);
}

/**
 * Resolves to true when the service accepted the change. Each way to false shows its own message
 * first, so callers just stop.
 */
async function changeLogin(change: object, otherwise: string): Promise<boolean> {
  if (!SB_SESSION) {
    toast('Not logged in');
    return false;
  }
  try {
    const response = await sbFetch(`${SETTINGS.SB_URL}/auth/v1/user`, {
      method: 'PUT',
      headers: sbHeaders(),
      body: JSON.stringify(change),
    });
    // The body is read for refusals too, since refusal() takes its wording from the reply.
    const answer = { ok: response.ok, reply: parseObject(await response.text()) };
    // A reply that isn't an object, such as a web page sent with status 200, must not pass for
    // success. The throw lands in the catch below and is reported as a connection error.
    if (!answer.reply) throw new TypeError('Not the auth service’s answer');
    if (!answer.ok) toast(`Error: ${refusal(answer, otherwise)}`);
    return answer.ok;
  } catch {
    toast('Connection error. Try again.');
    return false;
  }
}
