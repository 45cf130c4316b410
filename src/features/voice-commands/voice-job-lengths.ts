import { durToMins } from '#core/days';
import { JOB_DURATIONS } from '#features/jobs/job-record';

/** How long work takes: from what was said to the lengths that the forms offer, and back into words. */

export const _VOICE_DUR_SPOKEN: Readonly<Record<string, string>> = {
  '30 min': 'half an hour',
  '1 hr': 'an hour',
  '1.5 hr': 'an hour and a half',
  '2 hr': 'two hours',
  '2.5 hr': 'two and a half hours',
  '3 hr': 'three hours',
  '3.5 hr': 'three and a half hours',
  '4 hr': 'four hours',
  '5 hr': 'five hours',
  '6 hr': 'six hours',
  '7 hr': 'seven hours',
  '8 hr': 'a full day',
} satisfies Record<(typeof JOB_DURATIONS)[number], string>;

const USUAL_LENGTH = '1 hr';
/** "About two" means hours: nobody books two minutes. */
const MOST_BARE_HOURS = 12;

/** The nearest length on offer, the shorter of two as near; null when none was said. */
export function _voiceDurationLabel(said: number | string | null | undefined): string | null {
  const minutes = minutesOf(said);
  if (!(minutes > 0)) return null;
  const distance = (label: string) => Math.abs(durToMins(label) - minutes);
  return JOB_DURATIONS.reduce<string>(
    (best, label) => (distance(label) < distance(best) ? label : best),
    JOB_DURATIONS[0],
  );
}

function minutesOf(said: number | string | null | undefined): number {
  const text = String(said ?? '').toLowerCase();
  const number = typeof said === 'number' ? said : Number(/\d+(?:\.\d+)?|\.\d+/.exec(text)?.[0]);
  if (/hour|hr/.test(text)) return number * 60;
  return text.includes('min') || number > MOST_BARE_HOURS ? number : number * 60;
}

/** The usual length goes without saying. */
export function _voiceDurWorthSaying(label: string | undefined): label is string {
  return Boolean(label) && label !== USUAL_LENGTH;
}
