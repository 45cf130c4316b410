/*
 * Checks which jobs, documents and stops of a day a spoken request is taken to mean. The resolvers
 * read the shared lists, so records have to be held before a resolver is called, and the clock is
 * fixed because “today” and “next” depend on it. Expected ids stand in order, so the ranking is
 * checked along with the choice. The tables about a single target tell apart a job that was found,
 * a message to be spoken and a list to choose from.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold } from '#data/lists';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _voicePlaceScore, _voiceResolveDocs, _voiceResolveJobs } from './voice-records';
import { _voiceContactStopsOfDay, _voiceOrdinalOf, _voiceResolveTargetJob } from './voice-stops';

const TODAY = '2026-12-23';
const TOMORROW = '2026-12-24';

beforeEach(() => {
  // A quarter past ten lies between the gutter job at 08:00 and the tap at 13:30, which is why
  // “the next one” is the tap.
  vi.useFakeTimers({ now: new Date(`${TODAY}T10:15:00+10:00`) });
  hold('custs', [
    { id: 'c1', name: 'Priya Raman' },
    { id: 'c2', name: 'Mary Smith' },
  ]);
  hold('jobs', []);
  hold('docs', []);
});
afterEach(() => vi.useRealTimers());

/**
 * The fence has neither a time nor a name of its own, only a customer's id. The last three must
 * stay out of the open jobs: two by their status, and 'hidden' by `seriesHidden` alone, as it has
 * no status.
 */
const JOBS: readonly Job[] = [
  {
    id: 'gutter',
    date: TODAY,
    time: '08:00',
    customerName: 'John Smith',
    type: 'Gutter clean',
    address: '12 High St, Paddington QLD 4064',
  },
  {
    id: 'tap',
    date: TODAY,
    time: '13:30',
    customerName: 'Steven Nguyen',
    type: 'Kitchen tap',
    address: '4 Short St, Mount Gravatt QLD 4122',
  },
  { id: 'fence', date: TODAY, customerId: 'c1', type: 'Fence', address: '9 Bay Tce, Wynnum' },
  {
    id: 'deck',
    date: TOMORROW,
    time: '08:00',
    customerName: 'Mary Smith',
    type: 'Deck',
    address: '1 Hill Rd, Bardon QLD 4065',
  },
  { id: 'done', date: TODAY, customerName: 'Ann Lee', status: 'done' },
  { id: 'paid', date: TODAY, customerName: 'Ann Lee', status: 'paid' },
  { id: 'hidden', date: TODAY, customerName: 'Ann Lee', seriesHidden: true },
];

// A day filters strictly, so 'yesterday' leaves nothing, while a time, a name or a place that fits
// no job is passed over. In the last row no word hits, so all four score 0 and the stable sort
// keeps them newest first: tomorrow's deck, then 13:30, 08:00 and the job without a time.
test.each<[VoiceFields, string[]]>([
  [{ customerName: 'John Smith', dayContext: 'today' }, ['gutter']],
  [{ customerName: 'Smith' }, ['deck', 'gutter']],
  [{ customerName: 'Stephen' }, ['tap']],
  // The job holds only the customer's id.
  [{ customerName: 'Pria Raman' }, ['fence']],
  [{ jobKeywords: 'the mount gravatt job' }, ['tap']],
  [{ jobKeywords: 'paddington' }, ['gutter']],
  [{ jobKeywords: 'kitchen tap', dayContext: 'today' }, ['tap']],
  [{ time: '1:30pm', dayContext: 'today' }, ['tap']],
  // A misheard time is none; a day without jobs is empty.
  [{ time: '17:00', dayContext: 'tomorrow' }, ['deck']],
  [{ dayContext: 'yesterday' }, []],
  // Nobody of that name: whoever asks reads the job back.
  [{ customerName: 'Xavier', dayContext: 'tomorrow' }, ['deck']],
  // More than three: what was said comes first.
  [{ jobKeywords: 'unheard of' }, ['deck', 'tap', 'gutter', 'fence']],
])('the open jobs meant by %j', (fields, ids) => {
  hold('jobs', JOBS);
  expect(_voiceResolveJobs(fields).map((job) => job.id)).toEqual(ids);
});

// The caller's test replaces only the one for closed jobs; `seriesHidden` is looked at separately
// and can't be overruled by it.
test('who wants finished jobs gets them, but none that is hidden', () => {
  hold('jobs', JOBS);
  const found = _voiceResolveJobs({ customerName: 'Ann' }, () => true);
  expect(found.map((job) => job.id)).toEqual(['paid', 'done']);
});

