/*
 * Stands in for the screen, speech and listening, and keeps what they were given in variables that
 * all the helpers here share. `enter` must come first in a test, as it clears these and queues the
 * answers. The dialogue then takes one answer for each time it listens, and the test reads the
 * words and markup or taps a button.
 */
import { nothing } from 'lit-html';
import { dropPending, nextTake, voice } from '#features/voice/voice-session';
import { wakeWord } from '#features/voice/wake-word';

/**
 * The voice screen without a page, and somebody who answers: for tests of what dialogues say, show
 * and do. Each name is what a module is mocked with.
 */

const shownIn = new Map<string, unknown>();
let spoken: string[] = [];
let answers: string[] = [];
let canHear = true;

export const paintModule = {
  element: () => ({ classList: { toggle() {} }, scrollIntoView() {} }),
  control: () => ({}),
  paint: (place: string, content: unknown) => void shownIn.set(place, content),
  repeat: <T>(items: readonly T[], _key: unknown, template: (item: T) => unknown) =>
    items.map(template),
};

export const speechModule = {
  _voiceSpeak: async (text: string) => void spoken.push(text),
  _voiceTtsStop() {},
};

/**
 * `canHear` is read at each call, so `enter` can change it long after the module was mocked.
 */
export const recogniserModule = {
  _voiceCanHearAnswers: () => canHear,
  _srPlugin: () => null,
  _srStopSafe: async () => {},
};

export const listeningModule = {
  async _voiceListenMatch(_: number, judge: (heard: string, all: string) => unknown) {
    const { a, b } = voice._voiceToken ?? { a: '', b: '' };
    // The token is looked up only when the answer is due, because a test can't know it beforehand:
    // with a "red" and b "fox", "yes TOKEN" is heard as "yes red fox". Once the answers run out,
    // silence gives a null verdict.
    const heard = (answers.shift() ?? '').replace('TOKEN', `${a} ${b}`);
    return { verdict: (heard && judge(heard, heard)) || null, heard };
  },
  async stopListening() {},
};

/** A new take. Null is a device that can't hear answers. */
export function enter(said: readonly string[] | null = null): void {
  nextTake();
  dropPending();
  voice._voiceState = 'idle';
  wakeWord._wakeEnabled = false;
  shownIn.clear();
  spoken = [];
  // A copy, because listening removes answers from the front.
  answers = [...(said ?? [])];
  canHear = said !== null;
}

export function lastWords(): string {
  return spoken.at(-1) ?? '';
}

export function allWords(): readonly string[] {
  return spoken;
}

/** What is to be read in a part of the screen. */
export function shown(place = 'voice-result'): string {
  return markupOf(shownIn.get(place), [])
    .replace(/<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
}

export function tap(button: string): void {
  const handlers: (() => void)[] = [];
  const markup = markupOf(shownIn.get('voice-result'), handlers);
  // A handler's number in the markup is its index in `handlers`. The `s` flag lets a button's
  // content run over several lines.
  for (const [, handler, content] of markup.matchAll(/@click=#(\d+)#[^>]*>(.*?)<\/button>/gs)) {
    if (!content!.replace(/<[^>]*>/g, ' ').includes(button)) continue;
    // Called without an event, so a handler that reads one can't be tapped this way.
    handlers[Number(handler)]!();
    return;
  }
  throw new Error(`There is no button “${button}” in: ${shown()}`);
}

function markupOf(content: unknown, handlers: (() => void)[]): string {
  if (content === nothing || content === undefined || content === false) return '';
  if (Array.isArray(content)) return content.map((part) => markupOf(part, handlers)).join('');
  // `push` returns the new length, so the first handler is written as #0#.
  if (typeof content === 'function') return `#${handlers.push(content as () => void) - 1}#`;
  if (typeof content !== 'object' || !content || !('strings' in content)) return String(content);
  const { strings, values } = content as { strings: readonly string[]; values: unknown[] };
  // A template has one string more than it has values; the last lookup is undefined and adds
  // nothing.
  return strings.map((text, at) => text + markupOf(values[at], handlers)).join('');
}
