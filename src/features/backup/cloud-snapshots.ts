/**
 * The snapshots that the owner's app stores in the backend, one a day: for the morning after somebody
 * has emptied the business.
 */
import { todayStr } from '#core/days';
import { guarded } from '#core/guard';
import { sbFetch, sbHeaders } from '#data/backend-client';
import { _isDemoMode, _sbPulled, SB_ENABLED } from '#data/mode';
import { isEmployeeDevice } from '#data/roles';
import { dataOwner, isSupervisorDevice } from '#data/session';
import { holdsWholeBusiness } from '#data/sync';
import { _ownerDrift } from '#data/uploads';
import { SETTINGS } from '#platform/build-settings';
import { toast } from '#ui/message-bar';
import { _screenStack } from '#ui/screens';
import { backupRestore } from './backup-restore';
import {
  _backupCounts,
  backupBuild,
  type BackupCounts,
  type BackupSnapshot,
} from './backup-snapshot';

/** A stored snapshot without its content, which is as large as the business. */
export interface SnapshotRow {
  readonly id: string;
  readonly taken_at: string;
  /** The day of the device that took it. */
  readonly local_day: string;
  readonly counts: BackupCounts;
  /** The length of its text. */
  readonly bytes: number;
  /** Much smaller than the last good one before it. */
  readonly suspect: boolean;
}

/** How many good snapshots are kept. */
export const BACKUP_KEEP = 3;
const BACKUP_SHRINK = 0.5;
const BACKUP_MAX_ROWS = 30;
const BACKUP_MAX_BYTES = 100 * 1024 * 1024;
const COLUMNS = 'id,taken_at,local_day,counts,bytes,suspect';

const HOUR_MS = 3_600_000;

let _backupCloudBusy = false;
/** What couldn't be stored is as large as the business: it isn't made and sent again at once. */
let notBefore = 0;
let saidTooLarge = false;
/** The owner and day of a snapshot that the backend has: every pull asks for today's. */
let storedOne = '';

/** Whether this device may take, list and restore snapshots now. */
export function _backupCloudOk(): boolean {
  return (
    guarded('snapshots allowed', () => {
      const isOwners = SB_ENABLED && !_isDemoMode && !isSupervisorDevice() && !isEmployeeDevice();
      if (!isOwners || _ownerDrift() || !_sbPulled) return false;
      const owner = dataOwner();
      return owner !== null && holdsWholeBusiness(owner);
    }) === true
  );
}

/** Stores today's snapshot unless the backend has one; true when it did. Never fails. */
export async function backupCloudMaybe(): Promise<boolean> {
  const today = todayStr();
  if (_backupCloudBusy || Date.now() < notBefore || !_backupCloudOk()) return false;
  const owner = dataOwner();
  const snapshot = `${owner} ${today}`;
  if (snapshot === storedOne) return false;
  _backupCloudBusy = true;
  try {
    const rows = await backupCloudList();
    // Somebody else may have signed in meanwhile.
    if (dataOwner() !== owner) return false;
    if (rows.some((row) => row.local_day === today)) {
      storedOne = snapshot;
      return false;
    }
    const taken = await backupCloudTake(rows);
    if (!taken) return false;
    storedOne = snapshot;
    const outdated = _backupPruneIds([taken, ...rows]);
    if (outdated.length) await _backupCloudDelete(outdated);
    return true;
  } catch (failure) {
    console.warn('[BACKUP] no snapshot today yet', failure);
    return false;
  } finally {
    _backupCloudBusy = false;
  }
}

/** The newest snapshots, the latest first. */
export async function backupCloudList(): Promise<SnapshotRow[]> {
  const rows = await request('GET', `select=${COLUMNS}&order=taken_at.desc&limit=50`);
  return Array.isArray(rows) ? rows : [];
}

