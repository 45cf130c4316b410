import { sbFetch, sbHeaders } from '#data/backend-client';
import { SETTINGS } from '#platform/build-settings';

/** An address has room for so many values: with those of a busy year every request would fail. */
const VALUES_PER_REQUEST = 50;

/**
 * The rows of a table that hold one of the values; no request without any. Values that get no
 * answer bring no rows: whoever polls asks again.
 */
export async function matchingRows<Row>(
  values: readonly string[],
  query: (list: string) => string,
): Promise<Row[]> {
  const requests: Promise<Row[]>[] = [];
  for (let at = 0; at < values.length; at += VALUES_PER_REQUEST) {
    const list = encodeURIComponent(values.slice(at, at + VALUES_PER_REQUEST).join(','));
    requests.push(readRows<Row>(query(list)).catch(() => []));
  }
  return (await Promise.all(requests)).flat();
}

async function readRows<Row>(query: string): Promise<Row[]> {
  const response = await sbFetch(`${SETTINGS.SB_URL}/rest/v1/${query}`, { headers: sbHeaders() });
  const reply: unknown = await response.json();
  return Array.isArray(reply) ? reply : [];
}
