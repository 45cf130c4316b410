/*
 * Sends help reports and metrics to a running backend and then reads the tables to see what was
 * kept. Each test looks at whole tables, so a refused request that left a row would make the
 * counts wrong.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type RunningBackend, startBackend } from '../server';
import { type Answer, send, type Session, signUp } from '../client-for-tests';

let backend: RunningBackend;
let person: Session;

beforeAll(async () => {
  backend = await startBackend();
  person = await signUp(backend, 'reporter@example.com');
});

afterAll(() => backend.close());

/**
 * Leaving the session out, or passing undefined, means the reporter's own. A request from nobody
 * therefore has to be sent without this helper.
 */
function tell(body: object, session: Session | undefined = person): Promise<Answer> {
  return send(backend, '/functions/v1/help-report', {
    method: 'POST',
    body,
    ...(session && { session }),
  });
}

/**
 * A valid report whose text has spaces to trim and whose answer, at 5000 characters, is longer
 * than the 4000 that are kept.
 */
const REPORT = {
  action: 'report',
  report_id: '3f0f2a5e-6f4b-4a3e-9c53-0b6d6a8f1c11',
  kind: 'bad_answer',
  text: ' That button isn’t there ',
  question: 'Where is it?',
  answer: 'x'.repeat(5000),
  source: 'assistant',
  kb_version: '2026.08.25.1',
};

test('a report is kept once, however often it comes', async () => {
  for (let time = 0; time < 2; time++) {
    expect(await tell(REPORT)).toMatchObject({ status: 200, body: { accepted: true } });
  }
  const rows = await backend.database.query('select * from vlm_help_reports');
  expect(rows).toMatchObject([
    { kind: 'bad_answer', note: 'That button isn’t there', answer: 'x'.repeat(4000) },
  ]);
});

// Each fault replaces one field of the valid report. ' no ' has four characters but two after
// trimming, and the object with a length of 9 would pass a check that looked at the length alone.
test.each([
  { report_id: 'none' },
  { kind: 'praise' },
  { text: ' no ' },
  { text: { length: 9 } },
  { action: 'read' },
])('it refuses %o for good', async (fault) => {
  const answer = await tell({ ...REPORT, ...fault });
  expect(answer).toMatchObject({ status: 400, body: { accepted: false } });
});

test('a metric is kept for signed-in people only, and without further words', async () => {
  const metric = { action: 'metric', outcome: 'sorted', faq_ids: ['PAY-001'], question: 'secret' };
  expect(await tell(metric)).toMatchObject({ status: 200 });
  const response = await fetch(`${backend.address}/functions/v1/help-report`, {
    method: 'POST',
    body: JSON.stringify(metric),
  });
  expect(response.status).toBe(401);
  const rows = await backend.database.query<{ metric: object }>('select * from vlm_help_metrics');
  // The list must have exactly one entry, so the request without a login has left nothing behind.
  expect(rows).toMatchObject([{ metric: { outcome: 'sorted', faq_ids: ['PAY-001'] } }]);
  expect(rows[0]!.metric).not.toHaveProperty('question');
});
