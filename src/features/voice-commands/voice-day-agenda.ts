/*
 * Answers what is on for a day. _voiceDayAgenda resolves the day and gathers its items, then ends
 * the take with a card and a spoken sentence. An empty day offers to book a job or to open the
 * week instead.
 */
import { addDays, fmtDate, todayStr } from '#core/days';
import { isFinished } from '#core/job-statuses';
import { capitalised, counted } from '#core/text';
import { newJob } from '#features/jobs/job-form';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _voiceShowTranscript } from '#features/voice/voice-panel';
import { nothing, type Paintable } from '#ui/paint';
import { badgeCls } from '#ui/status-look';
import { show } from '#ui/tabs';
import {
  _voiceAgendaItemsForDay,
  _voiceResolveAgendaDay,
  type AgendaItem,
  itemRow,
  spokenItem,
} from './voice-day-items';
import { badge, voiceList } from './voice-list';
import { endTake, leaveVoice, outcomeCard } from './voice-outcome';

/** How many are read out; the card lists them all. */
const READ_OUT = 4;

/** Says what is on for a day. */
export function _voiceDayAgenda({ dayContext }: VoiceFields, transcript: string): void {
  const day = _voiceResolveAgendaDay(dayContext);
  const items = _voiceAgendaItemsForDay(day);
  const count = items.length;
  const word = dayWord(day);
  _voiceShowTranscript(transcript);
  // The spoken sentence needs its own grammar: “Nothing booked today.” but “Nothing booked for
  // tomorrow.”
  if (!count) {
    endTake(
      {
        outcome: 'agenda-empty',
        status: `Nothing on ${word}`,
        spoken: `Nothing booked ${word === 'today' ? word : `for ${word}`}.`,
      },
      outcomeCard(
        `Nothing on ${word}`,
        ['Nothing booked in.'],
        [
          { label: 'Book a job', press: () => leaveVoice(newJob), look: 'gold' },
          { label: 'View the week', press: () => leaveVoice(() => show('week')) },
        ],
      ),
    );
    return;
  }
  // Takes the first items in the day's order. With 6 items four are named, followed by “, and 2
  // more”; with 4 or fewer nothing is added.
  const named = items.slice(0, READ_OUT).map((item) => spokenItem(item));
  const more = count > READ_OUT ? `, and ${count - READ_OUT} more` : '';
  endTake(
    {
      outcome: 'agenda',
      did: `agenda:${count}`,
      status: `${count} on ${word}`,
      spoken: `You’ve got ${count} on ${word}. ${named.join(', ')}${more}.`,
    },
    voiceList(
      `${capitalised(word)} — ${counted(count, 'thing')} on`,
      items.map((item) => itemRow(item, statusBadge(item), item.time || '—')),
    ),
  );
}

/**
 * Gives a word that fits in the middle of a sentence; the card's title capitalises it.
 */
function dayWord(day: string): string {
  if (day === todayStr()) return 'today';
  return day === addDays(todayStr(), 1) ? 'tomorrow' : fmtDate(day);
}

/**
 * Visits and trips carry no status and so get no badge, and neither does a job that isn't
 * finished.
 */
function statusBadge({ status }: AgendaItem): Paintable {
  return status && isFinished({ status }) ? badge(status.toUpperCase(), badgeCls(status)) : nothing;
}
