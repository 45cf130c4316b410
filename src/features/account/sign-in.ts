/*
 * Logs people in, creates accounts and requests password resets from the fields of the sign-in
 * screen. Each exported function checks its fields first, then sends one request through ask,
 * which locks the main button and turns a thrown request into null. The result is read in a fixed
 * order: no reply, then a refusal, then success. A login or signup whose reply holds a session
 * ends in openFor, which stores that session before the app is shown.
 */
import { guarded } from '#core/guard';
import { SHORTEST_PASSWORD } from '#core/passwords';
import { storeSession } from '#data/backend-client';
import { LAST_EMAIL_KEY, SB_SESSION, type Session } from '#data/session';
import { writeText } from '#data/storage';
import { SETTINGS } from '#platform/build-settings';
import { toast } from '#ui/message-bar';
import { control } from '#ui/paint';
import { askAuthService, type AuthAnswer, refusal } from './auth-service';
import { showApp } from './session-opening';
import { authToggleMode, isAuthBusy, showAuthBusy, showAuthMessage } from './sign-in-screen';

const NO_ANSWER = 'Connection error. Try again.';

export async function authLogin(): Promise<void> {
  // Enter reaches this past the locked button.
  if (isAuthBusy()) return;
  const email = control('auth-email').value.trim();
  // Only the email is trimmed: spaces may be part of a password.
  const password = control('auth-pass').value;
  const fail = (message: string) => {
    showAuthMessage(message);
    toast(message);
  };
  if (!email || !password) {
    fail('Enter your email and password.');
    // Focus goes to the first empty field: with an email typed it can only be the password that is
    // missing.
    control(email ? 'auth-pass' : 'auth-email').focus();
    return;
  }
  const answer = await ask('Logging in...', 'token?grant_type=password', { email, password });
  if (!answer?.reply) fail(NO_ANSWER);
  else if (!answer.ok) {
    fail(refusal(answer, 'Login failed. Check your email and password.'));
    // The refused password is selected, so that typing replaces it.
    control('auth-pass').select();
  } else if (!holdsSession(answer.reply)) fail(NO_ANSWER);
  else await openFor(answer.reply, email);
}

export async function authSignup(): Promise<void> {
  const email = control('auth-email').value.trim();
  const password = control('auth-pass').value;
  const missing = whatSignupLacks(email, password);
  if (missing) {
    showAuthMessage(missing.message);
    control(missing.field).focus();
    return;
  }
  // The return address is itself a value inside a query, so its colon and slashes have to be
  // encoded.
  const confirmed = encodeURIComponent(`${SETTINGS.SITE_URL}/confirmed/`);
  const path = `signup?redirect_to=${confirmed}`;
  const answer = await ask('Creating account...', path, { email, password });
  if (!answer?.reply) showAuthMessage(NO_ANSWER);
  else if (!answer.ok) showAuthMessage(refusal(answer, 'Signup failed.'));
  else if (holdsSession(answer.reply)) await openFor(answer.reply, email);
  else {
    // An accepted signup without a session leaves the person logged out, so both outcomes below
    // continue on the login form.
    authToggleMode('login');
    if (isTaken(answer)) showAuthMessage('That email is already registered. Log in below.');
    else showAuthMessage('Account created! Check your email to confirm, then log in.', true);
  }
}

export async function authForgotPassword(): Promise<void> {
  const email = control('auth-email').value.trim();
  if (!email) {
    showAuthMessage('Enter your email address.');
    control('auth-email').focus();
    return;
  }
  const target = `${SETTINGS.SITE_URL}/reset/`;
  const path = `recover?redirect_to=${encodeURIComponent(target)}`;
  const answer = await ask('Sending...', path, { email, redirect_to: target });
  if (!answer?.reply) showAuthMessage(NO_ANSWER);
  else if (answer.ok) {
    showAuthMessage('Reset email sent! Check your inbox and open the link.', true);
  } else showAuthMessage('Could not send reset email. Check the address and try again.');
}

/** One request with the main button locked; null when no answer came. */
async function ask(busy: string, path: string, body: object): Promise<AuthAnswer | null> {
  showAuthMessage('');
  showAuthBusy(busy);
  try {
    return await askAuthService(path, body);
  } catch {
    return null;
  } finally {
    // This runs before the caller gets its answer, so the button is unlocked on success and
    // failure alike by the time a message is shown.
    showAuthBusy('');
  }
}

/**
 * Returns the first problem only, or null when the form is complete. The order matters: a short
 * password that also differs from its repeat is reported as a mismatch, not as too short.
 */
function whatSignupLacks(
  email: string,
  password: string,
): { message: string; field: string } | null {
  if (!email || !password) {
    return {
      message: 'Enter your email and password.',
      field: email ? 'auth-pass' : 'auth-email',
    };
  }
  if (password !== control('auth-pass2').value) {
    return { message: 'Passwords do not match.', field: 'auth-pass2' };
  }
  if (password.length < SHORTEST_PASSWORD) {
    return {
      message: `Password must be at least ${SHORTEST_PASSWORD} characters.`,
      field: 'auth-pass',
    };
  }
  if (!control('auth-consent-cb').checked) {
    return {
      message: 'Please accept the Terms of Service and Privacy Policy to continue.',
      field: 'auth-consent-cb',
    };
  }
  return null;
}

/**
 * Only the token is looked at. Its absence means no usable answer to a login, but is an expected
 * outcome of a signup.
 */
function holdsSession(reply: object): reply is Session {
  return 'access_token' in reply && typeof reply.access_token === 'string';
}

/**
 * The auth service answers alike for a new address and a registered one, so that nobody can ask it
 * who has an account; only a registered one comes with an empty list of identities.
 */
function isTaken({ reply }: AuthAnswer): boolean {
  const user = reply?.user as { identities?: unknown } | undefined;
  // The list may stand at the top of the reply or under its user. When neither has one the result
  // is false, and the signup is announced as a new account.
  const identities = reply?.identities ?? user?.identities;
  return Array.isArray(identities) && identities.length === 0;
}

async function openFor(session: Session, email: string): Promise<void> {
  storeSession(session);
  await showApp();
  // Somebody else's may still be needed, when their changes have kept the app shut.
  if (SB_SESSION) guarded('last e-mail', () => writeText(LAST_EMAIL_KEY, email));
}