// A number that matches settles the matter before the name is looked at: '0032' and 'QT-032' both
// come down to '32'. An amount may be off by less than 0.5, so 450.2 finds the quote of 450. In
// the last row no quote is dated the 22nd, so the day is dropped and the type kept.
test.each<[VoiceFields, string[]]>([
  [{ docNumber: '0032', customerName: 'Somebody else' }, ['q32', 'i32']],
  [{ docNumber: 'INV-32', docType: 'invoice' }, ['i32']],
  [{ customerName: 'Mary Smith' }, ['i40', 'q32']],
  [{ customerName: 'Mary Smith', amount: 450.2 }, ['q32']],
  [{ keywords: 'wynnum' }, ['i32']],
  [{ customerName: 'Mary', keywords: 'gutter guard' }, ['q32']],
  [{ dayContext: 'latest' }, ['i1']],
  // On the wrong day, then of the wrong type.
  [{ customerName: 'Priya', dayContext: TODAY }, ['i32']],
  [{ dayContext: '2026-12-01', docType: 'invoice' }, ['i32']],
  [{ dayContext: 'yesterday', docType: 'quote' }, ['q32']],
])('the documents meant by %j', (fields, ids) => {
  // The type follows from the prefix of the number, so the two can't disagree in a row.
  const doc = (id: string, number: string, date: string, rest: Partial<Doc>): Doc => ({
    id,
    number,
    type: number.startsWith('INV') ? 'invoice' : 'quote',
    date,
    ...rest,
  });
  // The invoice 'i40' has no lines and so comes to 0, which lets the amount tell it from Mary's
  // quote.
  hold('docs', [
    doc('q32', 'QT-032', '2026-12-10', {
      customerName: 'Mary Smith',
      items: [{ desc: 'Gutter guard', qty: '1', price: '450' }],
    }),
    doc('i32', 'INV-032', '2026-12-01', { customerId: 'c1', siteAddress: '9 Bay Tce, Wynnum' }),
    doc('i40', 'INV-040', '2026-12-20', { customerName: 'Mary Smith' }),
    doc('i1', 'INV-041', '2026-12-20', { createdAt: '2026-12-20T05:00:00Z' }),
  ]);
  expect(_voiceResolveDocs(fields).map((found) => found.id)).toEqual(ids);
});

// The score is hits divided by the words that count: “gravat” is near enough to “Gravatt” for 2 of
// 2, and “mount cotton” gets 1 of 2. In the third phrase every word is short or a filler, and with
// none left the answer is 0 instead of a division by zero.
test('a place is found by its words', () => {
  const address = '4 Short St, Mount Gravatt QLD 4122';
  expect(_voicePlaceScore('Mount Gravat', address)).toBe(1);
  expect(_voicePlaceScore('mount cotton', address)).toBe(0.5);
  expect(_voicePlaceScore('the job at our', address)).toBe(0);
  expect(_voicePlaceScore('bardon', '')).toBe(0);
});

// With `true` as the last argument, the visits of quotes count as stops, too. The fence is last
// because it has no time. A name that fits nobody gives a list to choose from, even when the day
// has a single job, so that nobody is sent to the wrong customer unasked.
test.each<[string, VoiceFields, unknown]>([
  ['directions to the first job', {}, 'gutter'],
  ['the next one', {}, 'tap'],
  ['text them', { ordinal: 'last' }, 'fence'],
  // Said of somebody, a place in the day only tells more about them.
  ['take me to Steven’s, that’s my last job', { customerName: 'Steven' }, 'tap'],
  ['the Wynnum one, my first job', { jobKeywords: 'wynnum' }, 'fence'],
  [
    'the third call tomorrow',
    { dayContext: 'tomorrow' },
    'There is no third customer stop tomorrow — you have 2 stops on.',
  ],
  ['the second jobs', {}, ['gutter', 'tap', 'fence']],
  ['take me to the 1:30', { time: '13:30' }, 'tap'],
  ['take me to Wynnum', { jobKeywords: 'wynnum' }, 'fence'],
  ['take me to Xavier', { customerName: 'Xavier' }, ['gutter', 'tap', 'fence']],
  ['on my way to Jo', { customerName: 'Jo' }, 'gutter'],
  // Priya's fence, whatever the visit is called.
  ['on my way', { customerName: 'Priya', jobKeywords: 'the measure up' }, 'fence'],
  // The only job of the day isn't his.
  ['take me to Xavier on Sunday', { customerName: 'Xavier', dayContext: '2026-12-27' }, ['lone']],
  ['take me there', { dayContext: '2026-12-27' }, 'lone'],
  [
    'take me there',
    { dayContext: '2026-12-30' },
    'You have no customer stops on for Wednesday the 30 of December.',
  ],
  ['quote visit', { dayContext: 'tomorrow', customerName: 'Ann' }, 'visit'],
])('“%s” means %j: %j', (transcript, fields, expected) => {
  holdDay();
  expect(meant(_voiceResolveTargetJob(fields, transcript, true))).toEqual(expected);
});

