/*
 * Checks how accounts end, against a running backend and its database. The one test is a sequence
 * in which each step builds on the rows and images left by the last: a business is filled, its
 * member leaves, the owner's deletion is made to fail, then succeeds and is repeated. Rows are
 * counted directly in the database, and images are fetched from their addresses.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type RunningBackend, startBackend } from '../server';
import { addMember, send, type Session, signUp } from '../client-for-tests';

let backend: RunningBackend;

beforeAll(async () => {
  backend = await startBackend();
});

afterAll(() => backend.close());

function endAccount(session?: Session) {
  return send(backend, '/functions/v1/delete-account', { method: 'POST', body: {}, session });
}

/**
 * The first person owns the row and the session is whoever writes it, so a member can store a
 * record in the owner's business.
 */
function keepRecord({ user }: Session, session: Session, payload: { id: string }) {
  const row = { user_id: user.id, type: 'jobs', record_id: payload.id, payload, deleted: false };
  return send(backend, '/rest/v1/vlm_records', { method: 'POST', body: [row], session });
}

async function upload(): Promise<string> {
  const form = new FormData();
  form.set('upload_preset', backend.settings.uploadPreset);
  // btoa turns each character into one byte, so this data URL holds the first four bytes of a PNG.
  form.set('file', 'data:image/png;base64,' + btoa('\x89PNG'));
  const place = `${backend.address}/images/v1_1/kestravon/image/upload`;
  const response = await fetch(place, { method: 'POST', body: form });
  return (await response.json()).secure_url;
}

/**
 * Adds up records, snapshots and the login itself. An owner with one of each counts 3, a customer
 * with one record and a login counts 2, and 0 means that nothing is left.
 */
async function rowsOf({ user }: Session): Promise<number> {
  const [counted] = await backend.database.query<{ rows: number }>(
    `select (select count(*) from vlm_records where user_id = $1)::int
       + (select count(*) from vlm_backups where user_id = $1)::int
       + (select count(*) from auth.users where id = $1)::int as rows`,
    [user.id],
  );
  return counted!.rows;
}

test('an account goes with all that is its own; what others also show stays', async () => {
  const [owner, office, customer] = await Promise.all([
    signUp(backend, 'owner@example.com'),
    signUp(backend, 'office@example.com'),
    signUp(backend, 'customer@example.com'),
  ]);
  await addMember(backend, owner, office, 'office');
  const [own, shared] = await Promise.all([upload(), upload()]);
  await keepRecord(owner, office, { id: 'j1', photos: [{ url: own }, { url: shared }] } as never);
  await keepRecord(customer, customer, { id: 'j2', photos: [{ url: shared }] } as never);
  const snapshot = { taken_at: '2026-12-23T00:00:00Z', local_day: '2026-12-23', bytes: 2 };
  const row = { user_id: owner.user.id, ...snapshot, blob: {}, counts: {}, suspect: false };
  const backups = { method: 'POST', body: [row] };
  // Whoever may have emptied the business can't touch its snapshots.
  expect(
    (await send(backend, '/rest/v1/vlm_backups', { ...backups, session: office })).status,
  ).toBe(403);
  expect((await send(backend, '/rest/v1/vlm_backups', { ...backups, session: owner })).status).toBe(
    201,
  );
  // Reading is not refused to the office but finds no rows, unlike the write above with its 403.
  expect((await send(backend, '/rest/v1/vlm_backups', { session: office })).body).toEqual([]);

  expect((await endAccount()).status).toBe(401);
  expect((await endAccount(office)).body).toEqual({ deleted: true });
  // The office's login is gone, yet the owner keeps all 3 rows, including the job that the office
  // wrote, because that row carries the owner's id.
  expect([await rowsOf(office), await rowsOf(owner)]).toEqual([0, 3]);

  // A failure on the way has deleted nothing.
  await backend.database.query(
    `create function refuse() returns trigger language plpgsql as $$ begin raise 'no'; end $$;`,
  );
  // Snapshots go together with the login, so a trigger that raises on their deletion breaks the
  // transaction after the images have been dealt with.
  await backend.database.query(
    'create trigger refuse before delete on vlm_backups for each row execute function refuse()',
  );
  // The failure below is wanted, so its log is kept out of the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect((await endAccount(owner)).status).toBe(500);
  // The rows are back at 3 and the image still loads: the erasing of images is undone with the
  // rest.
  expect([await rowsOf(owner), (await fetch(own)).status]).toEqual([3, 200]);
  await backend.database.query('drop trigger refuse on vlm_backups');

  expect((await endAccount(owner)).body).toEqual({ deleted: true });
  expect([await rowsOf(owner), await rowsOf(customer)]).toEqual([0, 2]);
  // The customer's job also shows the shared image, so it outlives the account that is gone, while
  // the owner's own image is not found any more.
  expect([(await fetch(own)).status, (await fetch(shared)).status]).toEqual([404, 200]);
  // Somebody who lost the answer asks again.
  expect((await endAccount(owner)).body).toEqual({ deleted: true });
  expect((await send(backend, '/auth/v1/user', { session: owner })).status).toBe(403);
});
