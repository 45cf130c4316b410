import { _isDemoMode } from '#data/mode';
import { uidKey } from '#data/session';

/** Tells whose records the page shows. It stays the same when a session ends and is renewed. */
export function businessOnShow(): string {
  return _isDemoMode ? 'demo' : uidKey('business');
}
