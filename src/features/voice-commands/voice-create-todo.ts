/*
 * Saves a spoken to-do straight away, with no confirming step, and tells by voice and card whether
 * it will come as a reminder. It counts as a reminder only with both a date and a time; without
 * any text the take is given up and nothing is stored.
 */
import { fmtTime, todayStr } from '#core/days';
import { freshId } from '#core/records';
import { put } from '#data/records';
import { todoDateLabel } from '#features/todos/todo-order';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _voiceShowTranscript } from '#features/voice/voice-panel';
import { html } from '#ui/paint';
import { endTake, giveUp, outcomeCard } from './voice-outcome';
import { _voiceSpokenWhen, dayOf, nextDayWith, timeOf } from './voice-times';

export function _voiceCreateTodo(fields: VoiceFields, transcript: string): void {
  const { text } = fields;
  if (!text) {
    return giveUp(
      { outcome: 'todo-notext', status: 'Didn’t catch the reminder' },
      transcript,
      'I heard a reminder but not what it’s for — tap the mic and say it again, e.g. “set a reminder for tomorrow 7am to pick up concrete”.',
    );
  }
  // Empty strings stand for a missing time or day. A time without a day, or with today's, gets its
  // date from nextDayWith; a later day is kept as said, and a day without a time stays as it is.
  const time = timeOf(fields.time) ?? '';
  const day = dayOf(fields.date) ?? '';
  // A reminder for a time that is over never comes.
  const date = time && (!day || day === todayStr()) ? nextDayWith(time) : day;
  put('todos', { id: freshId('td_'), text, date, time, jobId: '', done: false, ts: Date.now() });

  const isReminder = date !== '' && time !== '';
  _voiceShowTranscript(transcript);
  endTake(
    {
      outcome: 'saved-todo',
      did: `todo:${date || 'nodate'}${time && ` ${time}`}`,
      status: 'To-do saved — tap the mic for the next one',
      spoken: isReminder ? `Reminder set for ${_voiceSpokenWhen(date, time)}` : 'To-do added.',
    },
    outcomeCard(isReminder ? 'Reminder set ✓' : 'To-do added ✓', [
      html`<b>${text}</b>`,
      whenLine(date, time),
      isReminder ? html`<span class="soft">You’ll get a reminder then.</span>` : '',
    ]),
  );
}

/**
 * Says why no reminder will come where the date or the time is missing.
 */
function whenLine(date: string, time: string): string {
  if (!date) return 'No date set — add one in To-Dos for a reminder';
  const day = todoDateLabel(date);
  return time ? `${day} at ${fmtTime(time)}` : `${day} (no time — no reminder)`;
}
