/** What is new on a crew phone: the notices of its work, and the unread messages. */
import { readText, writeText } from '#data/storage';
import {
  _empSave,
  EMP_K,
  empMsgs,
  empNotifs,
  phoneId,
  type PhoneMessage,
  type PhoneNotice,
} from './phone-store';

const MOST_ROWS = 50;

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
export function empNotifUnread(): number {
  return empNotifs().filter(({ read }) => !read).length + Number(empUnread() > 0);
}

export function _empLastInbound(): string {
  return empMsgs().findLast(({ mine }) => !mine)?.text ?? '';
}
