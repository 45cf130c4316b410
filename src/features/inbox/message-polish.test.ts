/*
 * Runs the tidying against one shared field and an AI that answers only when the test says so.
 * That leaves room to type or send between the request and its answer.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { _aiProxy, type AiReply } from '#services/ai';
import { _polishRun, stopPolish } from './message-polish';

const field = { value: '' };
vi.mock('#ui/paint', () => ({
  control: () => field,
  html: String.raw,
  nothing: '',
  paint: vi.fn(),
}));
// The rest of the module stays real, as the code under test reads the reply with its `textOf`.
vi.mock('#services/ai', async (original) => ({
  ...(await original<object>()),
  _aiProxy: vi.fn(),
}));

const typed = 'cant come today will be there tues at 8am';
const tidied = 'I can’t come today. I’ll be there Tuesday at 8am.';

let answer: (reply: AiReply) => void;

beforeEach(() => {
  vi.mocked(_aiProxy).mockReset();
  vi.mocked(_aiProxy).mockReturnValue(new Promise((resolve) => (answer = resolve)));
  field.value = typed;
});

test.each<[string, () => void, string]>([
  ['nobody has touched it', () => {}, tidied],
  ['its writer went on', () => (field.value += ' ok'), `${typed} ok`],
  // The person must find what they sent, not what it might have been.
  ['it is being sent', stopPolish, typed],
])('a message is tidied only where %s', async (_when, meanwhile, expected) => {
  // Runs as far as the request before it returns. A stop made earlier wouldn't count, because the
  // run clears that flag when it starts.
  const run = _polishRun('body', 'chip');
  meanwhile();
  answer({ content: [{ type: 'text', text: `"${tidied}"` }] });
  await run;
  expect(field.value).toBe(expected);
});

// The first text has 24 characters, one below the minimum. The second relies on the module's
// memory of the first case above, which settled this very text for 'body'.
test.each([
  ['short', 'twenty-four letters here'],
  ['tidied already', tidied],
])('a text that is %s is left alone', async (_what, text) => {
  field.value = text;
  await _polishRun('body', 'chip');
  expect(_aiProxy).not.toHaveBeenCalled();
});
