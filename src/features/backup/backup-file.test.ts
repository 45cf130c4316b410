import { beforeEach, expect, test, vi } from 'vitest';
import { hold } from '#data/lists';
import { OWNER_TAG_KEY, setSession } from '#data/session';
import { writeText } from '#data/storage';
import { forgetProgress } from '#data/sync';
import { plugin } from '#platform/browser-adapter';
import { toast } from '#ui/message-bar';
import { backupDownload, lastBackup } from './backup-file';

vi.mock('#platform/browser-adapter', () => ({ IS_WEB_APP: false, plugin: vi.fn() }));

const OWNER = '11111111-1111-4111-8111-111111111111';

/** The part of the browser's that a file is read with. */
class Reader extends EventTarget {
  result = '';
  readAsDataURL(file: File): void {
    void file.text().then((text) => {
      // Encodes the text's UTF-8 bytes, so a name with an accent and an emoji can be compared
      // after decoding.
      this.result = `data:application/json;base64,${Buffer.from(text).toString('base64')}`;
      this.dispatchEvent(new Event('load'));
    });
  }
}

beforeEach(() => {
  // This drops return values as well as calls, so a test that needs the plugin has to supply it
  // itself.
  vi.resetAllMocks();
  vi.stubGlobal('FileReader', Reader);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  setSession({ access_token: 'token', user: { id: OWNER } });
  writeText(OWNER_TAG_KEY, OWNER);
  hold('custs', [{ id: 'c1', name: 'Zoë 😀' }]);
});

test('a phone writes the file; whatever becomes of its share sheet, it’s there', async () => {
  writeText(`quorvel_v2_reconciled_${OWNER}`, '1');
  // The first write fails and later ones succeed, while sharing fails each time.
  const writeFile = vi.fn().mockRejectedValueOnce(new Error('no room'));
  const share = vi.fn().mockRejectedValue(new Error('no app'));
  vi.mocked(plugin).mockReturnValue({ writeFile, share } as never);
  expect(await backupDownload()).toBe(false);
  expect(toast).toHaveBeenLastCalledWith('Backup failed');
  // The time is noted only after delivery, so a failed write leaves it at 0.
  expect(lastBackup()).toBe(0);

  writeFile.mockResolvedValue({ uri: 'file://backup' });
  // The rejected share is swallowed once the file is written, so the backup still counts as made.
  expect(await backupDownload()).toBe(true);
  expect(toast).toHaveBeenLastCalledWith('Backup ready ✓ 0 jobs, 0 documents, 1 clients');
  expect(lastBackup()).toBeGreaterThan(0);
  const written = Buffer.from(writeFile.mock.lastCall![0].data, 'base64').toString();
  expect(JSON.parse(written)).toMatchObject({
    app: 'kestravon',
    v: 1,
    owner: OWNER,
    keys: { vlm_cust: [{ id: 'c1', name: 'Zoë 😀' }] },
  });
});

test('a device that misses records makes no backup: restored, it would delete them everywhere', async () => {
  forgetProgress(OWNER);
  expect(await backupDownload()).toBe(false);
  expect(toast).toHaveBeenLastCalledWith(expect.stringContaining('Backup failed'));
});
