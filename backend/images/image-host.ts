import { newToken } from '../auth/secret-tokens';
import type { Backend } from '../backend';
import type { Query } from '../database/database';
import { Refusal } from '../refusal';

const LARGEST_FILE = 25 * 1024 * 1024;

/**
 * Each folder with the files it takes: receipts and invoices may be PDF files. `named_images` of
 * `backend/schema.sql` finds them in the records.
 */
const FOLDERS: Record<string, RegExp> = {
  job_photos: /^image/,
  doc_photos: /^image/,
  receipts: /^image|pdf$/,
  rail_invoices: /pdf$/,
};

/** Files are known by how they start, never by what an upload says about itself. */
const TYPES = [
  { type: 'image/jpeg', ending: 'jpg', start: /^\xff\xd8\xff/ },
  { type: 'image/png', ending: 'png', start: /^\x89PNG/ },
  { type: 'image/webp', ending: 'webp', start: /^RIFF.{4}WEBP/s },
  { type: 'image/gif', ending: 'gif', start: /^GIF8/ },
  { type: 'image/heic', ending: 'heic', start: /^.{4}ftyp(?:hei[cx]|mif1)/s },
  { type: 'application/pdf', ending: 'pdf', start: /^%PDF-/ },
];

export interface HostedImage {
  /** The folder and the image's own name, as the app keeps it: `job_photos/x7…`. */
  id: string;
  type: string;
}

/** Everything below /images/: uploads, and the files at whatever size an address asks for. */
export async function answerImages(
  backend: Backend,
  request: Request,
  path: string,
): Promise<Response> {
  if (request.method === 'POST' && /^v1_1\/\w+\/(?:image|raw)\/upload$/.test(path)) {
    return upload(backend, request);
  }
  // A transformation may stand before the version: this host keeps one size and answers with it.
  const id = /^upload\/(?:[^/]+\/)?v1\/(\w+\/[\w-]+)(?:\.\w+)?$/.exec(path)?.[1];
  const [image] = id ? await findImages(backend, [id]) : [];
  if (!image) return new Response(null, { status: 404 });
  return new Response(await imageBytes(backend, image.id), {
    headers: {
      'Content-Type': image.type,
      'Cache-Control': 'public, max-age=31536000, immutable',
      'X-Content-Type-Options': 'nosniff',
    },
  });
}

async function upload(backend: Backend, request: Request): Promise<Response> {
  const form = await request.formData().catch(() => new FormData());
  if (form.get('upload_preset') !== backend.settings.uploadPreset) {
    throw refusal('Upload preset not found');
  }
  const bytes = await readFile(form.get('file'));
  if (bytes.length > LARGEST_FILE) throw refusal('The file is too large');
  const start = bytes.toString('latin1', 0, 12);
  const found = TYPES.find((type) => type.start.test(start));
  const folder = String(form.get('folder') ?? 'job_photos');
  if (!Object.hasOwn(FOLDERS, folder)) throw refusal('Unknown folder');
  if (!found || !FOLDERS[folder]!.test(found.type)) throw refusal('Invalid image file');
  const id = `${folder}/${newToken()}`;
  await backend.database.query('insert into outside.images (id, type, bytes) values ($1, $2, $3)', [
    id,
    found.type,
    bytes,
  ]);
  return Response.json({
    public_id: id,
    secure_url: `${backend.address}/images/upload/v1/${id}.${found.ending}`,
  });
}

/** A form's file: as such, or as the text of a data address. */
async function readFile(file: string | File | null): Promise<Buffer> {
  if (file instanceof File) return Buffer.from(await file.arrayBuffer());
  return Buffer.from(/^data:[^,]*;base64,(.*)$/s.exec(file ?? '')?.[1] ?? '', 'base64');
}

/** Where the image host has a file, in the size that the transformation asks for. */
export function imagePath(id: string, transformation: string): string {
  return `/images/upload/${transformation}/v1/${id}`;
}

/** Those of the images that the host has, in no order. */
export async function findImages(backend: Backend, ids: string[]): Promise<HostedImage[]> {
  return backend.database.query<HostedImage>(
    'select id, type from outside.images where id = any ($1)',
    [ids],
  );
}

export async function imageBytes(backend: Backend, id: string): Promise<Uint8Array<ArrayBuffer>> {
  const [image] = await backend.database.query<{ bytes: Uint8Array<ArrayBuffer> }>(
    'select bytes from outside.images where id = $1',
    [id],
  );
  return image!.bytes;
}

/**
 * Erases the images that only this business names. Whoever has been sent a photo knows its name and could
 * note it in a business of their own.
 */
export async function eraseImagesOf(query: Query, business: string): Promise<void> {
  const images = await query<{ id: string }>(
    `select distinct unnest(private.named_images(payload)) as id from vlm_records where user_id = $1`,
    [business],
  );
  await query(
    `delete from outside.images where id = any ($2) and id not in (
       select unnest(private.named_images(payload)) from vlm_records
       where private.named_images(payload) && $2 and user_id <> $1
     )`,
    [business, images.map(({ id }) => id)],
  );
}

function refusal(message: string): Refusal {
  return new Refusal(400, { error: { message } });
}
