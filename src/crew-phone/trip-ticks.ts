/** Which of today's drives have been logged. */
import { todayStr } from '#core/days';
import { parseObject } from '#core/text';
import { readText } from '#data/storage';
import { _empSave, EMP_K } from './phone-store';

function _empKmDone(): Readonly<Record<string, unknown>> {
  return parseObject(readText(EMP_K.kmdone)) ?? {};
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
