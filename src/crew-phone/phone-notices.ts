/** What is new on a crew phone: the rows behind the bell, and the unread messages. */
import { guarded } from '#core/guard';
import { readText, writeText } from '#data/storage';
import { showBellCount } from '#features/notices/bell';
import { ICO } from '#ui/icons';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { emptyState, screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { empOpenJob } from './phone-job';
import { empShow } from './phone-shell';
import {
  _empSave,
  EMP_K,
  empJobById,
  empMe,
  empMsgs,
  empNotifs,
  phoneId,
  type PhoneMessage,
  type PhoneNotice,
} from './phone-store';

const MOST_ROWS = 50;
const TEXT_LENGTH = 70;
const HUES = { new: 'gold', change: 'blue', removed: 'red', refused: 'red' } as const;

export function _empNotifAdd(
  kind: PhoneNotice['kind'],
  text: string,
  sub: string,
  jobId = '',
): void {
  const row = { id: phoneId('n'), kind, text, sub, jobId, at: Date.now(), read: false };
  _empSave(EMP_K.notifs, [...empNotifs(), row].slice(-MOST_ROWS));
}

/** What will never arrive must not vanish without a word. */
export function noteRefused(what: string): void {
  _empNotifAdd('refused', 'Couldn’t be sent', `${what} didn’t get through. Tell your boss.`);
}

/** Decided when the message came: the owner's clock and this phone's may differ. */
function isUnread({ mine, unread, at }: PhoneMessage): boolean {
  return !mine && (unread ?? at > Number(readText(EMP_K.read)));
}

export function empUnread(): number {
  return empMsgs().filter(isUnread).length;
}

export function empMarkRead(): void {
  const messages = empMsgs();
  if (messages.some(isUnread)) {
    _empSave(
      EMP_K.msgs,
      messages.map((message) => (message.mine ? message : { ...message, unread: false })),
    );
  }
  writeText(EMP_K.read, String(Date.now()));
}

/** Messages count as one: they are one row of the list. */
function empNotifUnread(): number {
  return empNotifs().filter(({ read }) => !read).length + Number(empUnread() > 0);
}

export function _empLastInbound(): string {
  return empMsgs().findLast(({ mine }) => !mine)?.text ?? '';
}

export function empRenderBell(): void {
  showBellCount(empNotifUnread());
}

export function phoneNoticesScreen(): TemplateResult {
  return screen({
    id: 'm-empnotifs',
    title: 'Notifications',
    body: html`<div class="cards" id="emp-notifs"></div>`,
  });
}

export function openEmpNotifs(): void {
  const unread = empUnread();
  const rows = empNotifs().toReversed();
  paint(
    'emp-notifs',
    unread || rows.length
      ? html`${unread ? messageRow(unread) : nothing} ${rows.map(noticeRow)}`
      : emptyState(
          'bell',
          'Nothing new',
          'New jobs, schedule changes and messages from the boss land here.',
        ),
  );
  if (rows.some(({ read }) => !read)) {
    _empSave(
      EMP_K.notifs,
      empNotifs().map((row) => ({ ...row, read: true })),
    );
  }
  openScreen('m-empnotifs');
}

function messageRow(unread: number): TemplateResult {
  const text = _empLastInbound().slice(0, TEXT_LENGTH) || `${unread} new`;
  return card('gold', `Message from ${empMe().boss || 'the boss'}`, text, () => empShow('msgs'));
}

function noticeRow({ kind, text, sub, jobId }: PhoneNotice): TemplateResult {
  return card(HUES[kind] ?? 'blue', text, sub, () => {
    if (empJobById(jobId)) empOpenJob(jobId);
  });
}

function card(hue: string, title: string, line: string, open: () => void): TemplateResult {
  const follow = () => {
    closeScreen('m-empnotifs');
    guarded('crew notification', open);
  };
  return html`<button type="button" class="card edge ${hue}" @click=${follow}>
    <span class="card-title">${title}</span>
    <span class="card-line whole">${line}</span>
    <span class="card-side">${ICO.next}</span>
  </button>`;
}
