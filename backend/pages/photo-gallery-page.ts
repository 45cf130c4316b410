import { markup } from '#core/markup';
import type { Backend } from '../backend';
import { findImages, type HostedImage, imageBytes, imagePath } from '../images/image-host';
import { type ZippedFile, zipFile } from '../images/zip-file';
import { sitePage } from './site-page';

/** The parts of a gallery by the key under which its address lists the photos. */
const PARTS = { b: 'Before', a: 'After', g: 'Photos' };

/** The photos of a job, for the customer who gets the link with a quote or an invoice. */
export async function photoGallery(backend: Backend, request: Request): Promise<Response> {
  const { search, searchParams } = new URL(request.url);
  const parts = (await galleryParts(backend, searchParams)).filter(
    ({ photos }) => photos.length > 0,
  );
  const about = [searchParams.get('job'), searchParams.get('name')].filter((text) => !!text);
  return sitePage(
    'Job photos',
    markup`<p class="about">${about.join(' · ')}</p>
      ${
        parts.length > 0
          ? markup`<p><a href="/job-photos.zip${search}">Download all photos</a></p>`
          : markup`<p>These photos are no longer available.</p>`
      }
      ${parts.map(
        ({ title, photos }) =>
          markup`<h2>${title}</h2>
            <div class="photos">
              ${photos.map(
                ({ id }, index) =>
                  markup`<a href="${imagePath(id, 'q_auto:good,f_auto')}">
                    <img
                      src="${imagePath(id, 'w_1280,c_limit,q_auto:good,f_auto')}"
                      alt="${title} ${index + 1}"
                      loading="lazy"
                    />
                  </a>`,
              )}
            </div>`,
      )}`,
  );
}

export async function photoArchive(backend: Backend, request: Request): Promise<Response> {
  const parts = await galleryParts(backend, new URL(request.url).searchParams);
  const files: ZippedFile[] = [];
  for (const { title, photos } of parts) {
    for (const [index, { id, type }] of photos.entries()) {
      const name = `${title} ${index + 1}.${type.replace('image/', '')}`;
      files.push({ name, bytes: await imageBytes(backend, id) });
    }
  }
  return new Response(zipFile(files), {
    headers: {
      'Content-Type': 'application/zip',
      'Content-Disposition': 'attachment; filename="job-photos.zip"',
    },
  });
}

async function galleryParts(
  backend: Backend,
  parameters: URLSearchParams,
): Promise<{ title: string; photos: HostedImage[] }[]> {
  return Promise.all(
    Object.entries(PARTS).map(async ([key, title]) => {
      // Each once: a short address must not pack one photo a thousand times.
      const ids = [...new Set(parameters.get(key)?.split('|'))];
      const found = new Map((await findImages(backend, ids)).map((photo) => [photo.id, photo]));
      return { title, photos: ids.flatMap((id) => found.get(id) ?? []) };
    }),
  );
}
