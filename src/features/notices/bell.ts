/** The one list of what waits for somebody to act, with its number on the top bar's bell. */
import { guarded } from '#core/guard';
import { dotted, streetOf } from '#core/text';
import { customerOf } from '#data/names';
import { isEmployeeDevice } from '#data/roles';
import { empRenderBell, openEmpNotifs } from '#crew-phone/phone-notices';
import { openCrewMsg, unreadFrom } from '#features/crew/crew-messages';
import { crewList } from '#features/crew/crew-roster';
import { viewDoc } from '#features/documents/doc-viewer';
import { fwdOrders } from '#features/inbox/forwarded-orders';
import { showReceived } from '#features/inbox/inbox';
import { inboxLeads } from '#features/inbox/inbox-leads';
import { openInboxView } from '#features/inbox/work-order-view';
import { viewJob } from '#features/jobs/job-detail';
import { approvedNeedingSchedule, quotesToSend } from '#features/schedule/work-lists';
import { ICO } from '#ui/icons';
import { paintCards } from '#ui/long-list';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { emptyState, screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';

interface WaitingRow {
  id: string;
  title: string;
  line: string;
  hue: 'gold' | 'blue' | 'green';
  /** Leads to where it's dealt with. */
  open: () => void;
}

const MESSAGE_LENGTH = 70;

/** What waits, by group, in the order of the screen. Another feature's things join here. */
const GROUPS: readonly (() => WaitingRow[])[] = [
  forwardedOrders,
  scannedOrders,
  crewMessages,
  unsentQuotes,
  quotesToSchedule,
];

function waitingRows(): WaitingRow[] {
  return GROUPS.flatMap((rows) => rows());
}

function forwardedOrders(): WaitingRow[] {
  return fwdOrders().map(({ id, type, from, address }) => ({
    id,
    title: type === 'work-order' ? 'New work order' : 'New quote request',
    line: dotted(from || 'Unknown sender', streetOf(address)),
    hue: 'gold',
    open: () => {
      showReceived();
      openInboxView(id);
    },
  }));
}

function scannedOrders(): WaitingRow[] {
  return inboxLeads().map(({ id, type, from, address }) => ({
    id,
    title: type === 'work-order' ? 'Scanned work order' : 'Scanned quote request',
    line: dotted(from || 'Pasted email', streetOf(address)),
    hue: 'gold',
    open: showReceived,
  }));
}

function crewMessages(): WaitingRow[] {
  return crewList().flatMap((member) => {
    const unread = unreadFrom(member);
    if (!unread) return [];
    // Of two from the same moment the later one in the thread.
    const [latest] = (member.msgs ?? [])
      .filter(({ mine }) => !mine)
      .toReversed()
      .sort((one, other) => (other.at ?? 0) - (one.at ?? 0));
    return {
      id: `crew ${member.id}`,
      title: `Message from ${member.name || 'crew'}`,
      line: latest?.text?.slice(0, MESSAGE_LENGTH) || `${unread} new`,
      hue: 'gold',
      open: () => openCrewMsg(member.id),
    };
  });
}

function unsentQuotes(): WaitingRow[] {
  return quotesToSend().map((record) => {
    const { id } = record;
    if ('number' in record) {
      const line = dotted(record.number, customerOf(record) || 'client');
      return {
        id: `doc ${id}`,
        title: 'Quote to send',
        line,
        hue: 'blue',
        open: () => viewDoc(id),
      };
    }
    const line = dotted(customerOf(record) || 'Job', record.type);
    return { id: `job ${id}`, title: 'Quote needed', line, hue: 'blue', open: () => viewJob(id) };
  });
}

function quotesToSchedule(): WaitingRow[] {
  return approvedNeedingSchedule().map((quote) => ({
    id: `doc ${quote.id}`,
    title: 'Schedule job',
    line: dotted(
      quote.number || 'Quote',
      customerOf(quote) || 'client',
      streetOf(quote.siteAddress),
    ),
    hue: 'green',
    open: () => viewDoc(quote.id),
  }));
}

export function notifsScreen(): TemplateResult {
  return screen({
    id: 'm-notifs',
    title: 'Notifications',
    body: html`<div id="notifs-empty"></div>
      <div id="notifs"></div>`,
  });
}

/** Counts again what waits. */
export function updateNotif(): void {
  if (isEmployeeDevice()) {
    guarded('crew bell', empRenderBell);
    return;
  }
  showBellCount(waitingRows().length);
}

export function showBellCount(count: number): void {
  const badge = element('notif');
  badge.hidden = count === 0;
  badge.textContent = count > 9 ? '9+' : String(count || '');
}

export function openNotifs(): void {
  if (isEmployeeDevice()) {
    openEmpNotifs();
    return;
  }
  renderNotifs();
  openScreen('m-notifs');
}

export function renderNotifs(): void {
  const rows = waitingRows();
  paint(
    'notifs-empty',
    rows.length
      ? ''
      : emptyState(
          'bell',
          'You’re all caught up',
          'New work orders and quotes that need action will show here.',
        ),
  );
  paintCards('notifs', rows, waitingCard);
}

function waitingCard({ title, line, hue, open }: WaitingRow): TemplateResult {
  const follow = () => {
    closeScreen('m-notifs');
    open();
  };
  return html`<button type="button" class="card edge ${hue}" @click=${follow}>
    <span class="card-title">${title}</span>
    <span class="card-line">${line}</span>
    <span class="card-side">${ICO.next}</span>
  </button>`;
}
