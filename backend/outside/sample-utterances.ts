/*
 * Answers a request that quotes a known spoken phrase with the JSON text a model would give. The
 * words are cut out of the request, reduced to plain lower-case words and looked up in a map whose
 * keys were reduced the same way, so capitals and punctuation don't matter but each word does. The
 * phrase found leads to its entry in the table, which is called at that moment, and a rating of
 * each field is added.
 */
import { addDays, todayStr } from '#core/days';

/**
 * Requests that are understood without an AI service, word for word: say one of them, or hand it
 * over at /voice. Names and places are whatever the business has saved.
 */

type Fields = Record<string, unknown> | null;

/**
 * The places count: an entry that sets the last one needs a list of unsure fields before it, even
 * an empty one.
 */
type Answer = [intent: string, fields: Fields, unsure?: string[], more?: true];

/**
 * Entries are functions so that dates are worked out when a phrase is said: on a server that runs
 * past midnight, a stored day(1) would go stale. Keys must still differ once wordsOf has reduced
 * them, or the later one replaces the earlier in BY_WORDS.
 */
const UTTERANCES: Record<string, () => Answer> = {
  // Jobs
  'book Sarah Mitchell in for a blocked drain tomorrow at nine': () => [
    'create_job',
    {
      customerName: 'Sarah Mitchell',
      date: day(1),
      time: '09:00',
      jobType: 'Blocked drain',
      notes: 'Clear the blocked drain.',
    },
  ],
  'book Mary Walsh in for a gutter clean tomorrow at ten for 250 dollars': () => [
    'create_job',
    {
      customerName: 'Mary Walsh',
      date: day(1),
      time: '10:00',
      jobType: 'Gutter clean',
      price: 250,
      notes: 'Clean the gutters.',
    },
  ],
  'chuck Dave in for a leaking tap sometime next week, couple of hours': () => [
    'create_job',
    {
      customerName: 'Dave',
      jobType: 'Leaking tap',
      duration: 120,
      autoSlot: true,
      windowStart: monday(),
      windowEnd: addDays(monday(), 4),
    },
    ['customerName'],
  ],
  'book a lawn mow for Priya every fortnight from tomorrow at eight': () => [
    'create_job',
    { customerName: 'Priya', jobType: 'Lawn mow', date: day(1), time: '08:00', recurring: '14' },
  ],
  'Mary Walsh’s job is done': () => ['mark_job_done', { customerName: 'Mary Walsh' }],
  'mark Mary Walsh’s job done and remind me to order tiles': () => [
    'mark_job_done',
    { customerName: 'Mary Walsh' },
    [],
    true,
  ],
  'push Mary Walsh’s job to Friday at half seven': () => [
    'reschedule_job',
    { customerName: 'Mary Walsh', newDate: 'friday', newTime: '07:30' },
  ],
  'move Sarah Mitchell to Friday at two': () => [
    'reschedule_job',
    { customerName: 'Sarah Mitchell', newDate: 'friday', newTime: '14:00' },
  ],
  'move Mary Walsh’s job to tomorrow at three': () => [
    'reschedule_job',
    { customerName: 'Mary Walsh', newDate: 'tomorrow', newTime: '15:00' },
  ],
  'add a tap washer for twelve dollars to Mary Walsh’s job': () => [
    'add_line',
    { desc: 'Tap washer', qty: 1, price: 12, target: 'job', customerName: 'Mary Walsh' },
  ],
  'start the timer on Mary Walsh’s job': () => ['timer_start', { customerName: 'Mary Walsh' }],

  // Quotes, invoices and money
  'quote Mary Walsh twelve metres of gutter at sixty, two downpipes at ninety and a call out fee of eighty dollars and send it':
    () => [
      'create_quote',
      {
        customerName: 'Mary Walsh',
        description: 'New gutter and downpipes',
        lineItems: [
          line('Gutter', 12, 60, 'gutter'),
          line('Downpipe', 2, 90, 'downpipes'),
          line('Call-out fee', 1, 80, 'call-out'),
        ],
        sendIt: true,
      },
    ],
  'quote Mary for twelve metres of gutter at sixty a metre, and send it': () => [
    'create_quote',
    {
      customerName: 'Mary',
      description: 'New gutter',
      lineItems: [line('Gutter', 12, 60, 'gutter')],
      sendIt: true,
    },
  ],
  'invoice Priya for ten bags of concrete at cost plus twenty percent': () => [
    'create_invoice',
    {
      customerName: 'Priya',
      description: 'Concrete',
      lineItems: [{ ...line('bags of concrete', 10, null, 'concrete'), markupPct: 20 }],
    },
  ],
  'invoice Mary Walsh’s job and send it': () => [
    'invoice_job',
    { customerName: 'Mary Walsh', sendIt: true },
  ],
  'invoice all the jobs I did today': () => ['invoice_day', { dayContext: 'today' }],
  'send Mary Walsh her quote again': () => [
    'send_document',
    { docType: 'quote', customerName: 'Mary Walsh' },
  ],
  'Mary Walsh paid 200 dollars cash, mark it': () => [
    'record_payment',
    { customerName: 'Mary Walsh', amount: 200, method: 'cash' },
  ],
  'Mary Walsh paid her invoice by card': () => [
    'record_payment',
    { customerName: 'Mary Walsh', method: 'card' },
  ],
  'mark Mary Walsh’s invoice as paid': () => ['record_payment', { customerName: 'Mary Walsh' }],

  // The day, the road and the rest
  'what have I got on in the arvo': () => ['day_agenda', { dayContext: 'today' }],
  'what’s left for today': () => ['day_wrap', { dayContext: 'today' }],
  'take me to Mary Walsh’s place': () => ['nav_job', { customerName: 'Mary Walsh' }],
  'let Mary Walsh know I’m on my way': () => ['omw_job', { customerName: 'Mary Walsh' }],
  'log a trip from home to Paddington and back': () => [
    'log_trip',
    { from: 'Home', to: 'Paddington', tripType: 'work', isReturn: true },
  ],
  'the odometer is on 124500': () => ['set_odometer', { reading: 124500 }],
  'remind me to order tiles tomorrow at seven': () => [
    'create_todo',
    { text: 'Order tiles', date: day(1), time: '07:00' },
  ],
  'email Mary Walsh that I’ll be there at nine and the gate has to be open': () => [
    'send_email',
    { customerName: 'Mary Walsh', body: 'I’ll be there at nine and the gate has to be open' },
  ],
  'email Mary Walsh that I’ll be there on Tuesday, no, Wednesday': () => [
    'send_email',
    { customerName: 'Mary Walsh', body: 'I’ll be there on Wednesday' },
  ],
  'email Joanne that the tiles are in': () => [
    'send_email',
    { customerName: 'Joanne', body: 'the tiles are in' },
  ],
  'sing me a song': () => ['other', null],
};

