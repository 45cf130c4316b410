/*
 * Takes in what people send from Help and stores it under their login. The caller is identified
 * first, then the action picks between a report, which is checked and can be refused, and a
 * metric, which is cut down to known fields. Both pass their texts through one helper that limits
 * length and turns anything but a string into an empty text.
 */
import { personOf } from '../auth/access-tokens';
import type { Query } from '../database/database';
import { Refusal } from '../refusal';
import type { FunctionCall } from './function-call';

/**
 * Typed as unknown so that includes accepts a value straight from the body, whatever its type.
 */
const KINDS: readonly unknown[] = ['bug', 'feature', 'bad_answer'];
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
const MOST_FAQ_IDS = 10;

/** What people tell the makers from Help: reports, and how each answer turned out. */
export async function helpReport({ backend, caller, body }: FunctionCall): Promise<Response> {
  const person = personOf(caller);
  const { query } = backend.database;
  if (body.action === 'report') return keepReport(query, person, body);
  if (body.action === 'metric') return keepMetric(query, person, body);
  throw new Refusal(400, { accepted: false, error: 'There is no such action.' });
}

type Body = FunctionCall['body'];

/** A report that comes again, because its answer was lost, is the same one. */
async function keepReport(query: Query, person: string, body: Body): Promise<Response> {
  const { report_id: id, kind } = body;
  // A text that isn't a string becomes empty here and fails the check of three characters below. '
  // no ' fails as well, with two left after trimming.
  const note = textOf(body.text, 4000).trim();
  if (typeof id !== 'string' || !UUID.test(id) || !KINDS.includes(kind) || note.length < 3) {
    throw new Refusal(400, { accepted: false, error: 'This is no report.' });
  }
  // A conflict leaves the first row as it is, and the sender still hears that the report is
  // accepted, so that it stops sending.
  await query(
    `insert into vlm_help_reports
       (user_id, report_id, kind, note, question, answer, source, kb_version)
     values ($1, $2, $3, $4, $5, $6, $7, $8) on conflict do nothing`,
    [
      person,
      id,
      kind,
      note,
      textOf(body.question, 2000),
      textOf(body.answer, 4000),
      textOf(body.source, 40),
      textOf(body.kb_version, 40),
    ],
  );
  return Response.json({ accepted: true });
}

async function keepMetric(query: Query, person: string, body: Body): Promise<Response> {
  // Only listed fields get into the metric, so a question sent along is dropped. A listed field
  // that is missing is stored as an empty text.
  const fields = ['interaction_id', 'outcome', 'source', 'kb_version', 'role', 'platform'];
  const metric = Object.fromEntries(
    [...fields, 'app_build'].map((field) => [field, textOf(body[field], 60)]),
  );
  // Anything but a list counts as no ids. Of twelve ids the first ten are kept, and one that isn't
  // a string stays in its place as an empty text.
  const ids = Array.isArray(body.faq_ids) ? body.faq_ids.slice(0, MOST_FAQ_IDS) : [];
  const faqIds = ids.map((id) => textOf(id, 20));
  await query('insert into vlm_help_metrics (user_id, metric) values ($1, $2)', [
    person,
    JSON.stringify({ ...metric, faq_ids: faqIds }),
  ]);
  return Response.json({ ok: true });
}

/** The database takes no text with a NUL in it. */
function textOf(value: unknown, longest: number): string {
  // NULs go before the cut, so they don't use up the length: 'a\0b' with a limit of 2 gives 'ab'.
  return typeof value === 'string' ? value.replaceAll('\0', '').slice(0, longest) : '';
}
