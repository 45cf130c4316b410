import { SETTINGS } from '#platform/build-settings';

/** What the image host makes of a stored photo, by use; it never enlarges one. */
const PRESETS = {
  thumb: 'w_400,c_limit,q_auto:eco,f_auto',
  job: 'w_1280,c_limit,q_auto:good,f_auto',
  receipt: 'w_1600,c_limit,q_auto:good,f_auto',
  full: 'q_auto:good,f_auto',
};
const DEFAULT_PRESET = 'q_auto,f_auto';

const UPLOAD = '/upload/';
/** The path segment after `/upload/` asks for a copy already. */
const HAS_PRESET = /^(?:[^/]*,)?[whqfce]_/;

/** The address of a smaller copy of a photo; an address that isn't the image host's stays as it is. */
export function cldUrl(url: string | undefined, mode?: keyof typeof PRESETS): string {
  if (!url) return '';
  // Records of older versions may hold something else than text here.
  if (typeof url !== 'string' || !url.includes(SETTINGS.IMAGE_DELIVERY_HOST)) return url;
  const [before, ...after] = url.split(UPLOAD);
  const photo = after.join(UPLOAD);
  if (!photo || HAS_PRESET.test(photo)) return url;
  return `${before}${UPLOAD}${mode ? PRESETS[mode] : DEFAULT_PRESET}/${photo}`;
}

/** The address of the photo itself, for that of one of its smaller copies. */
export function originalUrl(url: string): string {
  const copy = Object.values(PRESETS).find((preset) => url.includes(`${UPLOAD}${preset}/`));
  return copy ? url.replace(`${copy}/`, '') : url;
}
