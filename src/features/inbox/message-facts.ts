/** Whether what the AI made of a message can take its place: it may change words, never facts. */

const WEEKDAY = /\b(mon|tue|wed|thu|fri|sat|sun)(?:s|nes|r|rs|ur)?(?:day)?\b/g;
const MONTH = /\b(jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*/g;

/** Every amount, number, weekday, month and half of the day in a text, as often as it says it. */
function _polishFacts(text: string): string[] {
  const plain = _polishNorm(text);
  const found = (pattern: RegExp) => Array.from(plain.matchAll(pattern), ([, fact]) => fact!);
  return [
    ...found(/\$\s?(\d+(?:\.\d{1,2})?)/g).map((amount) => `$${amount}`),
    ...found(/(\d+(?:[:.]\d+)?)/g).map((number) => number.replace('.', ':')),
    ...found(WEEKDAY),
    ...found(MONTH),
    ...found(/\b([ap]m)\b/g),
  ];
}

/** '$1,450 at 8AM' as '$1450 at 8 am'. */
function _polishNorm(text: string): string {
  return text
    .toLowerCase()
    .replace(/(?<=\d),(?=\d{3}(?!\d))/g, '')
    .replace(/(?<=\d)\s*(?=[ap]m\b)/g, ' ');
}

/** Whether the second text says everything that the first one does. It may say more. */
export function _polishFactsIntact(before: string, after: string): boolean {
  const left = _polishFacts(after);
  return _polishFacts(before).every((fact) => {
    const place = left.indexOf(fact);
    if (place < 0) return false;
    left.splice(place, 1);
    return true;
  });
}

/** People begin like this, too ('Sorry, running late'): it takes a word about the task as well. */
const REFUSAL =
  /^(?:i can['’]?t|i cannot|i am unable|i['’]?m unable|i won['’]?t|i do not|i don['’]?t|(?:sorry|unfortunately)(?=[,!.\s])|i['’]?d be happy to|i can help|as an ai|i notice|it (?:looks|appears|seems) (?:like|that)|this (?:looks|appears|seems) (?:like|to be)|that (?:looks|appears|seems))(?!\w)/;
const _POLISH_TASK =
  /\b(?:rewrite|rewritten|rewording|reword|revised?|tidy|tidied|draft|drafted|as drafted|message text|actual message|help with th(?:at|is)|assist|th(?:at|is|e) request|as an ai|internal note|rather than a message)\b/;
const BEGINNING = 140;

const COMMENTARY = [
  /\b(?:as an ai|i['’]?m an ai|language model)\b/,
  /\b(?:if you['’]?d like me to|would you like me to|i['’]?ll tidy it up|please provide the actual|provide the actual message)\b/,
  /\bi['’]?d be happy to (?:help|rewrite|assist|do that|tidy)\b/,
  /\bcould you (?:tell|give|provide|send|clarify)\b/,
  /\blet me know if you(?:['’]?d| would) like\b/,
  /\b(?:internal note|internal instruction|not a message to)\b/,
  /\brather than (?:a message|an email|a client)\b/,
  /\bth(?:is|at) (?:is|appears to be|seems to be|looks like) (?:an? )?(?:internal )?(?:note|instruction)\b/,
];

/** The AI speaks about the message in place of writing it. */
export function _polishIsMeta(reply: string, typed: string): boolean {
  const text = reply.toLowerCase();
  return (
    (REFUSAL.test(text) && _POLISH_TASK.test(text.slice(0, BEGINNING))) ||
    COMMENTARY.some((pattern) => pattern.test(text)) ||
    (/\*[a-z][^*]{0,30}\*/.test(text) && !typed.includes('*'))
  );
}
