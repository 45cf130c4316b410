/** Six digits make a crew phone of a phone. There is no account behind it: the link is all it has. */
import { crewParseCode } from '#core/join-codes';
import { _digitsOnly } from '#core/text';
import { wait } from '#core/waits';
import { writesSettled } from '#data/storage';
import { railCall, warmRail } from '#features/rail/rail-call';
import { railAddConn } from '#features/rail/rail-connections';
import { railPull } from '#features/rail/rail-pull';
import { IS_WEB_APP } from '#platform/browser-adapter';
import { tell } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import {
  control,
  element,
  focusField,
  html,
  nothing,
  paint,
  type Paintable,
  type TemplateResult,
} from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { crewMarkEmployeeDevice } from './leave-crew';
import { empEnter } from './phone-shell';

/**
 * Shared by the warm-up in openCrewScanner and the call in crewJoin, so the function that is woken
 * is the one that the code goes to.
 */
const FUNCTION = 'confirm-connection';
/** The first may wake the rail, the second finds it awake. */
const CREW_JOIN_TRIES = 2;
/**
 * The pause before another try. It follows a call that threw, not an answer that refused the code.
 */
const RETRY_MS = 1200;
/** Somebody stands there and waits. */
const ANSWER_LIMIT_MS = 20_000;
const WHY_LENGTH = 120;

/** The code is as good as before. */
const BUSY = [
  'limiter_unavailable',
  'lookup_failed',
  'claim_failed',
  'reissue_failed',
  'bump_failed',
];
/**
 * Looked up only once judge has ruled out a busy server. A reason without an entry is shown as it
 * came, after "Couldn't join:".
 */
const VERDICTS: Readonly<Record<string, string>> = {
  rate_limited: 'Too many tries. Wait a few minutes and ask for a fresh code.',
  bad_code:
    "That code didn't work. Codes last 15 minutes and work once — ask your boss for a new one.",
  already_linked: "You're already on this crew.",
  replay: 'That code has already been used. Ask your boss for a new one.',
};

/**
 * What the rail answers when it takes the code. becomeCrewPhone reads it as partial, so a missing
 * employee or name becomes ''.
 */
interface NewLink {
  connection_id: string;
  your_token: string;
  employee_id: string;
  counterparty: { name?: string };
}

/**
 * True while a code is being tried. The sixth digit, the form's submit and the Join button all
 * lead to crewSubmitCode, and this drops the second of two that overlap.
 */
let _crewJoining = false;

export function joinCrewScreen(): TemplateResult {
  const onSubmit = (event: Event) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    void crewSubmitCode();
  };
  return screen({
    id: 'm-crewjoin',
    title: 'Joining a crew',
    zBase: 10_000,
    body: html`<p>
        Your boss has a six-digit code on his phone. Type it in here — that’s the whole thing.
      </p>
      <form @submit=${onSubmit}>
        <input
          id="crew-join-code"
          class="emp-code"
          aria-label="Six-digit code"
          inputmode="numeric"
          placeholder="------"
          autocomplete="one-time-code"
          autocorrect="off"
          autocapitalize="off"
          spellcheck="false"
          @input=${crewCodeInput}
        />
      </form>
      <div id="crew-join-message" role="status"></div>
      <button
        type="button"
        class="btn gold wide"
        id="crew-join-retry"
        hidden
        @click=${crewSubmitCode}
      >
        Join
      </button>`,
  });
}

export function openCrewScanner(): void {
  if (IS_WEB_APP) {
    toast(
      'Joining a crew needs the Kestravon app on your phone — get it from the App Store or Google Play and type the code there. [CREW-WEB]',
    );
    return;
  }
  // The screen may have been used before: the flag, the code, the message and the button all go
  // back to their start.
  _crewJoining = false;
  control('crew-join-code').value = '';
  say(nothing);
  offerRetry(false);
  // Called before anyone types, so the waking overlaps with the typing.
  warmRail(FUNCTION);
  openScreen('m-crewjoin');
  focusField('crew-join-code');
}

function say(message: Paintable): void {
  paint('crew-join-message', message);
}

function offerRetry(on: boolean): void {
  element('crew-join-retry').hidden = !on;
}

