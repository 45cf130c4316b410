/** Short titles for work that orders describe in sentences: an action and an item. */
import { spaced } from '#core/text';
import type { WorkOrderPrefill } from '#core/work-order';
import { firstSaid } from './forwarded-mail';

const PLACEHOLDERS = /^(?:n\/a|na|nil|none|unknown|work|job|details?|description)$/i;
const LONGEST_TITLE = 4;

/** Of several in one text the first row here counts, not the first in the text. */
const ACTIONS = [
  ['Replace', 'replac(?:e|es|ed|ing)'],
  ['Repair', 'repair(?:s|ed|ing)?'],
  ['Install', 'install(?:s|ed|ing)?'],
  ['Remove', 'remov(?:e|es|ed|ing)'],
  ['Clean', 'clean(?:s|ed|ing)?'],
  ['Paint', 'paint(?:s|ed|ing)?'],
  ['Service', 'servic(?:e|es|ed|ing)'],
  ['Inspect', 'inspect(?:s|ed|ing)?'],
  ['Fix', 'fix(?:es|ed|ing)?'],
  ['Restore', 'restor(?:e|es|ed|ing)'],
  ['Reseal', 'reseal(?:s|ed|ing)?'],
  ['Adjust', 'adjust(?:s|ed|ing)?'],
  ['Clear', 'clear(?:s|ed|ing)?'],
  ['Connect', 'connect(?:s|ed|ing)?'],
  ['Supply', 'suppl(?:y|ies|ied|ying)'],
  ['Patch', 'patch(?:es|ed|ing)?'],
  ['Test', 'test(?:s|ed|ing)?'],
] as const;

/** The longer ones stand before those that they contain. */
const ITEMS = [
  ['Hot Water System', 'hot water system'],
  ['Air Conditioner', 'air condition(?:er|ing)'],
  ['Smoke Alarm', 'smoke alarms?'],
  ['Ceiling Fan', 'ceiling fans?'],
  ['Power Point', 'power ?points?'],
  ['Shower Screen', 'shower screens?'],
  ['Garage Door', 'garage doors?'],
  ['Roller Door', 'roller doors?'],
  ['Sliding Door', 'sliding doors?'],
  ['Security Door', 'security doors?'],
  ['Screen Door', 'screen doors?'],
  ['Security Camera', 'security cameras?'],
  ['Window Frame', 'window frames?'],
  ['Blinds', 'blinds?'],
  ['Curtains', 'curtains?'],
  ['Ceiling', 'ceilings?'],
  ['Roof', 'roofs?'],
  ['Gutter', 'gutters?'],
  ['Downpipe', 'downpipes?'],
  ['Toilet', 'toilets?'],
  ['Tap', 'taps?'],
  ['Shower', 'showers?'],
  ['Sink', 'sinks?'],
  ['Door', 'doors?'],
  ['Window', 'windows?'],
  ['Fence', 'fences?'],
  ['Gate', 'gates?'],
  ['Lock', 'locks?'],
  ['Tiles', 'tiles?'],
  ['Flooring', 'flooring'],
  ['Carpet', 'carpets?'],
  ['Wall', 'walls?'],
  ['Deck', 'decks?'],
  ['Stairs', 'stairs?'],
  ['Light', 'lights?'],
  ['Oven', 'ovens?'],
  ['Cooktop', 'cooktops?'],
  ['Dishwasher', 'dishwashers?'],
  ['Rubbish', 'rubbish'],
  ['Garden', 'gardens?'],
  ['Lawn', 'lawns?'],
] as const;

const ANY_ITEM = ITEMS.map(([, forms]) => forms).join('|');
/** A toilet door is a door. */
const ITEM = new RegExp(String.raw`\b(?:${ANY_ITEM})\b(?! (?:${ANY_ITEM})\b)`, 'i');
/** What follows says where or when: a shelf on the wall is no wall, nor is one "installed on the wall". */
const ASIDE =
  /(?:(?<=\S )(?:and|or|but|for|to(?! (?:the|my|our|get|have)\b))|(?<=\S |^ )(?:in|on|at|by|from|with|under|behind|beside|next to|near|above|over|before|after|when))\b.*/i;
/** "The tap drips, can you fix it?", "The tap needs fixing before Friday" */
const SAID_BEFORE =
  /^\W*(?:$|(?:it|them|this|that|too|as well|please|asap|soon|by|before|in|on|at)\b)/i;

const ANY_ACTION = ACTIONS.map(([, forms]) => forms).join('|');
/** "Thanks for fixing the tap last week", but not "Thanks in advance for fixing the tap" */
const THANKS = new RegExp(
  String.raw`\b(?:thanks?|cheers)(?: (?!in )\w+){0,3}? for (?:${ANY_ACTION}|coming|doing|mowing)\b.*?` +
    String.raw`(?=[,;:]|\b(?:but|can|could|would|please)\b|$)`,
  'i',
);

/** A sentence without the work that a returning customer gives thanks for. */
export function withoutDone(sentence: string): string {
  return sentence.replace(THANKS, '');
}

/** "Fix Tap" for "Fix", where one of the sentences says what is to be fixed. */
export function withItem(title: string, sentences: readonly string[]): string {
  const forms = ACTIONS.find(([action]) => action === title)?.[1];
  if (!forms) return title;
  const pattern = new RegExp(String.raw`^(.*?)\b(?:${forms})\b([^,;:]*)`, 'i');
  const item = firstSaid(sentences, (sentence) => {
    const [, before = '', after = ''] = pattern.exec(sentence) ?? [];
    const named = SAID_BEFORE.test(after) ? before.split(/[,;:]/).toReversed() : [];
    return firstSaid([after, ...named], itemIn);
  });
  return spaced(title, item);
}

function itemIn(phrase: string): string {
  const item = ITEM.exec(phrase.replace(ASIDE, ''))?.[0] ?? '';
  return item && firstIn(item, ITEMS);
}

/** A title of at most four words; '' when neither text says anything. */
function _shortWorkOrderTitle(work: string, details: string): string {
  const cleaned = oneLine(work).replace(/^[\s:;,.-]+|[\s:;,.-]+$/g, '');
  const isTitle = isUsable(cleaned);
  const source = isTitle ? cleaned : oneLine(details);
  const words = source.split(' ');
  if (isTitle && words.length <= LONGEST_TITLE) return cleaned;
  const action = firstIn(source, ACTIONS);
  const item = firstIn(source, ITEMS);
  if (item) return `${action} ${item}`.trim();
  return words
    .slice(0, LONGEST_TITLE)
    .join(' ')
    .replace(/[,:;-]+$/, '');
}

/** Gives a prefill its short title; what that leaves out goes into the notes. */
export function _compactWorkOrderPrefill(prefill: WorkOrderPrefill): WorkOrderPrefill {
  const long = prefill.jobType.trim();
  const notes = prefill.notes.trim();
  // Its number is the first line of an order's notes, and says nothing about the work.
  prefill.jobType = _shortWorkOrderTitle(long, notes.replace(/^Work Order #.*/, ''));
  const isLost = isUsable(long) && long !== prefill.jobType;
  if (isLost && !notes.toLowerCase().includes(long.toLowerCase())) {
    prefill.notes = notes ? `${notes}\n${long}` : long;
  }
  return prefill;
}

function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

function isUsable(text: string): boolean {
  return /[\p{L}\p{N}]/u.test(text) && !PLACEHOLDERS.test(text);
}

function firstIn(text: string, table: readonly (readonly [string, string])[]): string {
  return table.find(([, forms]) => new RegExp(`\\b(?:${forms})\\b`, 'i').test(text))?.[0] ?? '';
}
