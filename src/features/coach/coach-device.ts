/** Tells this device from a person's others. The platform's own id for it never leaves the device. */
import { readText, writeText } from '#data/storage';
import { plugin } from '#platform/browser-adapter';

/** Stands in where the platform has no id; it survives logout and account switches. */
const COACH_DEVICE_FALLBACK_KEY = 'vlm_hint_device_v1';

const SALT = 'tolvaring-marks-v8|';

/** The hashed id of this device. */
export async function _coachResolveDevice(): Promise<string> {
  return _coachHashDeviceId(await _coachRawDeviceId());
}

async function _coachRawDeviceId(): Promise<string> {
  const answer = await plugin('Device')
    ?.getId()
    .catch(() => undefined);
  return answer?.identifier || _coachFallbackDeviceId();
}

function _coachFallbackDeviceId(): string {
  const stored = readText(COACH_DEVICE_FALLBACK_KEY);
  if (stored) return stored;
  const id = newInstallId();
  writeText(COACH_DEVICE_FALLBACK_KEY, id);
  return id;
}

/** Browsers make UUIDs only for pages that came over a secure connection. */
function newInstallId(): string {
  const digits = () => Math.random().toString(36).slice(2);
  return crypto.randomUUID?.() ?? `install_${Date.now()}_${digits()}${digits()}`;
}

export async function _coachHashDeviceId(id: string): Promise<string> {
  const text = SALT + id;
  const digest = await crypto.subtle
    ?.digest('SHA-256', new TextEncoder().encode(text))
    .catch(() => undefined);
  if (!digest) return `h_${_coachWeakHash(text)}`;
  const bytes = Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0'));
  return `h_${bytes.join('')}`;
}

/** Two 32-bit hashes in one pass, for where there is no SHA-256. */
export function _coachWeakHash(text: string): string {
  let [one, other] = [0x811c9dc5, 0x85ebca6b];
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at);
    one = Math.imul(one ^ unit, 0x01000193);
    other = Math.imul(other ^ unit, 0xc2b2ae35);
  }
  return [one, other].map((hash) => (hash >>> 0).toString(16).padStart(8, '0')).join('');
}
