import { dashed } from '#core/text';
import type { Job } from '#core/types';
import { indexed } from '#data/indexed';
import { viewJob } from '#features/jobs/job-detail';
import { element, html, nothing, paint, type TemplateResult } from '#ui/paint';

const NEW = 'new';
const newOrders = indexed('jobs', ({ railRepairId, status }) =>
  railRepairId && status === 'pending' ? NEW : undefined,
);

/** Announces the work orders that nobody has looked at yet, at the top of the Schedule. */
export function railRenderBanner(): void {
  const orders = newOrders().get(NEW) ?? [];
  element('rail-banner').hidden = !orders.length;
  paint('rail-banner', orders.length ? banner(orders) : nothing);
}

function banner(orders: readonly Job[]): TemplateResult {
  const { id, type, address, railAgency } = orders[0]!;
  if (orders.length > 1) {
    return html`<div class="notice gold work-order" role="status">
      <div>
        <strong>${orders.length} NEW WORK ORDERS</strong>
        <p>From ${railAgency || 'your PM'}</p>
      </div>
    </div>`;
  }
  return html`<div class="notice gold work-order" role="status">
    <div>
      <strong>NEW WORK ORDER</strong>
      <p>${dashed(type || 'Repair', address)}</p>
    </div>
    <button type="button" class="btn small" @click=${() => viewJob(id)}>View job</button>
  </div>`;
}