/** A code may be pasted out of a message: only its digits stay. */
function crewCodeInput(): void {
  const field = control('crew-join-code');
  // A pasted 'Code: 123 4567' becomes '123456': the seventh digit is cut off.
  const digits = _digitsOnly(field.value).slice(0, 6);
  if (field.value !== digits) field.value = digits;
  // The sixth digit sends the code, so the Join button can stay hidden until a try has to be
  // repeated.
  if (digits.length === 6) void crewSubmitCode();
}

async function crewSubmitCode(): Promise<void> {
  if (_crewJoining) return;
  // Read from the field and not passed in, so a tap on Join sends again whatever judge or
  // sayUnreachable left there.
  const code = crewParseCode(control('crew-join-code').value);
  if (!code) {
    say('That needs to be the six digits your boss read out.');
    return;
  }
  offerRetry(false);
  _crewJoining = true;
  try {
    await crewJoin(code);
  } finally {
    // Released on failure too, or no later code would get past the check at the top.
    _crewJoining = false;
    focusField('crew-join-code');
  }
}

/**
 * The loop has no end of its own: any answer returns, good or bad, and so does the last failure.
 * With two tries, a first throw waits 1200 ms and calls again; a second one shows the message and
 * the Join button.
 */
async function crewJoin(code: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    say(attempt === 1 ? 'Joining…' : 'Still trying…');
    try {
      const party = { id: `dev_${Math.random().toString(36).slice(2)}${Date.now().toString(36)}` };
      const { status, body } = await railCall<NewLink>(FUNCTION, { code, party }, ANSWER_LIMIT_MS);
      // Status 200 isn't enough: the body must say ok as well, otherwise its reason, or else its
      // error, goes to judge.
      if (status === 200 && body?.ok) becomeCrewPhone(body);
      else judge(status, body?.reason || body?.error || "that code didn't work");
      return;
    } catch (failure) {
      if (attempt === CREW_JOIN_TRIES) {
        sayUnreachable(failure as Error);
        return;
      }
      say('Still trying…');
      await wait(RETRY_MS);
    }
  }
}

/**
 * Decides whether the code survives. A 503 counts as busy whatever its reason, and keeps the code
 * in the field for another tap; any other refusal empties the field, and Join stays hidden because
 * a new code sends itself.
 */
function judge(status: number, reason: string): void {
  if (status === 503 || BUSY.includes(reason)) {
    say('The server was busy. Tap Join to try again — the same code still works.');
    offerRetry(true);
    return;
  }
  control('crew-join-code').value = '';
  say(VERDICTS[reason] ?? `Couldn't join: ${reason}`);
}

/**
 * The field isn't touched, so Join can send the same code. An error without a message shows its
 * name instead.
 */
function sayUnreachable({ message, name }: Error): void {
  say(
    html`<p>Couldn't reach the server.</p>
      <p><strong>Tap Join to try again</strong> — the same code still works for 15 minutes.</p>
      <p class="soft emp-why">${(message || name || '').slice(0, WHY_LENGTH)}</p>`,
  );
  offerRetry(true);
}

/**
 * The connection is stored before the phone is marked and the crew view entered, and before the
 * pull that is to fetch the owner's jobs over it.
 */
function becomeCrewPhone({
  connection_id,
  your_token,
  employee_id = '',
  counterparty,
}: Partial<NewLink>): void {
  railAddConn({
    connection_id,
    token: your_token,
    kind: 'employee',
    employeeId: employee_id,
    name: counterparty?.name ?? '',
    cursor: 0,
  });
  closeScreen('m-crewjoin');
  crewMarkEmployeeDevice(true);
  empEnter(true);
  // What the owner has sent already shouldn't wait for the next sweep.
  void railPull();
  // Not awaited, so the crew view opens without waiting for storage.
  void warnWhenFull();
}

async function warnWhenFull(): Promise<void> {
  // A falsy result means that the writes didn't all get through, the new link perhaps among them.
  if (await writesSettled()) return;
  await tell(
    'This phone has no room left.\n\nMake some before you close the app, or it forgets the crew and what you do today.',
  );
}
