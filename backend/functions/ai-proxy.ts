/*
 * Answers requests for AI help or for reading a paper and counts the tokens against the person's
 * month. The total is checked before anything is answered and raised afterwards by what the answer
 * took. Without an AI service, samples take the model's place and are counted the same way.
 */
import { personOf } from '../auth/access-tokens';
import type { Backend } from '../backend';
import { askAi } from '../outside/ai-service';
import { helpMessage, isHelpRequest, sampleHelp } from '../outside/help-assistant';
import { readSample } from '../outside/sample-receipts';
import { TRY_PAGE } from '../pages/try-page';
import { Refusal } from '../refusal';
import type { FunctionCall } from './function-call';

/** Allowances run by the month of the people who use them. */
const THIS_MONTH = `date_trunc('month', now() at time zone 'Australia/Sydney')::date`;

/** About what reading a paper takes. */
const SAMPLE_TOKENS = 2000;

/** Passes a request on to the AI model, within the person's allowance for the month. */
export async function aiProxy({ backend, caller, body }: FunctionCall): Promise<Response> {
  const person = personOf(caller);
  const { aiService, aiMonthlyTokens } = backend.settings;
  const isHelp = isHelpRequest(body);
  const sample = aiService ? undefined : isHelp ? sampleHelp(body) : readSample(body);
  if (!aiService && !sample) {
    const error = `No AI service is set up. What works without one: ${backend.address}${TRY_PAGE}`;
    throw new Refusal(503, { error });
  }
  // Adding 0 tokens reads the total. A used-up allowance is told in a normal reply with
  // `cap_reached`, not as an error.
  if ((await addUsage(backend, person, 0)) >= aiMonthlyTokens) {
    return Response.json({
      cap_reached: true,
      message: 'This month’s AI allowance is used up. It starts again on the 1st.',
    });
  }
  // If the service fails, `unreachable` throws, so nothing is counted for that request.
  const { status, reply, tokens } = aiService
    ? await askAi(aiService, isHelp ? helpMessage(body) : body).catch(unreachable)
    : { status: 200, reply: sample, tokens: SAMPLE_TOKENS };
  const used = await addUsage(backend, person, tokens);
  const half = aiMonthlyTokens / 2;
  // True for the one request that passes the half: with an allowance of 100,000, going from 49,000
  // to 51,000 warns, and going on to 53,000 doesn't.
  const crossedHalf = used >= half && used - tokens < half;
  return Response.json(reply, { status, headers: crossedHalf ? { 'X-AI-Warn': 'half' } : {} });
}

function unreachable(failure: unknown): never {
  console.error('The AI service gave no answer', failure);
  throw new Refusal(502, { error: 'The AI service can’t be reached. Try again in a moment.' });
}

/** Counts tokens towards the month and tells what the person has used of it. */
async function addUsage(backend: Backend, person: string, tokens: number): Promise<number> {
  // Adds within one statement, so requests at the same time don't overwrite each other's count.
  const [usage] = await backend.database.query<{ tokens: number }>(
    `insert into vlm_ai_usage as usage (user_id, month, tokens) values ($1, ${THIS_MONTH}, $2)
     on conflict (user_id, month) do update set tokens = usage.tokens + excluded.tokens
     returning tokens`,
    [person, tokens],
  );
  // Insert and update both return the row, so there is always one.
  return usage!.tokens;
}
