/** The Backup area of the account settings: the nightly snapshots, and the file that people keep. */
import { fmtMoment } from '#core/days';
import { _isDemoMode, _sbPulled } from '#data/mode';
import { isSupervisorDevice } from '#data/session';
import { busyWhile } from '#ui/busy';
import { control, html, paint, type TemplateResult } from '#ui/paint';
import { waiting } from '#ui/parts';
import { _screenStack } from '#ui/screens';
import { backupDownload, backupRestoreFile, lastBackup } from './backup-file';
import {
  _backupCloudOk,
  BACKUP_KEEP,
  backupCloudList,
  backupCloudMaybe,
  backupCloudRestore,
  type SnapshotRow,
} from './cloud-snapshots';

/**
 * The list and the date line start out empty here; renderBackup fills them by their ids, so it has
 * to run once this markup is on the page.
 */
export function backupArea(): TemplateResult {
  // The file input is hidden, so the visible button passes its click on to it.
  const choose = () => control('backup-file').click();
  return html`<div class="section-head"><h2>Backup</h2></div>
    <p class="soft">
      Your account backs itself up once a day when you open the app. The last 3 are kept — tap one
      to put those records back on this device.
    </p>
    <div class="cards" id="backup-cloud"></div>
    <p class="soft">
      Or keep your own copy: everything — jobs, quotes, invoices, clients, expenses, settings —
      saved into one file you keep. Take one before big changes.
    </p>
    <p class="soft" id="backup-last"></p>
    <div class="settings-buttons">
      <button type="button" class="btn gold" @click=${backUpNow}>⬇ Back Up Now</button>
      <button type="button" class="btn" @click=${choose}>Restore From a Backup File…</button>
    </div>
    <input
      id="backup-file"
      type="file"
      hidden
      accept="application/json,.json"
      @change=${(event: Event) => backupRestoreFile(event.target as HTMLInputElement)}
    />`;
}

/**
 * The button is taken from the event at once, because the browser clears currentTarget when the
 * event has been handled. The date line is redrawn only if a file was made; otherwise
 * backupDownload has already said why.
 */
async function backUpNow({ currentTarget: button }: Event): Promise<void> {
  await busyWhile(button, async () => {
    if (await backupDownload()) showLastBackup();
  });
}

export function renderBackup(): void {
  // Not awaited, so the line about this device appears without waiting for the network.
  void renderCloudBackups();
  showLastBackup();
}

function showLastBackup(): void {
  const last = lastBackup();
  paint(
    'backup-last',
    last
      ? `Last backup from this device: ${fmtMoment(last)}`
      : 'No backup taken from this device yet.',
  );
}

/** Only the latest answer may draw: another account's may still be on its way. */
let asked = 0;

async function renderCloudBackups(): Promise<void> {
  // Each call takes the next number. If call 1 is still waiting when call 2 starts, asked is 2,
  // and the answer to call 1 is dropped below. Counting before the check that follows means that
  // even a call that fetches nothing cancels an older one.
  const question = ++asked;
  const say = (line: string) => html`<p class="soft">${line}</p>`;
  if (!_backupCloudOk()) {
    paint('backup-cloud', say(whyNone()));
    return;
  }
  paint('backup-cloud', waiting('Loading your automatic backups…'));
  // A failed request becomes null, which keeps it apart from an empty list: the first says the
  // backups can't be reached, the second that there are none yet.
  const rows = await backupCloudList().catch(() => null);
  if (question !== asked) return;
  if (!rows) paint('backup-cloud', say('Couldn’t reach your automatic backups just now.'));
  else if (rows.length) paint('backup-cloud', shownSnapshots(rows).map(snapshotCard));
  else {
    paint(
      'backup-cloud',
      say('No automatic backup yet — the first one is taken next time the app opens.'),
    );
  }
}

/** Stores today's snapshot where there is none, and lists it for whoever looks at them. */
export async function backUpDaily(): Promise<void> {
  const isNew = await backupCloudMaybe();
  // Without a new snapshot, or with the account screen closed, there is nothing to redraw.
  if (isNew && _screenStack.includes('m-set-account')) await renderCloudBackups();
}

/**
 * The order decides which reason is given: the demo comes before a member device, and the syncing
 * line is left for when neither applies and the records haven't been pulled.
 */
function whyNone(): string {
  if (_isDemoMode) return 'Automatic backups are off in the demo.';
  if (isSupervisorDevice()) {
    return 'Automatic backups belong to the account owner, not a member device.';
  }
  return _sbPulled
    ? 'Automatic backups are taken on the account owner’s own device.'
    : 'Still syncing — open Settings again in a moment.';
}

/** The newest three, and the last good one wherever it stands: it's the one to go back to. */
export function shownSnapshots(rows: readonly SnapshotRow[]): SnapshotRow[] {
  // Relies on the rows coming newest first, so the first one that isn't suspect is the latest good
  // one. With three kept and five rows, of which the first three are suspect and the fourth is
  // good, four cards are shown. If the good one is among the first three, nothing is added; if all
  // are suspect, only the newest three remain.
  const lastGood = rows.find((row) => !row.suspect);
  return rows.filter((row, place) => place < BACKUP_KEEP || row === lastGood);
}

function snapshotCard({ id, taken_at, counts, suspect }: SnapshotRow): TemplateResult {
  // A snapshot without counts, or with some of them left out, shows zeros.
  const { jobs = 0, docs = 0, cust = 0 } = counts ?? {};
  return html`<button
    type="button"
    class="card ${suspect ? 'suspect' : ''}"
    @click=${() => bringBack(id)}
  >
    <span class="card-title">${fmtMoment(taken_at)}</span>
    <span class="card-line">${jobs} jobs, ${docs} quotes/invoices, ${cust} clients</span>
    ${
      suspect
        ? html`<span class="card-line">
            ⚠ Much smaller than the one before it — check before you restore this.
          </span>`
        : ''
    }
  </button>`;
}

/** A snapshot takes a while to arrive: meanwhile there is nothing to press. */
async function bringBack(id: string): Promise<void> {
  paint('backup-cloud', waiting('Fetching that backup…'));
  await backupCloudRestore(id);
  // The waiting line has replaced the cards, so the list must be fetched and drawn again to make
  // them available.
  await renderCloudBackups();
}
