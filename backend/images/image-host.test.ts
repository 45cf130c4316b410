import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildSettings } from '../../scripts/page.mjs';
import { type RunningBackend, startBackend } from '../server';

let backend: RunningBackend;

beforeAll(async () => {
  backend = await startBackend();
});

afterAll(() => backend.close());

const PHOTO = Buffer.from('\xff\xd8\xff\xe0 a photo', 'latin1');

function dataAddress(bytes: Buffer, type = 'image/jpeg'): string {
  return `data:${type};base64,${bytes.toString('base64')}`;
}

async function upload(file: string | File, folder = 'job_photos', preset?: string) {
  const settings = buildSettings(backend.address);
  const form = new FormData();
  form.set('file', file);
  form.set('upload_preset', preset ?? settings.IMAGE_UPLOAD_PRESET);
  form.set('folder', folder);
  const response = await fetch(settings.IMAGE_UPLOAD_URL, { method: 'POST', body: form });
  expect(response.headers.get('access-control-allow-origin')).toBe('*');
  return { status: response.status, reply: await response.json() };
}

test('a photo comes back from the address that its upload answers, at any size', async () => {
  for (const file of [dataAddress(PHOTO), new File([PHOTO], 'photo.jpg')]) {
    const { secure_url: address, public_id: id } = (await upload(file)).reply;
    expect(id).toMatch(/^job_photos\//);
    const small = address.replace('/upload/', '/upload/w_400,c_limit,q_auto:eco,f_auto/');
    for (const size of [address, small]) {
      const response = await fetch(size);
      expect(response.headers.get('content-type')).toBe('image/jpeg');
      expect(Buffer.from(await response.arrayBuffer())).toEqual(PHOTO);
    }
    const gallery = `${backend.address}/job-photos?job=INV-1&b=${encodeURIComponent(`${id}|no/pe`)}`;
    expect((await (await fetch(gallery)).text()).match(/<img/g)).toHaveLength(1);
  }
});

test('takes only the files that a folder is for, whatever an upload calls them', async () => {
  const script = Buffer.from('<svg onload="alert(1)">');
  const pdf = dataAddress(Buffer.from('%PDF-1.3'), 'application/pdf');
  const large = Buffer.concat([PHOTO, Buffer.alloc(25 * 1024 * 1024)]);
  expect((await upload(pdf, 'receipts')).reply.secure_url).toMatch(/\.pdf$/);
  for (const refused of [
    upload(dataAddress(script)),
    upload(dataAddress(script, 'image/svg+xml')),
    upload('https://example.com/photo.jpg'),
    upload(pdf),
    upload(new File([large], 'photo.jpg')),
    upload(dataAddress(PHOTO), '../secrets'),
    upload(dataAddress(PHOTO), 'toString'),
    upload(dataAddress(PHOTO), 'job_photos', 'guess'),
  ]) {
    expect(await refused).toEqual({
      status: 400,
      reply: { error: { message: expect.any(String) } },
    });
  }
});
