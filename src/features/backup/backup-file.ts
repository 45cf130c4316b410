/** The backup that people keep themselves: the whole business in one file. */
import { localDayStr, localTimeStr } from '#core/days';
import { _isDemoMode } from '#data/mode';
import { uidKey } from '#data/session';
import { readText, writeText } from '#data/storage';
import { holdsWholeBusiness } from '#data/sync';
import { plugin } from '#platform/browser-adapter';
import { download } from '#platform/download';
import { shareWritten, writeOnPhone } from '#platform/phone-files';
import { dataAddress } from '#services/data-address';
import { toast } from '#ui/message-bar';
import { backupRestore } from './backup-restore';
import { _backupCounts, backupBuild } from './backup-snapshot';

const LAST_BACKUP_KEY = 'quorvel_last_backup';

/** When this device last made a backup file, in milliseconds; 0 for never. */
export function lastBackup(): number {
  return Number(readText(uidKey(LAST_BACKUP_KEY)));
}

/** True when the file was made. */
export async function backupDownload(): Promise<boolean> {
  if (_isDemoMode) {
    toast('Leave the demo first — backups are for your real data');
    return false;
  }
  const backup = backupBuild();
  if (!backup?.owner) {
    toast('Not logged in — nothing to back up');
    return false;
  }
  // Restored, such a file would delete everywhere what is only missing here.
  if (!holdsWholeBusiness(backup.owner)) {
    toast('Backup failed — this device is missing some records. Get online and try again');
    return false;
  }
  const file = new File([JSON.stringify(backup)], fileName(), { type: 'application/json' });
  try {
    await deliver(file);
  } catch (failure) {
    console.warn('[BACKUP]', failure);
    toast('Backup failed');
    return false;
  }
  writeText(uidKey(LAST_BACKUP_KEY), String(Date.now()));
  const { jobs, docs, cust } = _backupCounts(backup);
  toast(`Backup ready ✓ ${jobs} jobs, ${docs} documents, ${cust} clients`);
  return true;
}

function fileName(): string {
  const now = new Date();
  const day = localDayStr(now).replaceAll('-', '');
  const time = localTimeStr(now).replace(':', '');
  return `kestravon-backup-${day}-${time}.json`;
}

async function deliver(file: File): Promise<void> {
  if (!plugin('Filesystem')) {
    download(file);
    return;
  }
  const [, base64 = ''] = (await dataAddress(file)).split(',');
  const phoneFile = {
    name: file.name,
    base64: () => base64,
    title: file.name,
    dialogTitle: 'Save your backup somewhere safe',
  };
  const url = await writeOnPhone(phoneFile);
  // Whatever becomes of the sheet, the file is there.
  await shareWritten(url, phoneFile).catch(() => {});
}

export async function backupRestoreFile(chooser: HTMLInputElement): Promise<void> {
  const file = chooser.files?.[0];
  if (!file) return;
  let text: string;
  try {
    text = await file.text();
  } catch {
    toast('Couldn’t read that file');
    return;
  } finally {
    chooser.value = ''; // The same file can be chosen again.
  }
  await backupRestore(parsed(text));
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
