/** What every message to a client is written in: whom it's for, its subject and its text. */
import type { Customer } from '#core/types';
import { custsSorted } from '#features/customers/customer-book';
import { _customerByEmail } from '#features/customers/customer-matching';
import { isMailAddress } from '#services/mail';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control, element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { setupAutocomplete } from '#ui/type-ahead';
import { _cmpDeliver, type Message } from './message-delivery';
import { polishOnIdle, stopPolish } from './message-polish';

/**
 * The functions here share no object for the form, only ids built from `id`: with 'x' they look up
 * x-to, x-subject, x-body, x-client, x-polish and x-send. Two forms on the page at once therefore
 * need different ids.
 */
export interface MessageForm {
  /** What the ids of its parts begin with. */
  id: string;
  subjectHint: string;
  bodyHint: string;
  button: string;
  /** What is said when nobody is named that a mail can go to. */
  missingClient: (typed: string) => string;
  missingText: string;
}

const MOST_SUGGESTED = 6;
/**
 * The order matters twice: after a pick the first empty part in it gets the focus, and sendMessage
 * takes the texts apart by position.
 */
const PARTS = ['to', 'subject', 'body'] as const;

export function messageFields(form: MessageForm): TemplateResult {
  const { id, subjectHint, bodyHint } = form;
  return html`
    <div class="field">
      <label class="label" for="${id}-to">To</label>
      <input
        id="${id}-to"
        type="text"
        inputmode="email"
        autocapitalize="off"
        placeholder="Client name or email address"
        @focusin=${() => suggestClients(form)}
        @input=${() => showClient(form)}
      />
      <div class="acd" id="${id}-to-ac"></div>
      <span class="hint green" id="${id}-client"></span>
    </div>
    <label class="field">
      <span class="label">Subject</span>
      <input id="${id}-subject" autocomplete="off" placeholder=${subjectHint} />
    </label>
    <div class="field">
      <label class="label" for="${id}-body">Message</label>
      <textarea
        id="${id}-body"
        placeholder=${bodyHint}
        @input=${() => polishOnIdle(`${id}-body`, `${id}-polish`)}
      ></textarea>
      <span class="hint polish" id="${id}-polish" role="status"></span>
    </div>
  `;
}

export function sendButton({ id, button }: MessageForm, send: () => void): TemplateResult {
  return html`<button type="button" class="btn gold" id="${id}-send" @click=${send}>
    ${button}
  </button>`;
}

/**
 * Needs the fields and the send button on the page already, since it looks them all up by id. The
 * body always starts empty.
 */
export function fillMessage(form: MessageForm, to = '', subject = ''): void {
  const texts = { to, subject, body: '' };
  for (const part of PARTS) control(`${form.id}-${part}`).value = texts[part];
  stopPolish();
  // The chip may still offer 'use my wording', which would put the previous message's text into
  // the emptied field.
  paint(`${form.id}-polish`, nothing);
  // Setting a value from code fires no input event, so the client's name has to be brought up to
  // date by hand.
  showClient(form);
  showSending(form, false);
}

function suggestClients(form: MessageForm): void {
  const { id } = form;
  setupAutocomplete<Customer>(`${id}-to`, `${id}-to-ac`, {
    find: clientsLike,
    label: ({ email = '' }) => email,
    row: ({ name, email }) =>
      html`<span><b>${name}</b><br /><span class="soft">${email}</span></span>`,
    onPick: () => {
      showClient(form);
      // With a subject filled in beforehand the focus goes straight to the body; when nothing is
      // empty it stays where it is.
      const next = PARTS.find((part) => !control(`${id}-${part}`).value);
      if (next) control(`${id}-${next}`).focus();
    },
  });
}

/** The clients with an address whose name or address holds what is typed. */
function clientsLike(typed: string): Customer[] {
  if (!typed || _customerByEmail(typed)) return [];
  const isLike = ({ name = '', email = '' }: Customer) =>
    isMailAddress(email) && `${name}\n${email}`.toLowerCase().includes(typed);
  return custsSorted().filter(isLike).slice(0, MOST_SUGGESTED);
}

/** An address alone doesn't say whose it is. */
function showClient({ id }: MessageForm): void {
  const client = _customerByEmail(control(`${id}-to`).value);
  paint(`${id}-client`, client ? `✓ ${client.name || client.email}` : nothing);
}

function showSending({ id, button }: MessageForm, isSending: boolean): void {
  element(`${id}-send`).classList.toggle('busy', isSending);
  paint(`${id}-send`, isSending ? 'Sending…' : button);
}

/** True when it has gone out and nobody has written anything else there meanwhile. */
export async function sendMessage(
  form: MessageForm,
  about: Pick<Message, 'jobId' | 'docId'> = {},
): Promise<boolean> {
  // Kept untrimmed, to be compared with the fields once the mail is out; what is delivered is
  // trimmed.
  const typed = textsOf(form);
  const [to, subject, body] = typed.map((text) => text.trim()) as [string, string, string];
  if (!isMailAddress(to)) return refuse(form, 'to', form.missingClient(to));
  if (!body) return refuse(form, 'body', form.missingText);
  // A rewrite that arrived during delivery would change the body under the person, and the
  // comparison at the end would take it for new typing. A refused message returns before this, so
  // its tidying goes on.
  stopPolish();
  showSending(form, true);
  const isSent = await _cmpDeliver({ to, subject, body, ...about });
  showSending(form, false);
  // False doesn't always mean unsent: a word added to the body while it was going out gives false
  // as well, so that a caller can leave the new text alone.
  return isSent && textsOf(form).every((text, place) => text === typed[place]);
}

function textsOf({ id }: MessageForm): string[] {
  return PARTS.map((part) => control(`${id}-${part}`).value);
}

/**
 * The literal type `false` lets sendMessage refuse and return in one statement.
 */
function refuse({ id }: MessageForm, part: string, message: string): false {
  toast(message);
  flashField(`${id}-${part}`);
  return false;
}