/** Null when nothing was stored. `rows` are the earlier ones, the latest first. */
async function backupCloudTake(rows: readonly SnapshotRow[]): Promise<SnapshotRow | null> {
  const backup = backupBuild();
  if (!backup) return null;
  notBefore = Date.now() + HOUR_MS;
  const blob = JSON.stringify(backup);
  if (blob.length > BACKUP_MAX_BYTES) {
    if (!saidTooLarge) {
      toast('Your business has grown too large for automatic backups — use Back Up Now');
    }
    saidTooLarge = true;
    notBefore = Date.now() + 24 * HOUR_MS;
    console.error(
      `[BACKUP] snapshot is ${blob.length} bytes, over the ${BACKUP_MAX_BYTES} limit — NOT uploaded.`,
    );
    return null;
  }
  const counts = _backupCounts(backup);
  const row = {
    user_id: backup.owner,
    taken_at: backup.at,
    local_day: todayStr(),
    counts,
    bytes: blob.length,
    suspect: isSuspect(counts, rows),
  };
  // Written into the row as it is: turning it into text twice would take twice as long.
  const body = `[${JSON.stringify(row).slice(0, -1)},"blob":${blob}}]`;
  const stored = await request('POST', `select=${COLUMNS}`, body);
  notBefore = 0;
  return (stored as SnapshotRow[])[0] ?? null;
}

/**
 * Compared with the last good one: beside an emptied business, one that was just as empty the night
 * before would count as good, and three of those would push out the last full one.
 */
export function isSuspect(counts: BackupCounts, rows: readonly SnapshotRow[]): boolean {
  const lastGood = rows.find((row) => !row.suspect);
  return _backupTotal(counts) < _backupTotal(lastGood?.counts) * BACKUP_SHRINK;
}

function _backupTotal(counts: Partial<BackupCounts> | undefined): number {
  const { jobs = 0, docs = 0, cust = 0, exp = 0 } = counts ?? {};
  return jobs + docs + cust + exp;
}

/**
 * The ids of those that may go, of all rows from the newest on. A good one goes only after three
 * newer good ones, and none at all while the newest is suspect.
 */
export function _backupPruneIds(rows: readonly SnapshotRow[]): string[] {
  if (rows[0]?.suspect) {
    const surplus = Math.max(0, rows.length - BACKUP_MAX_ROWS);
    const oldestSuspects = rows.filter((row) => row.suspect).toReversed();
    return oldestSuspects.slice(0, surplus).map(({ id }) => id);
  }
  const oldestKept = rows.filter((row) => !row.suspect)[BACKUP_KEEP - 1];
  return oldestKept ? rows.slice(rows.indexOf(oldestKept) + 1).map(({ id }) => id) : [];
}

/** What can't be erased now is found again tomorrow. */
async function _backupCloudDelete(ids: readonly string[]): Promise<void> {
  const list = ids.map(encodeURIComponent).join(',');
  await request('DELETE', `id=in.(${list})`).catch((failure: unknown) => {
    console.warn('[BACKUP] old snapshots are left', failure);
  });
}

export async function backupCloudRestore(id: string): Promise<void> {
  if (!_backupCloudOk()) {
    toast('Can’t restore from here');
    return;
  }
  toast('Fetching that backup…');
  let rows: { blob?: BackupSnapshot }[];
  try {
    rows = (await request(
      'GET',
      `select=blob&id=eq.${encodeURIComponent(id)}&limit=1`,
    )) as typeof rows;
  } catch {
    toast('Couldn’t fetch that backup — check your signal');
    return;
  }
  // Whoever has gone on to something else must not be asked out of the blue.
  if (!_screenStack.includes('m-set-account')) return;
  const backup = rows[0]?.blob;
  if (backup) await backupRestore(backup);
  else toast('That backup couldn’t be read');
}

/** Asks for rows of the owner alone, whatever else the backend's own rules would let through. */
async function request(method: string, parameters: string, body?: string): Promise<unknown> {
  const owner = encodeURIComponent(dataOwner() ?? '');
  const filter = method === 'POST' ? '' : `user_id=eq.${owner}&`;
  const response = await sbFetch(`${SETTINGS.SB_URL}/rest/v1/vlm_backups?${filter}${parameters}`, {
    method,
    headers: { ...sbHeaders(), ...(body && { Prefer: 'return=representation' }) },
    body,
  });
  if (!response.ok) throw new Error(`vlm_backups answered ${response.status}`);
  return method === 'DELETE' ? null : response.json();
}
