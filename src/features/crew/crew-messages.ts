/** What the business and a crew member write to each other. */
import { guarded } from '#core/guard';
import type { CrewMember, CrewMessage } from '#core/types';
import { change } from '#data/records';
import { coachTeamMessages } from '#features/coach/coach-triggers';
import { control, element, html, paint, repeat, type TemplateResult } from '#ui/paint';
import { emptyState, screen } from '#ui/parts';
import { openScreen } from '#ui/screens';
import { _crewHhmm, crewById, crewLabel, currentSlot } from './crew-roster';
import { crewSay, inOrder } from './crew-thread';

/** The member whose thread is open. */
let _crewMsgId = '';
/** The newest message that it has shown since it was opened. */
let newest: string | undefined;

/** What nobody has opened yet: marked on each message, since two devices would count one up twice. */
export function unreadFrom({ msgs = [] }: CrewMember): number {
  return msgs.filter(({ unread }) => unread).length;
}

export function messageButton(member: CrewMember): TemplateResult {
  const unread = unreadFrom(member);
  return html`<button
    type="button"
    class="btn small ${unread ? 'gold' : ''}"
    aria-label="Message ${crewLabel(member.id)}"
    @click=${() => openCrewMsg(member.id)}
  >
    Message${unread ? ` (${unread})` : ''}
  </button>`;
}

export function crewMessageScreen(): TemplateResult {
  const onSubmit = (event: Event) => {
    event.preventDefault();
    crewSendMsg();
  };
  return screen({
    id: 'm-crewmsg',
    title: '',
    titleId: 'crew-msg-title',
    body: html`<div class="bubbles" id="crew-msgs"></div>`,
    footer: html`<form class="bubble-form" @submit=${onSubmit}>
      <input id="crewmsg-in" aria-label="Message" autocomplete="off" placeholder="Message them" />
      <button type="submit" class="btn gold">Send</button>
    </form>`,
  });
}

export function openCrewMsg(id: string): void {
  if (!crewById(id)) return;
  if (id !== _crewMsgId) control('crewmsg-in').value = '';
  _crewMsgId = id;
  newest = undefined;
  openScreen('m-crewmsg');
  renderCrewMsg();
  guarded('hint of the messages', coachTeamMessages);
}

/** Paints the open thread. What is on show has been read. */
export function renderCrewMsg(): void {
  _crewMsgId = currentSlot(_crewMsgId);
  const member = crewById(_crewMsgId);
  const messages = inOrder(member?.msgs);
  paint('crew-msg-title', crewLabel(_crewMsgId));
  paint(
    'crew-msgs',
    messages.length
      ? html`${repeat(messages, ({ id }) => id, bubble)}`
      : emptyState('sms', 'No messages yet.', 'Anything you send lands on their phone.'),
  );
  const last = messages.at(-1)?.id;
  if (last !== newest) {
    // Whoever reads further up stays there while nothing new comes.
    const body = element('crew-msgs').parentElement!;
    body.scrollTop = body.scrollHeight;
    newest = last;
  }
  if (member && unreadFrom(member)) keepThread(member.msgs ?? []);
}

function bubble({ text, mine, at }: CrewMessage): TemplateResult {
  return html`<div class="bubble ${mine ? 'mine' : ''}">
    <p class="as-typed">${text}</p>
    <time>${_crewHhmm(at)}</time>
  </div>`;
}

function keepThread(messages: readonly CrewMessage[]): void {
  const msgs = messages.map((message) =>
    message.unread ? { ...message, unread: false } : message,
  );
  change('crew', _crewMsgId, { msgs });
}

function crewSendMsg(): void {
  const member = crewById(_crewMsgId);
  const text = control('crewmsg-in').value.trim();
  if (!member || !text) return;
  control('crewmsg-in').value = '';
  crewSay(member, text);
}
