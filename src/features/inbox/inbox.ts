/** The Inbox tab: what has come in as work, the ways that it comes in by, and what was sent. */
import { counted } from '#core/text';
import type { InboxLead } from '#core/types';
import type { ForwardedOrder } from '#core/work-order';
import { lists } from '#data/lists';
import { remove } from '#data/records';
import { paintCards } from '#ui/long-list';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { emptyState } from '#ui/parts';
import { show } from '#ui/tabs';
import { composeCard, renderComposeCard } from './composer';
import { fwdAddressCard, renderFwdAddress } from './forwarding-address';
import { fwdOrders, ordersUsed } from './forwarded-orders';
import { leadCard, orderCard } from './inbox-cards';
import { inboxLeads } from './inbox-leads';
import { renderScanResult, scanCard } from './scan-card';
import { renderSent } from './sent-panel';

/** The fixed part of the tab. */
export function inboxTab(): TemplateResult {
  // The ids are the contract with `ibView` and `renderInbox`, which look these elements up to
  // paint or hide them. The first chip is active and the sent panel hidden, so the two agree
  // before anybody taps.
  return html`
    <div class="section-head">
      <h1>Inbox</h1>
    </div>
    <p class="soft">Upload or forward work orders</p>
    <div class="chips">
      <button type="button" class="chip active" id="ib-chip-inbox" @click=${() => ibView('inbox')}>
        Inbox
      </button>
      <button type="button" class="chip" id="ib-chip-sent" @click=${() => ibView('sent')}>
        Sent
      </button>
    </div>
    <div id="ib-panel-inbox">
      <div class="inbox-ways">${composeCard()} ${fwdAddressCard()} ${scanCard()}</div>
      <div class="section-head">
        <h2>Recent Work Orders</h2>
        <span class="soft" id="ib-count"></span>
        <button type="button" class="btn small" id="ib-clear" @click=${clearDetections}>
          Clear All
        </button>
      </div>
      <div id="ib-empty"></div>
      <div id="ib-list"></div>
    </div>
    <div id="ib-panel-sent" hidden></div>
  `;
}

/** The tab with what has come in, also where somebody has looked at the sent mails last. */
export function showReceived(): void {
  show('inbox');
  ibView('inbox');
}

/**
 * Any view but 'sent' means the received orders. The sent mails are painted on opening, since
 * `renderInbox` skips them while their panel is hidden.
 */
function ibView(view: string): void {
  const isSent = view === 'sent';
  element('ib-panel-inbox').hidden = isSent;
  element('ib-panel-sent').hidden = !isSent;
  element('ib-chip-inbox').classList.toggle('active', !isSent);
  element('ib-chip-sent').classList.toggle('active', isSent);
  if (isSent) renderSent();
}

/**
 * Needs the tab's fixed part in the page already, as it fills and reads elements by id.
 */
export function renderInbox(): void {
  renderFwdAddress();
  renderComposeCard();
  renderScanResult();
  if (!element('ib-panel-sent').hidden) renderSent();
  // The two kinds aren't merged by date: uploads follow all forwarded orders, even where an upload
  // is newer than the last of them.
  const cards: readonly (ForwardedOrder | InboxLead)[] = [...fwdOrders(), ...inboxLeads()];
  const count = cards.length;
  paint('ib-count', count ? counted(count, 'item') : '');
  element('ib-clear').hidden = !count;
  // Painting '' takes away the empty state left from an earlier painting once there are cards.
  paint(
    'ib-empty',
    count
      ? ''
      : emptyState('inbox', 'No work orders yet', 'What you forward or upload waits here.'),
  );
  // Both kinds have a `type`, so `full` tells them apart: `_mapInboxRow` sets it on each forwarded
  // order.
  paintCards('ib-list', cards, (card) => ('full' in card ? orderCard(card) : leadCard(card)));
}

/**
 * Clears both sources of the list, each in its own way: forwarded orders are marked through
 * `ordersUsed`, uploads are removed as records.
 */
function clearDetections(): void {
  ordersUsed(fwdOrders().map(({ id }) => id));
  remove('ibJobs', ...lists.ibJobs.map(({ id }) => id));
}
