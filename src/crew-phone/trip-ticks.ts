/** Which of today's drives have been logged. */
import { todayStr } from '#core/days';
import { isObject } from '#core/text';
import { _empLoad, _empSave, EMP_K } from './phone-store';

function _empKmDone(): Readonly<Record<string, unknown>> {
  const ticks = _empLoad(EMP_K.kmdone);
  return isObject(ticks) ? ticks : {};
}

export function tickTrip(jobId: string): void {
  _empKmTick(`km_${jobId}_${todayStr()}`);
}

export function tickHomeTrip(): void {
  _empKmTick(`home_${todayStr()}`);
}

export function isTripTicked(jobId: string): boolean {
  return !!_empKmDone()[`km_${jobId}_${todayStr()}`];
}

export function isHomeTripTicked(): boolean {
  return !!_empKmDone()[`home_${todayStr()}`];
}

/** Those of earlier days go. */
function _empKmTick(tick: string): void {
  const ticks = { ..._empKmDone(), [tick]: 1 };
  const ofToday = Object.entries(ticks).filter(([key]) => key.endsWith(todayStr()));
  _empSave(EMP_K.kmdone, Object.fromEntries(ofToday));
}
