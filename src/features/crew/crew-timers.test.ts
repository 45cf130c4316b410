import { expect, test } from 'vitest';
import { hold } from '#data/lists';
import { isLeftRunning } from './crew-timers';

const HOUR = 3_600_000;
const hoursAgo = (hours: number) => Date.now() - hours * HOUR;
const timeAgo = (hours: number) => new Date(hoursAgo(hours)).toISOString();

test.each([
  ['the phone at work can end it', 'kim', 2, false],
  ['the phone was replaced while it ran', 'kim', 5, true],
  ['it was forgotten', 'lee', 13, true],
  ['the member has no phone any more', 'sam', 1, true],
  ['the member was deleted', 'gone', 1, true],
  ['it’s the owner’s own', '', 20, false],
])('who has to end a timer: %s', (_, who, hours, isLeft) => {
  hold('railConnections', [
    { id: 'c1', token: 't', kind: 'employee', linked_at: hoursAgo(3) },
    { id: 'c2', token: 't', kind: 'employee', linked_at: hoursAgo(99) },
  ]);
  hold('crew', [
    { id: 'kim', connectionId: 'c1' },
    { id: 'lee', connectionId: 'c2' },
    { id: 'sam', connectionId: '', removedAt: hoursAgo(0) },
  ]);
  expect(isLeftRunning({ id: 's', who, start: timeAgo(hours), end: null })).toBe(isLeft);
});
