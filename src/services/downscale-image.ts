/** The kinds of image that the AI takes, by how their Base64 text begins. */
const TAKEN = [
  ['/9j/', 'image/jpeg'],
  ['iVBORw0KGgo', 'image/png'],
  ['R0lGOD', 'image/gif'],
  ['UklGR', 'image/webp'],
] as const;

/** What an image is, whatever its name says; undefined for a kind that the AI doesn't take. */
export function imageType(data: string): string | undefined {
  return TAKEN.find(([beginning]) => data.startsWith(beginning))?.[1];
}

/**
 * Shrinks an image before it is sent to the AI, and makes a JPEG of a kind that it doesn't take; raw
 * base64 in and out. Whatever goes wrong, the image comes back as it was given.
 */
export async function _downscaleImage(
  data: string,
  maxEdge = 1600,
  quality = 0.8,
  type = 'image/jpeg',
): Promise<string> {
  try {
    const image = new Image();
    image.src = `data:${type};base64,${data}`;
    await image.decode();
    const { naturalWidth: width, naturalHeight: height } = image;
    const scale = Math.min(1, maxEdge / Math.max(width, height));
    if (!width || !height || (scale === 1 && imageType(data))) return data;

    const canvas = document.createElement('canvas');
    canvas.width = Math.round(width * scale);
    canvas.height = Math.round(height * scale);
    const context = canvas.getContext('2d');
    if (!context) return data;
    // JPEG has no transparency: a screenshot's clear background would turn black.
    context.fillStyle = 'white';
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL('image/jpeg', quality).split(',')[1] || data;
  } catch {
    return data;
  }
}
