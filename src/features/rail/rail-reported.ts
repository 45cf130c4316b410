import { parseObject } from '#core/text';
import { readText, writeText } from '#data/storage';

/** What the property manager was last told of each repair, or told us: as this device knows it. */

const RAIL_SENT_K = 'vlm_rail_sent';

/** The status by repair id, in the property manager's words. */
export function _railSentMap(): Record<string, unknown> {
  return parseObject(readText(RAIL_SENT_K)) ?? {};
}

export function noteReported(repairId: string, status: string | undefined): void {
  writeText(RAIL_SENT_K, JSON.stringify({ ..._railSentMap(), [repairId]: status ?? null }));
}
