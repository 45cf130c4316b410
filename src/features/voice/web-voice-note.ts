import { readText, writeText } from '#data/storage';
import { coachMark } from '#features/coach/coach-marks';
import { IS_WEB_APP } from '#platform/browser-adapter';

const NOTED_KEY = 'vlm_web_voice_note';

/** Says once on a device what voice can and can't do on a computer. */
export function webVoiceNote(): void {
  if (!IS_WEB_APP || readText(NOTED_KEY) === '1') return;
  writeText(NOTED_KEY, '1');
  coachMark(
    'web_voice',
    'On a computer, tap the mic and talk exactly as you would on your phone — Kestravon still reads the job back to you. Two things are phone-only: saying “Hey Kestravon” to wake it, and answering “yes” out loud. Tap Save or Send to confirm instead.',
  );
}
