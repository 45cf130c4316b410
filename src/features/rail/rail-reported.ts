import { parseObject } from '#core/text';
import type { Job } from '#core/types';
import { lists } from '#data/lists';
import { amend } from '#data/records';
import { readText, writeText } from '#data/storage';

/**
 * What the property manager was last told of each repair, or told us. The job says so on every device:
 * none of them tells the same again. What this one knows besides is from before jobs did.
 */

const RAIL_SENT_K = 'vlm_rail_sent';

/** The status by repair id, in the property manager's words. */
export function _railSentMap(): Record<string, unknown> {
  return parseObject(readText(RAIL_SENT_K)) ?? {};
}

export function reportedOf({ railRepairId = '', railTold }: Job, sent = _railSentMap()): unknown {
  return railTold ?? sent[railRepairId];
}

export function noteReported(repairId: string, status = ''): void {
  writeText(RAIL_SENT_K, JSON.stringify({ ..._railSentMap(), [repairId]: status || null }));
  for (const { id, railRepairId } of lists.jobs) {
    if (railRepairId === repairId) amend('jobs', id, { railTold: status });
  }
}
