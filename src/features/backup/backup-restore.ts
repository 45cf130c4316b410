/**
 * Puts a business back as a backup holds it: here, in the backend and on every other device. What has
 * been changed or added since is gone.
 */
import { fmtMoment } from '#core/days';
import { guarded } from '#core/guard';
import { dollars } from '#core/money';
import { isPaidOnline } from '#core/payment-methods';
import { dotted } from '#core/text';
import type { StoredRecord } from '#core/types';
import { settled, wait } from '#core/waits';
import { _hasId } from '#data/held-lists';
import { hold, type ListName, lists } from '#data/lists';
import { _isDemoMode, _sbPulled, setPushGate } from '#data/mode';
import { _enqueue, _outbox, forgetOutbox } from '#data/outbox';
import { find, noteRestore, remove, restore } from '#data/records';
import { dataOwner } from '#data/session';
import { writesSettled } from '#data/storage';
import { pausePulls, pullOnce } from '#data/sync';
import { drainOutbox } from '#data/uploads';
import { ask, tell } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { paint } from '#ui/paint';
import { waiting } from '#ui/parts';
import {
  _backupCounts,
  _backupLocalCounts,
  type BackupCounts,
  type BackupSnapshot,
  isBackup,
} from './backup-snapshot';
import { docsSince, restoredLists } from './restored-lists';

/** What is left after it goes up when the app has opened again. */
const SEND_LIMIT_MS = 4000;
const NEWS_LIMIT_MS = 4000;

/** True when the restore went ahead; the page loads again then. */
export async function backupRestore(backup: unknown): Promise<boolean> {
  const owner = dataOwner();
  const refusal = whyNot(backup, owner);
  if (refusal) toast(refusal);
  if (refusal || !isBackup(backup) || !owner) return false;
  if (backup.owner !== owner) {
    await tell(
      'This backup belongs to a different account. Log into the account it was taken from, then restore.',
    );
    return false;
  }
  // What others have just added has to go as well.
  await settled(pullOnce(), NEWS_LIMIT_MS);
  if (!_sbPulled) {
    toast('Still syncing — try Restore again in a few seconds');
    return false;
  }
  const resumePulls = pausePulls();
  if (await ask(question(backup), { yes: 'Restore', danger: true })) {
    await replaceBusiness(backup, owner);
    return true;
  }
  resumePulls();
  return false;
}

function whyNot(backup: unknown, owner: string | null): string {
  if (_isDemoMode) return 'Leave the demo first';
  if (!isBackup(backup)) return 'That’s not a Kestravon backup file';
  return owner ? '' : 'Not logged in — can’t restore';
}

function question(backup: BackupSnapshot): string {
  const held = ({ jobs, docs, cust, exp }: BackupCounts) =>
    `${jobs} jobs, ${docs} quotes/invoices, ${cust} clients, ${exp} expenses.`;
  return `Restore the backup from ${fmtMoment(backup.at) || 'this file'}?

It holds ${held(_backupCounts(backup))}
This device holds ${held(_backupLocalCounts())}

This REPLACES everything currently in the account — on this phone, in the cloud, and on your other devices. Anything added since the backup will be gone.${guarded('card payments', () => cardPaymentsLost(backup)) ?? ''}`;
}

/** What customers have paid on the web goes only with an invoice that the backup doesn't know. */
function cardPaymentsLost(backup: BackupSnapshot): string {
  const lost = docsSince(backup).flatMap(({ number, customerName, payments = [] }) =>
    payments
      .filter(isPaidOnline)
      .map(({ amount }) => `${dollars(amount)} for ${dotted(number, customerName)}`),
  );
  return lost.length ? `\n\nCard payments that go with their invoices: ${lost.join(', ')}.` : '';
}

async function replaceBusiness(backup: BackupSnapshot, owner: string): Promise<void> {
  const uncover = coverPage();
  await wait(50);
  const stored = await storeAll(backup, owner);
  if (stored) await drainOutbox(SEND_LIMIT_MS);
  else {
    uncover();
    // The storage has just said that all of it is safe in the cloud.
    toast('Restore failed');
    await tell(
      'The restore failed: this device couldn’t store the backup. Nothing has been changed.',
    );
  }
  // Also after a failure: what the device refused would be sent to it again with every later change.
  location.reload();
}

/** Nobody may work on records that are being replaced. */
function coverPage(): () => void {
  const cover = document.createElement('dialog');
  cover.className = 'ask';
  paint(cover, waiting('Restoring…'));
  cover.addEventListener('cancel', (event) => event.preventDefault());
  document.body.append(cover);
  cover.showModal();
  return () => cover.remove();
}

/** All lists, with what has to go up, or nothing: writes of one turn reach the device together. */
async function storeAll(backup: BackupSnapshot, owner: string): Promise<boolean> {
  if (!(await writesSettled())) return false;
  const before = { ...lists };
  const unsent = _outbox(owner);
  let stored = false;
  setPushGate(false);
  try {
    for (const [name, records] of restoredLists(backup)) replaceList(name, records);
    noteRestore();
    stored = await writesSettled();
  } catch (failure) {
    console.error('[BACKUP] not restored', failure);
  }
  if (!stored) {
    for (const name of Object.keys(before) as ListName[]) hold(name, before[name]);
    forgetOutbox(owner);
    for (const entry of unsent) _enqueue(owner, entry);
  }
  setPushGate(true);
  return stored;
}

function replaceList(name: ListName, records: readonly StoredRecord[]): void {
  const ids = new Set(records.map(({ id }) => String(id)));
  const gone = lists[name].filter((record) => _hasId(record) && !ids.has(String(record.id)));
  remove(name, ...gone.map(({ id }) => String(id)));
  for (const record of records) if (_hasId(record)) restore(name, record);
  // In the backup's order, with what has no id and never syncs.
  hold(
    name,
    records.map((record) => find(name, String(record.id)) ?? record),
  );
}
