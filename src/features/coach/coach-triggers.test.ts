/*
 * Checks that the hints' texts leave out what a role may not do. The anchor function is mocked, so
 * a hint counts as shown once its timer has called it.
 */
import { expect, test, vi } from 'vitest';
import { setSession } from '#data/session';
import { coachAnchor } from './coach-marks';
import { coachForTab, coachVoice } from './coach-triggers';

vi.mock('./coach-marks', () => ({ coachAnchor: vi.fn() }));
vi.mock('#features/schedule/swipe-gesture', () => ({ canSwipe: () => true }));

const OWNER = '11111111-1111-4111-8111-111111111111';

test.each([
  ['office', /get logged for you automatically\.$/, /quote, invoice, log trips, set reminders\./],
  ['supervisor', /to mark it done\.$/, /quote, invoice\./],
])('hints offer the %s nothing that is refused', (sup_role, ...texts) => {
  vi.useFakeTimers();
  setSession({
    access_token: 'token',
    user: { id: 'me', app_metadata: { sup_owner: OWNER, sup_role } },
  });
  // The swipe hint waits 320 ms and the voice hint 340, which gives the order of the expected
  // texts.
  coachForTab('week');
  coachVoice();
  vi.runAllTimers();
  const shown = vi
    .mocked(coachAnchor)
    .mock.calls.splice(0)
    .map(([, , text]) => text);
  expect(shown).toEqual(texts.map((text) => expect.stringMatching(text)));
});
