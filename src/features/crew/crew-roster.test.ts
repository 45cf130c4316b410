/*
 * Checks how the roster names members, tells times and judges who is on the way, and how join
 * codes are written out and read back. Every test starts from the same three members and a stopped
 * clock, so ages and "today" come out alike on each run.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { crewFormatCode, crewParseCode } from '#core/join-codes';
import { hold } from '#data/lists';
import {
  _crewAgo,
  _crewHhmm,
  _crewInitial,
  crewLabel,
  crewList,
  crewPast,
  isOnWay,
} from './crew-roster';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-02-03T18:00:00+10:00') });
  hold('crew', [
    { id: 'owner/1', name: 'Kim' },
    { id: 'owner/7' },
    { id: 'owner/2', removedAt: 5 },
  ]);
});

test('members are named, also those without a name and those who have left', () => {
  expect([crewList(), crewPast()].map(({ length }) => length)).toEqual([2, 1]);
  const ids = ['owner/1', 'owner/7', 'owner/12', 'c9', ''];
  // A nameless or unknown slot goes by what follows its last slash; 'c9' has none and stays whole.
  expect(ids.map(crewLabel)).toEqual(['Kim', 'Crew 7', 'Crew 12', 'Crew c9', 'Crew']);
  const members = [{ name: '  ed' }, { id: 'owner/12' }, {}];
  expect(members.map(_crewInitial)).toEqual(['E', '12', '?']);
});

test.each([
  ['today', {}, true],
  ['yesterday', { stateAt: Date.parse('2026-02-02T18:00:00+10:00') }, false],
  ['of a job that is somebody else’s by now', { stateJob: 'roof' }, false],
  ['of a job that somebody else has finished', { stateJob: 'shed' }, false],
])('“On my way” that was said %s', (_, member, is) => {
  hold('jobs', [
    { id: 'deck', assignedTo: 'owner/1' },
    { id: 'roof', assignedTo: 'owner/7' },
    { id: 'shed', assignedTo: 'owner/1', status: 'done' },
  ]);
  // Said a minute ago about a job still to do; each row's fields are spread last and override just
  // what spoils that.
  const said = { state: 'onway', stateJob: 'deck', stateAt: Date.now() - 60_000 } as const;
  expect(isOnWay({ id: 'owner/1', ...said, ...member })).toBe(is);
});

test('times are told as people say them', () => {
  // Minutes are rounded down: 1.5 counts as 1, 1439 gives 23 whole hours, and a time still to come
  // falls under "just now".
  const minutes = [-5, 1.5, 2, 59, 60, 1439, 1440];
  expect(minutes.map((ago) => _crewAgo(Date.now() - ago * 60_000))).toEqual([
    'just now',
    'just now',
    '2 min ago',
    '59 min ago',
    '1h ago',
    '23h ago',
    '1d ago',
  ]);
  expect([_crewHhmm(Date.now()), _crewHhmm('soon'), _crewHhmm(undefined)]).toEqual([
    '6:00pm',
    '',
    '',
  ]);
});

test('a code is read out in two groups and found in whatever was pasted', () => {
  expect(['123456', '123-456', '12345', 1234567, null].map(crewFormatCode)).toEqual([
    '123 456',
    '123 456',
    '12345',
    '1234567',
    '',
  ]);
  // Seven digits give null instead of being cut to six.
  const typed = ['123 456', 'The code is 123-456.', '12345', '1234567', '', null];
  expect(typed.map(crewParseCode)).toEqual(['123456', '123456', null, null, null, null]);
});
