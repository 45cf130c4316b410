/** Papers that people pick on their device, and how the AI takes them. */
import type { AiBlock } from './ai';
import { dataAddress } from './data-address';
import { _downscaleImage, imageType } from './downscale-image';

const PDF = 'application/pdf';
const LONGEST_EDGE = 1600;
const QUALITY = 0.8;

export interface ScannedFile {
  /** The bytes as Base64 text. */
  data: string;
  type: string;
}

export function isPdf({ type, name = '' }: { type: string; name?: string }): boolean {
  return type === PDF || /\.pdf$/i.test(name);
}

/** Fails for a file that is empty, can't be read or is neither a picture nor a PDF. */
export async function openFile(file: File): Promise<ScannedFile> {
  const address = await dataAddress(file).catch(() => '');
  const data = address.slice(address.indexOf(',') + 1);
  // Not every device says what a picture is.
  const isPaper = isPdf(file) || !file.type || file.type.startsWith('image/');
  if (!data || !isPaper) throw new Error('This file can’t be opened');
  return { data, type: isPdf(file) ? PDF : file.type || 'image/jpeg' };
}

/** Fails for pictures of a kind that neither the AI nor this device knows. */
export async function scanBlock({ data, type }: ScannedFile): Promise<AiBlock> {
  if (type === PDF) {
    return { type: 'document', source: { type: 'base64', media_type: PDF, data } };
  }
  const small = await _downscaleImage(data, LONGEST_EDGE, QUALITY, type);
  const media_type = imageType(small);
  if (!media_type) throw new Error('This kind of picture can’t be read. Try a screenshot of it');
  return { type: 'image', source: { type: 'base64', media_type, data: small } };
}
