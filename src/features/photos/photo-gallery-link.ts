import type { Photo } from '#core/types';
import { SETTINGS } from '#platform/build-settings';

/** The customer's page with the photos of a job or document; null while none is uploaded. */
export function generatePhotoGalleryLink(record: {
  id?: string;
  number?: string;
  customerName?: string;
  photos?: readonly Photo[];
}): string | null {
  const groups = { b: [] as string[], a: [] as string[], g: [] as string[] };
  for (const { label, publicId } of record.photos ?? []) {
    const group = label === 'before' ? groups.b : label === 'after' ? groups.a : groups.g;
    if (publicId) group.push(publicId);
  }
  if (!Object.values(groups).some((ids) => ids.length)) return null;
  const query = new URLSearchParams({ job: record.number || record.id || '' });
  if (record.customerName) query.set('name', record.customerName);
  for (const [key, ids] of Object.entries(groups)) if (ids.length) query.set(key, ids.join('|'));
  // Not every reader of a query takes '+' for a blank.
  return `${SETTINGS.SITE_URL}/job-photos?${query.toString().replaceAll('+', '%20')}`;
}
