/** The member's one thread: with the owner. */
import { _timeOfDay } from '#features/timer/timer-texts';
import { control, element, html, repeat, type TemplateResult } from '#ui/paint';
import { emptyState } from '#ui/parts';
import { empMarkRead } from './phone-news';
import { empPush, toastSent } from './phone-outbox';
import { head } from './phone-schedule';
import { _empSave, EMP_K, empMe, empMsgs, phoneId, type PhoneMessage } from './phone-store';

/** How many messages were on show: the page moves to its end when another comes, and only then. */
let shown = 0;

export function empRenderMsgs(): TemplateResult {
  // As they came: by the clock of the boss's device an answer could stand above what it answers.
  const messages = empMsgs();
  if (messages.length !== shown) requestAnimationFrame(showLatest);
  shown = messages.length;
  const send = (event: Event) => {
    event.preventDefault();
    empSendMsg();
  };
  return html`${head('Messages', empMe().boss || 'Your boss')}
    ${
      messages.length
        ? html`<div class="bubbles">${repeat(messages, ({ id }) => id, bubble)}</div>`
        : emptyState(
            'sms',
            'No messages yet.',
            'Anything you send here goes straight to your boss.',
          )
    }
    <form class="bubble-form emp-write" @submit=${send}>
      <input id="emp-msg" aria-label="Message" autocomplete="off" placeholder="Message your boss" />
      <button type="submit" class="btn gold">Send</button>
    </form>`;
}

/** Messages open at their end. The member may have gone to another tab before the page is drawn. */
export function showLatest(): void {
  if (!element('e-msgs').classList.contains('active')) return;
  window.scrollTo(0, document.documentElement.scrollHeight);
}

function bubble({ text, mine, at }: PhoneMessage): TemplateResult {
  return html`<div class="bubble ${mine ? 'mine' : ''}">
    <p class="as-typed">${text}</p>
    <time>${at ? _timeOfDay(new Date(at).toISOString()) : ''}</time>
  </div>`;
}

function empSendMsg(): void {
  const text = control('emp-msg').value.trim();
  if (!text) return;
  const message = { id: phoneId('m'), text, at: Date.now() };
  _empSave(EMP_K.msgs, [...empMsgs(), { ...message, mine: true }]);
  control('emp-msg').value = '';
  void empPush('message.sent', message, message.id);
  toastSent();
  empMarkRead();
}
