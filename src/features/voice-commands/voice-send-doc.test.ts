/*
 * Tests _voiceConfirmSend on stored quotes: which ones it refuses, how it gets short names for
 * their lines, and that it stays quiet once the take has changed. The panel, the speech, the AI
 * call and the confirmation are mocks, while the lists and the voice session are real, so results
 * are read from lists.docs and voice. Before each test a new take begins, nothing is pending and
 * the customers, jobs and connections are put back.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job, LineItem } from '#core/types';
import { hold, lists } from '#data/lists';
import { _voiceSetStatus } from '#features/voice/voice-panel';
import { dropPending, nextTake, voice } from '#features/voice/voice-session';
import { _aiProxy } from '#services/ai';
import { _voiceConfirmStart } from './voice-confirmation';
import { _voiceConfirmSend } from './voice-send-doc';

vi.mock('#features/voice/voice-panel', () => ({
  _voiceSetStatus: vi.fn(),
  _voiceShowResult: vi.fn(),
}));
vi.mock('#features/voice/voice-speech', () => ({ _voiceSpeak: vi.fn(), _voiceTtsStop: vi.fn() }));
// The rest of the module stays real, so textOf still takes the scripted replies apart.
vi.mock('#services/ai', async (original) => ({ ...(await original<object>()), _aiProxy: vi.fn() }));
vi.mock('./voice-confirmation', () => ({
  _voiceConfirmStart: vi.fn(),
  voiceDiscardPending: vi.fn(),
}));

const line = (desc: string, fields: Partial<LineItem> = {}): LineItem => ({
  desc,
  qty: '1',
  price: '60',
  ...fields,
});
const UNPRICED = line('Tap', { price: '', _crew: 'x' });

/**
 * Runs on from test to test without a reset, which keeps ids and the numbered descriptions below
 * unused so far.
 */
let count = 0;

beforeEach(() => {
  vi.clearAllMocks();
  nextTake();
  dropPending();
  hold('custs', [
    { id: 'c1', name: 'Mary Walsh', email: 'mary@example.com' },
    { id: 'c2', name: 'Priya' },
  ]);
  hold('jobs', [{ id: 'j1', railRepairId: 'r1' } as Job]);
  hold('railConnections', [{ id: 'k1', token: 't' }]);
});

function stored(fields: Partial<Doc>): Doc {
  // A line that the AI had no word for isn't asked about again.
  const id = `d${count++}`;
  hold('docs', [{ id, number: 'QT-001', type: 'quote', customerId: 'c1', ...fields }]);
  return lists.docs[0]!;
}

test.each<[string, Partial<Doc>, refused: string | null]>([
  ['a saved customer', {}, null],
  ['an address of its own', { customerId: 'gone', custEmail: 'a@b.example' }, null],
  ['a customer known by name', { customerId: null, customerName: 'mary walsh' }, null],
  ['a property manager’s job', { customerId: 'c2', jobId: 'j1' }, null],
  ['a total below zero', { items: [line('Tap', { price: '-60', _vl: 'tap' })] }, null],
  ['no address', { customerId: 'c2', items: [UNPRICED] }, 'No email on file'],
  ['a crew line', { items: [UNPRICED] }, 'Price the crew-added line first'],
  ['no price', { items: [line('Tap', { price: 0 })] }, '$0 quote — prices need filling in'],
])('a document with %s', async (_, fields, refused) => {
  // The default line has its _vl already, so a document that passes needs no AI call. The 'no
  // address' row also has an unpriced line, which pins that the missing address is reported first.
  const doc = stored({ items: [line('Tap', { _vl: 'tap' })], ...fields });
  await _voiceConfirmSend(doc);
  expect(_aiProxy).not.toHaveBeenCalled();
  expect(_voiceConfirmStart).toHaveBeenCalledTimes(refused ? 0 : 1);
  expect(voice._voicePendingJob).toBe(refused ? null : doc);
  if (refused) {
    expect(_voiceSetStatus).toHaveBeenLastCalledWith(refused);
    expect(voice._voiceSavedJobId).toBe(doc.id);
  }
});

const reply = (text: string) => async () => ({ content: [{ type: 'text', text }] });
const LONG = 'x'.repeat(40);

test.each<[string, () => Promise<object>, gists: (string | undefined)[]]>([
  ['a word for each', reply(`Here: ["tap", "${LONG}"]`), ['tap', LONG.slice(0, 30), 'own']],
  ['one left out', reply('["tap", null]'), ['tap', undefined, 'own']],
  ['too few', reply('["tap"]'), [undefined, undefined, 'own']],
  ['no list', reply('Sorry'), [undefined, undefined, 'own']],
  ['no allowance', async () => ({ cap_reached: true }), [undefined, undefined, 'own']],
  ['no answer', () => Promise.reject(new Error('offline')), [undefined, undefined, 'own']],
])('lines get short names, and it’s sent with them or without: %s', async (_, answer, gists) => {
  vi.mocked(_aiProxy).mockImplementation(answer);
  // The first two lines need a name, the third keeps its own and the fourth has no description to
  // ask about.
  const items = [
    line(`Tap ${count}`),
    line(`Basin ${count}`),
    line('Pipe', { _vl: 'own' }),
    line(''),
  ];
  const doc = stored({ items });
  await _voiceConfirmSend(doc);
  expect(lists.docs[0]!.items!.map(({ _vl }) => _vl)).toEqual([...gists, undefined]);
  expect(voice._voicePendingJob).toBe(lists.docs[0]);
  await _voiceConfirmSend(lists.docs[0]!);
  expect(_voiceConfirmStart).toHaveBeenCalledTimes(2);
  // After ["tap", null] the second line is still unnamed, so the second send asks once more. A
  // failed request isn't repeated, and a full answer leaves nothing to ask.
  expect(vi.mocked(_aiProxy).mock.calls.length).toBeLessThanOrEqual(gists[0] && !gists[1] ? 2 : 1);
});

test('a take that has ended meanwhile asks nothing', async () => {
  // The take changes while the AI is being asked, so the check after the wait has to stop the
  // send.
  vi.mocked(_aiProxy).mockImplementation(async () => {
    nextTake();
    return {};
  });
  await _voiceConfirmSend(stored({ items: [line('Something new')] }));
  expect(_voiceConfirmStart).not.toHaveBeenCalled();
});
