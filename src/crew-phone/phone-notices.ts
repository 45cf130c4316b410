/** The bell of a crew phone, and the notices behind it. */
import { guarded } from '#core/guard';
import { showBellCount } from '#features/notices/bell';
import { ICO } from '#ui/icons';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { emptyState, screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { empOpenJob } from './phone-job';
import { _empLastInbound, empNotifUnread, empUnread } from './phone-news';
import { empShow } from './phone-shell';
import { _empSave, EMP_K, empJobById, empMe, empNotifs, type PhoneNotice } from './phone-store';

const TEXT_LENGTH = 70;
/**
 * A kind that isn't listed here gets blue in noticeRow.
 */
const HUES = { new: 'gold', change: 'blue', removed: 'red', refused: 'red' } as const;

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

/**
 * Paints first and marks as read afterwards. Only the notices are marked: unread messages keep
 * their row here, and their one count on the bell, until empMarkRead runs.
 */
export function openEmpNotifs(): void {
  const unread = empUnread();
  // New notices are appended to the stored list, so it's turned round to show the latest first.
  // This makes a copy and leaves the stored order alone.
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
    // Maps the stored list and not the reversed rows: _empNotifAdd drops from the front once there
    // are over 50, so the oldest must stay there.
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
    // Notices without a job carry '', and a job may have left the phone since. When none is found,
    // a tap only closes the list.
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
