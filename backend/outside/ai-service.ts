import type { OutsideService } from '../backend';

interface AiAnswer {
  status: number;
  /** The service's own reply, which goes to the app as it is. */
  reply: Record<string, unknown>;
  /** What the answer took, in tokens read and written. */
  tokens: number;
}

/** Asks the AI model's message interface. Fails when it can't be reached or answers no JSON. */
export async function askAi(service: OutsideService, body: object): Promise<AiAnswer> {
  const response = await fetch(service.address, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      'x-api-key': service.key,
      'anthropic-version': '2023-06-01',
    },
    // An answer that comes in pieces couldn't be read here, and would cost nobody's allowance.
    body: JSON.stringify({ ...body, stream: false }),
  });
  const reply = (await response.json()) as AiAnswer['reply'] & { usage?: Record<string, unknown> };
  const tokens = ['input_tokens', 'output_tokens', 'cache_creation_input_tokens']
    .map((kind) => Number(reply.usage?.[kind] ?? 0))
    .reduce((sum, count) => sum + count, 0);
  return { status: response.status, reply, tokens };
}