export const SAMPLE_UTTERANCES = Object.keys(UTTERANCES);

const BY_WORDS = new Map(SAMPLE_UTTERANCES.map((text) => [wordsOf(text), text]));

/** What a model would make of the words at the end of a request; undefined for any others. */
export function readUtterance(request: object): string | undefined {
  // In the request's JSON a line break is a backslash and an n, and a quote has a backslash before
  // it. So this finds the prompt's sentence, a blank line and the words in quotes, up to the first
  // closing quote. If the prompt loses that shape, no phrase is found.
  const [, spoken] =
    /The tradie just spoke.*?\\n\\n\\"(.*?)\\"/.exec(JSON.stringify(request)) ?? [];
  // Without a match the words are empty, and since no phrase reduces to nothing, the lookup fails.
  const text = BY_WORDS.get(wordsOf(spoken ?? ''));
  if (!text) return undefined;
  const [intent, fields, unsure = [], more] = UTTERANCES[text]!();
  // For Dave's leaking tap, customerName is rated low and the other five fields high. Where fields
  // is null, the rating is an empty object.
  const confidence = Object.fromEntries(
    Object.keys(fields ?? {}).map((field) => [field, unsure.includes(field) ? 'low' : 'high']),
  );
  // JSON leaves out a key that is undefined, so more appears only where an entry sets it, while
  // fields stays in as null.
  return JSON.stringify({ intent, fields, confidence, more });
}

function wordsOf(text: string): string {
  // Apostrophes go first and leave no gap, so “what’s” and “whats” are the same word; then any
  // other run of characters becomes one space. Numbers aren't converted: “9” doesn't match “nine”.
  return text
    .toLowerCase()
    .replace(/['‘’]/g, '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
}

function line(desc: string, qty: number, price: number | null, vl: string): object {
  // The concrete line spreads this object and sets markupPct to 20 after it; the other way round,
  // the null here would win.
  return { desc, qty, price, basePrice: null, markupPct: null, vl };
}

function day(ahead: number): string {
  return addDays(todayStr(), ahead);
}

/** Of next week. */
function monday(): string {
  // Without a zone this is local midnight. A bare date would be read as UTC, and west of Greenwich
  // getDay would give the day before.
  const weekday = new Date(`${todayStr()}T00:00:00`).getDay();
  // Sunday is 0 and gives 1 day ahead, Wednesday is 3 and gives 5, Monday is 1 and gives 7, so the
  // result is never today.
  return day(weekday ? 8 - weekday : 1);
}