// With `false`, a request without a day also reaches jobs of other days, which is how Bardon finds
// tomorrow's deck. A name outweighs the kind of work, and a name that really occurs outweighs one
// that only sounds alike. A day that was named and is empty gives a message, whoever was asked
// for.
test.each<[string, VoiceFields, unknown]>([
  ['move the first job', {}, 'gutter'],
  ['move the Bardon job to Friday', { jobKeywords: 'bardon' }, 'deck'],
  ['move Mary’s job to Friday', { customerName: 'Mary' }, 'deck'],
  // Today's tap is Steven's.
  ['move Mary’s tap', { customerName: 'Mary', jobKeywords: 'kitchen tap' }, 'deck'],
  // Like Steven's of today, but the name itself is on another day.
  ['move Stefan’s job', { customerName: 'Stefan' }, 'roof'],
  ['move Al’s job', { customerName: 'Al' }, 'shed'],
  ['move Mr Roth’s job', { customerName: 'Mr Roth' }, 'roof'],
  // There are two Smiths.
  ['move John Smith’s job', { customerName: 'John Smith' }, 'gutter'],
  ['move Xavier’s job', { customerName: 'Xavier' }, ['gutter', 'tap', 'fence']],
  [
    'move it',
    { dayContext: '2026-12-30', customerName: 'Xavier' },
    'You have no open jobs on for Wednesday the 30 of December.',
  ],
])('to be moved by “%s” %j: %j', (transcript, fields, expected) => {
  holdDay();
  expect(meant(_voiceResolveTargetJob(fields, transcript, false))).toEqual(expected);
});

// A visit carries the id of its quote, and stops are sorted by time: 07:30 comes before 08:00. The
// sent quote has the same day and time, so its status alone keeps it out.
test('a day has its open jobs and the visits of quotes that aren’t sent', () => {
  holdDay();
  expect(_voiceContactStopsOfDay(TOMORROW).map(({ id, type, time }) => [id, type, time])).toEqual([
    ['visit', 'Site visit', '07:30'],
    ['deck', 'Deck', '08:00'],
  ]);
  // The field wins over the transcript, is trimmed and read in any case, and “final” becomes
  // 'last'.
  expect(_voiceOrdinalOf({ ordinal: ' Final ' }, 'the first job')).toBe('last');
  // “First” by itself is no place in the day: it has to belong to something like a job.
  expect(_voiceOrdinalOf({}, 'the first thing')).toBe('');
});

/**
 * Adds three later days with a single job each, while the 30th stays empty for the messages about
 * a day without any.
 */
function holdDay(): void {
  hold('jobs', [
    ...JOBS,
    { id: 'lone', date: '2026-12-27', customerName: 'Lee Chan' },
    { id: 'roof', date: '2026-12-28', customerName: 'Stefan Roth' },
    { id: 'shed', date: '2026-12-29', customerName: 'Alan Park' },
  ]);
  // `as const` keeps 'quote' a literal type; as a plain string it wouldn't fit the type of a
  // document once it is spread below.
  const quote = {
    type: 'quote',
    visitDate: TOMORROW,
    visitTime: '07:30',
    customerName: 'Ann Lee',
  } as const;
  hold('docs', [
    { ...quote, id: 'visit', number: 'QT-1', status: 'draft' },
    { ...quote, id: 'sent', number: 'QT-2', status: 'sent' },
  ]);
}

/**
 * Makes the three kinds of result comparable in one column: a job becomes its id, an error its
 * message, and candidates an array of ids, so a question is never mistaken for a choice.
 */
function meant(result: ReturnType<typeof _voiceResolveTargetJob>): unknown {
  if ('job' in result) return result.job.id;
  return 'err' in result ? result.err : result.cands.map((stop) => stop.id);
}
