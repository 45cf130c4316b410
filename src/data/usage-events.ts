import { SETTINGS } from '#platform/build-settings';
import { sbFetch, sbHeaders } from './backend-client';
import { _isDemoMode, SB_ENABLED } from './mode';
import { sbUser } from './session';

/**
 * Sends one analytics row; nothing waits for it and every failure is swallowed.
 * Labels never carry names, amounts or anything else of the business.
 */
export function logEvent(name: string, label?: string): void {
  const person = sbUser();
  if (_isDemoMode || !SB_ENABLED || !person) return;
  sbFetch(`${SETTINGS.SB_URL}/rest/v1/vlm_events`, {
    method: 'POST',
    headers: { ...sbHeaders(), Prefer: 'return=minimal' },
    body: JSON.stringify({
      user_id: person,
      event: name,
      label: label ?? null,
      ts: new Date().toISOString(),
    }),
  }).catch(() => {});
}
