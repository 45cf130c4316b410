/** Writes to a client: on a screen of its own, tied to a job or a document, or from the Inbox. */
import { BIZ } from '#data/business';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { isSupervisorDevice } from '#data/session';
import { control, focusField, html, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { businessOnShow } from './business-on-show';
import {
  fillMessage,
  type MessageForm,
  messageFields,
  sendButton,
  sendMessage,
} from './message-form';

const SCREEN = 'm-compose';

const NEW_EMAIL: MessageForm = {
  id: 'cmp',
  subjectHint: 'Optional',
  bodyHint: 'Start typing…',
  button: 'Send Email',
  missingClient: () => 'Enter a valid email address',
  missingText: 'Write a message first',
};

const INBOX_CARD: MessageForm = {
  id: 'ib-cmp',
  subjectHint: 'Subject',
  bodyHint: 'Type your message…',
  button: 'Send',
  missingClient: (typed) =>
    typed && !typed.includes('@')
      ? 'Pick a client from the list, or type a full email address'
      : 'Enter a client or email address',
  missingText: 'Type your message first',
};

/** What the open message is about. Each opening has one of its own. */
let about: { jobId?: string | null; docId?: string | null } = {};
/** The business whose message stands on the Inbox's card. */
let writer = '';

export function composeScreen(): TemplateResult {
  return screen({
    id: SCREEN,
    title: 'New Email',
    body: html`
      <p class="notice gold" id="cmp-about"></p>
      ${messageFields(NEW_EMAIL)}
      <p class="soft" id="cmp-replies"></p>
    `,
    footer: sendButton(NEW_EMAIL, sendCompose),
  });
}

export function openCompose(
  to: string,
  subject: string,
  jobId?: string | null,
  docId?: string | null,
): void {
  about = { jobId, docId };
  fillMessage(NEW_EMAIL, to, subject);
  const line = aboutLine();
  paint('cmp-about', line);
  control('cmp-about').hidden = !line;
  paint(
    'cmp-replies',
    `Your logo and business details are added automatically. ${repliesLine('to your own email address')}`,
  );
  openScreen(SCREEN);
  if (!to) focusField('cmp-to');
}

/** Of a business with an address customers answer to that one, whoever of the team has written. */
function repliesLine(toWriter: string): string {
  return isSupervisorDevice() && BIZ.email
    ? 'Replies go to the business.'
    : `Replies come back ${toWriter}.`;
}

function aboutLine(): string {
  const job = find('jobs', about.jobId);
  if (job) {
    return `Attached to the ${customerOf(job) || 'job'} job — this email will show in its diary.`;
  }
  const doc = find('docs', about.docId);
  if (!doc) return '';
  return `Attached to ${doc.number || 'the document'} — this email will show in its diary.`;
}

async function sendCompose(): Promise<void> {
  const sent = about;
  // Another message may have been begun on the screen meanwhile.
  if ((await sendMessage(NEW_EMAIL, sent)) && about === sent) closeScreen(SCREEN);
}

/** The Inbox's card that writes to a client. */
export function composeCard(): TemplateResult {
  return html`<div class="panel">
    <h2>Email a client</h2>
    ${messageFields(INBOX_CARD)}
    <p class="soft" id="ib-cmp-replies"></p>
    ${sendButton(INBOX_CARD, sendInboxCompose)}
  </div>`;
}

/** What somebody has begun to write goes with their business. */
export function renderComposeCard(): void {
  if (writer !== businessOnShow()) fillMessage(INBOX_CARD);
  writer = businessOnShow();
  paint('ib-cmp-replies', `Sent from your business email with your logo. ${repliesLine('to you')}`);
}

async function sendInboxCompose(): Promise<void> {
  if (await sendMessage(INBOX_CARD)) fillMessage(INBOX_CARD);
}
