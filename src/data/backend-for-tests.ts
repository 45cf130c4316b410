import type { StoredRecord } from '#core/types';
import type { RecordRow } from './outbox';
import type { PulledRow } from './pull';

/** For tests: the backend's records table behind a `fetch` that goes through the usual requests. */
export class FakeBackend {
  rows: PulledRow[] = [];
  /** The bodies of the uploads that arrived, refused ones too. */
  uploads: RecordRow[][] = [];
  pagesRead = 0;
  /** Answers in place of the table: a status to refuse with, or 'offline'. */
  trouble: number | 'offline' | null = null;
  /** Holds back every answer until it settles. */
  hold: Promise<void> = Promise.resolve();

  private writes = 0;

  /** A row as another device left it, or the payment provider. */
  put(type: string, payload: StoredRecord | { id: string; _u: number }, deleted = false): void {
    this.write([
      { user_id: 'owner', type, record_id: payload.id, payload, deleted, updated_at: '' },
    ]);
  }

  /** All rows of one write share its time, as in one transaction. */
  write(rows: readonly RecordRow[]): void {
    const server_updated_at = new Date(Date.UTC(2026, 1, 3) + ++this.writes).toISOString();
    const written = new Map(rows.map((row) => [`${row.type} ${row.record_id}`, row]));
    this.rows = this.rows.filter((row) => !written.has(`${row.type} ${row.record_id}`));
    for (const row of rows) this.rows.push({ ...(row as PulledRow), server_updated_at });
  }

  fetch = async (address: string, options: RequestInit): Promise<Response> => {
    const uploaded =
      options.method === 'POST' ? (JSON.parse(String(options.body)) as RecordRow[]) : null;
    if (uploaded) this.uploads.push(uploaded);
    await this.hold;
    if (this.trouble === 'offline') throw new TypeError('Failed to fetch');
    if (this.trouble) return new Response('{"message":"refused"}', { status: this.trouble });
    if (uploaded) {
      this.write(uploaded);
      return new Response(null, { status: 201 });
    }
    this.pagesRead++;
    return Response.json(this.page(new URL(address, 'http://backend').searchParams));
  };

  private page(query: URLSearchParams): PulledRow[] {
    const since = query.get('server_updated_at')?.replace('gt.', '') ?? '';
    const [, time = since, id = '\uffff'] =
      query.get('or')?.match(/eq\."(.+)",record_id\.gt\."(.+)"\)\)$/) ?? [];
    return this.rows
      .filter(
        (row) =>
          row.server_updated_at > time || (row.server_updated_at === time && row.record_id > id),
      )
      .sort(
        (a, b) =>
          a.server_updated_at.localeCompare(b.server_updated_at) ||
          (a.record_id < b.record_id ? -1 : 1),
      )
      .slice(0, Number(query.get('limit')));
  }
}
