import { guarded } from '#core/guard';
import { markup } from '#core/markup';
import { efFetch, sbFetch, sbHeaders } from '#data/backend-client';
import { sbUser } from '#data/session';
import { SETTINGS } from '#platform/build-settings';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { sendMail } from './mail';

/** The one door to the AI service: the backend holds its key and each person's allowance. */

/** Reads facts out of papers, and tidies texts. */
export const QUICK_MODEL = 'claude-haiku-4-5-20251001';
/** Writes for customers, and works out what somebody meant. */
export const ABLE_MODEL = 'claude-sonnet-4-6';

export type AiBlock =
  | { type: 'text'; text: string; cache_control?: { type: 'ephemeral' } }
  | { type: 'image'; source: { type: 'base64'; media_type: string; data: string } }
  | { type: 'document'; source: { type: 'base64'; media_type: 'application/pdf'; data: string } };

export interface AiMessageRequest {
  model: string;
  max_tokens: number;
  temperature?: number;
  messages: [{ role: 'user'; content: string | AiBlock[] }];
}

export interface AiHelpRequest {
  purpose: 'help';
  question: string;
  passages: unknown;
  kb_version: string;
}

/** The service hasn't seen the request: another time it may well answer. */
export class OutOfReach extends Error {}

/** The AI's message, or the notice that the month's allowance is used up. */
export interface AiReply {
  content?: { type: string; text?: string }[];
  cap_reached?: boolean;
  message?: string;
}

interface ErrorReply {
  error?: string | { message?: string };
}

/** Reading a long document takes the model most of a minute. */
const ANSWER_LIMIT_MS = 90_000;
const LAST_OUT_MAX = 4000;
const REPORT_PREVIEW_MAX = 300;
/** The caller tells at once what became of its request, which would hide the warning. */
const WARNING_DELAY_MS = 2500;

/** What the AI wrote last, so that it can be reported from anywhere. */
let _AI_LAST_OUT = '';

/** Fails on a network failure, on a reply that isn't JSON and on an error reply. */
export async function _aiProxy(
  body: AiMessageRequest | AiHelpRequest,
  answerLimitMs = ANSWER_LIMIT_MS,
): Promise<AiReply> {
  const response = await efFetch('ai-proxy', body, AbortSignal.timeout(answerLimitMs)).catch(
    (failure: unknown) => {
      const isLate = failure instanceof Error && failure.name === 'TimeoutError';
      if (isLate) throw new OutOfReach('The AI service took too long — try again');
      // What a browser says of a lost connection helps nobody.
      const isOffline = failure instanceof TypeError;
      throw isOffline ? new OutOfReach('No connection. Please try again when online') : failure;
    },
  );
  if (response.headers.get('X-AI-Warn') === 'half') {
    const warning = 'Heads up — you’re halfway through this month’s AI allowance';
    setTimeout(() => toast(warning), WARNING_DELAY_MS);
  }
  const isDown = response.status === 429 || response.status >= 500;
  const reply = (await response.json().catch((failure: unknown) => {
    throw isDown ? new OutOfReach('API error') : failure;
  })) as AiReply & ErrorReply;
  if (reply.error) {
    const reason = typeof reply.error === 'string' ? reply.error : reply.error.message;
    throw new (isDown ? OutOfReach : Error)(reason || 'API error');
  }
  guarded('remember the AI’s text', () => _aiRemember(textOf(reply)));
  return reply;
}

export function textOf(reply: AiReply): string {
  const blocks = reply.content ?? [];
  return blocks.map((block) => (block.type === 'text' ? (block.text ?? '') : '')).join('');
}

export function _aiRemember(text: string): void {
  if (text) _AI_LAST_OUT = text.slice(0, LAST_OUT_MAX);
}

/** Reports a text that the AI wrote, by default its last one, after showing what will be sent. */
export async function reportAiContent(source = 'unknown', text = ''): Promise<void> {
  const content = (text || _AI_LAST_OUT).trim();
  if (!content) {
    toast('Nothing to report yet — this reports AI-written text after it appears');
    return;
  }
  const preview =
    content.length > REPORT_PREVIEW_MAX ? `${content.slice(0, REPORT_PREVIEW_MAX)}…` : content;
  const agreed = await ask(
    `Report this AI-generated text as inappropriate or wrong?\n\nIt will be sent to Kestravon for review, with the text below.\n\n${preview}`,
  );
  if (!agreed) return;

  const report = { user_id: sbUser(), source, content, created_at: new Date().toISOString() };
  // Stored first, so that a report is kept even when its e-mail fails; nobody waits for either.
  guarded('store the AI report', () => storeReport(report));
  guarded('mail the AI report', () => mailReport(report));
  toast('Reported — thank you. We review every report.');
}

interface AiReport {
  user_id: string | null;
  source: string;
  content: string;
  created_at: string;
}

function storeReport(report: AiReport): Promise<Response> {
  return sbFetch(`${SETTINGS.SB_URL}/rest/v1/vlm_ai_reports`, {
    method: 'POST',
    headers: { ...sbHeaders(), Prefer: 'return=minimal' },
    body: JSON.stringify([report]),
  });
}

function mailReport({ user_id, source, content, created_at }: AiReport): Promise<string> {
  return sendMail({
    to: SETTINGS.REVIEW_EMAIL,
    subject: `AI content report — ${source}`,
    body: markup`<p><b>Source:</b> ${source}<br><b>User:</b> ${user_id ?? '(not signed in)'}<br><b>When:</b> ${created_at}</p><hr><pre style="white-space:pre-wrap;font-family:inherit">${content}</pre>`,
    fromProduct: true,
  });
}
