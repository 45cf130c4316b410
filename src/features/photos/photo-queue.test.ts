import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Photo } from '#core/types';
import { hold, lists } from '#data/lists';
import { setDemoMode, setPushGate } from '#data/mode';
import { setSession } from '#data/session';
import { openStorage } from '#data/storage';
import { toast } from '#ui/message-bar';
import { _pqGet, _pqPut, waitingIds } from './photo-database';
import { _photoQueued, _pqDel, _pqFlushOne, addPickedPhotos, flushPhotoQueue } from './photo-queue';
import { addPhoto } from './photo-uses';

const UPLOADED = { secure_url: 'https://host/upload/1', public_id: 'job_photos/1' };
const REFUSED = { error: { message: 'Invalid image file' } };

/** The image host: an answer, or none at all. */
const host = vi.fn<() => Promise<Response>>();
const answers = (reply: object) => host.mockImplementation(async () => Response.json(reply));
const silent = () => host.mockRejectedValue(new TypeError('Failed to fetch'));

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  vi.stubGlobal('fetch', host);
  vi.stubGlobal('document', { querySelectorAll: () => [] });
  vi.stubGlobal('navigator', { onLine: true });
  vi.stubGlobal('FileReader', FileReaderStub);
  hold('jobs', [{ id: 'j_1', photos: [] }]);
});

afterEach(async () => {
  for (const id of await waitingIds()) {
    hold('jobs', []);
    await _pqDel(id);
  }
  // The timer finds nothing to do any more and stops.
  await nextTry();
  await nextTry();
  vi.useRealTimers();
});

class FileReaderStub extends EventTarget {
  result = '';
  readAsDataURL(file: File): void {
    this.result = `data:image/jpeg;base64,${file.name}`;
    queueMicrotask(() => this.dispatchEvent(new Event('load')));
  }
}

/** Takes a photo of the job, as it is stored at that moment. */
async function takePhoto(): Promise<Photo> {
  const file = new File([], 'bytes');
  await _photoQueued(file, 'before', 'job_photos', (photo) => addPhoto('jobs', 'j_1', photo));
  return lists.jobs[0]!.photos!.at(-1)!;
}

async function nextTry(): Promise<void> {
  await vi.advanceTimersByTimeAsync(15_000);
  await settled();
}

/** Lets the queue come to rest. */
async function settled(): Promise<void> {
  for (let turn = 0; turn < 40; turn++) await new Promise((resolve) => setImmediate(resolve));
}

test('a photo taken without signal shows at once and goes up by itself later', async () => {
  silent();
  const photo = await takePhoto();
  expect(photo).toEqual({
    id: expect.stringMatching(/^p_\d{13}_\w+$/),
    label: 'before',
    pending: true,
  });
  expect(toast).toHaveBeenCalledWith('Photo saved — uploading…');
  await settled();

  // A pull has replaced the record meanwhile.
  hold('jobs', structuredClone(lists.jobs));
  answers(UPLOADED);
  await nextTry();
  expect(lists.jobs[0]?.photos).toEqual([
    { id: photo.id, label: 'before', url: UPLOADED.secure_url, publicId: UPLOADED.public_id },
  ]);

  // An older version of the record comes back once more: the photo's address isn't lost.
  hold('jobs', [{ id: 'j_1', photos: [photo] }]);
  await nextTry();
  expect(lists.jobs[0]?.photos?.[0]?.url).toBe(UPLOADED.secure_url);
  expect(await waitingIds()).toEqual([photo.id]);
  await nextTry();
  expect(await waitingIds()).toEqual([]);
  expect(host).toHaveBeenCalledTimes(2);
  await nextTry();
  expect(vi.getTimerCount()).toBe(0);
});

test('the host refuses ten times at most, and only its answers count', async () => {
  silent();
  const { id } = await takePhoto();
  await settled();
  await nextTry();
  answers(REFUSED);
  for (let refusal = 0; refusal < 12; refusal++) await nextTry();
  expect(host).toHaveBeenCalledTimes(12);
  await flushPhotoQueue();
  expect(host).toHaveBeenCalledTimes(12);
  expect(await _pqGet(id)).toMatchObject({ attempts: 10, dataUrl: 'data:image/jpeg;base64,bytes' });
});

test('one photo is never uploaded twice at the same time', async () => {
  let answer = (_response: Response) => {};
  host.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const { id } = await takePhoto();
  await settled();
  await Promise.all([_pqFlushOne(id), flushPhotoQueue()]);
  answer(Response.json(UPLOADED));
  await settled();
  expect(host).toHaveBeenCalledTimes(1);
});

test('a full device says so, and the photo goes up all the same', async () => {
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  silent();
  await takePhoto();
  expect(toast).toHaveBeenCalledWith('Could not save photo to this device');
  await settled();
  answers(UPLOADED);
  await nextTry();
  expect(lists.jobs[0]?.photos?.[0]?.url).toBe(UPLOADED.secure_url);
  put.mockRestore();
});

test('the bytes go only when nothing shows the photo any more', async () => {
  silent();
  const { id } = await takePhoto();
  await _pqDel(id);
  expect(await _pqGet(id)).not.toBeNull();
  hold('jobs', [{ id: 'j_1', photos: [] }]);
  await _pqDel(id);
  expect(await _pqGet(id)).toBeNull();
});

test('a photo waits for its own business, and for that business to be on the device', async () => {
  answers(UPLOADED);
  await _pqPut({
    id: 'p_1',
    dataUrl: 'data:',
    folder: 'job_photos',
    label: 'site',
    createdAt: 1,
    attempts: 0,
    owner: 'anna',
  });
  await flushPhotoQueue();
  setSession({ access_token: '', refresh_token: '', user: { id: 'anna' } });
  setPushGate(false);
  await flushPhotoQueue();
  expect(host).not.toHaveBeenCalled();
  setPushGate(true);
  await flushPhotoQueue();
  expect(host).toHaveBeenCalledTimes(1);
  setSession(null);
});

test('photos of the demo stay in the page', async () => {
  setDemoMode(true);
  const photos: Photo[] = [];
  const input = { files: [new File([], 'bytes')] };
  await addPickedPhotos(input as unknown as HTMLInputElement, 'before', 'job_photos', (photo) =>
    photos.push(photo),
  );
  setDemoMode(false);
  expect(photos).toEqual([
    { id: expect.any(String), label: 'before', url: 'data:image/jpeg;base64,bytes' },
  ]);
  expect(host).not.toHaveBeenCalled();
  expect(await waitingIds()).toEqual([]);
});

test('what is no photo isn’t taken for one', async () => {
  const letter = new File([], 'letter.pdf', { type: 'application/pdf' });
  const add = vi.fn();
  const input = { files: [letter] } as unknown as HTMLInputElement;
  await addPickedPhotos(input, 'before', 'job_photos', add);
  expect(add).not.toHaveBeenCalled();
  expect(toast).toHaveBeenLastCalledWith('letter.pdf isn’t a photo');
});

test('a page that another one has taken over leaves its photos to that one', async () => {
  silent();
  const { id } = await takePhoto();
  await settled();
  await openStorage();
  await new Promise((resolve) => {
    indexedDB.open('kestravon', 1000).addEventListener('success', resolve);
  });
  answers(UPLOADED);
  for (let again = 0; again < 3; again++) await nextTry();
  expect(await _pqGet(id)).toMatchObject({ dataUrl: 'data:image/jpeg;base64,bytes' });
});
