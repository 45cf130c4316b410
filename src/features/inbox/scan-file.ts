/** An uploaded work order as the AI takes it. */
import type { AiBlock } from '#services/ai';
import { dataAddress } from '#services/data-address';
import { _downscaleImage, imageType } from '#services/downscale-image';

const PDF = 'application/pdf';
const LONGEST_EDGE = 1600;
const QUALITY = 0.8;

/**
 * Either sign is enough: a file named "order.PDF" counts even when the browser gives it no type.
 */
export function isPdf({ type, name }: File): boolean {
  return type === PDF || /\.pdf$/i.test(name);
}

export async function scanBlock(file: File): Promise<AiBlock> {
  const address = await dataAddress(file).catch(() => '');
  // Keeps what follows the comma of the data address. A failed reading gives '', where indexOf is
  // -1 and the slice starts at 0, so it ends in the same error as an empty file.
  const bytes = address.slice(address.indexOf(',') + 1);
  if (!bytes) throw new Error('This file can’t be opened');
  if (isPdf(file)) {
    return { type: 'document', source: { type: 'base64', media_type: PDF, data: bytes } };
  }
  const data = await _downscaleImage(bytes, LONGEST_EDGE, QUALITY, file.type || undefined);
  const type = imageType(data);
  if (!type) throw new Error('This kind of picture can’t be read. Try a screenshot of it');
  return { type: 'image', source: { type: 'base64', media_type: type, data } };
}
