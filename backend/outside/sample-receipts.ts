import { todayStr } from '#core/days';
import { isObject } from '#core/text';

/**
 * Receipts that are read without an AI service. Each file carries its name, by which the answer is
 * found; whatever else is sent stays unread.
 */

const MARK = 'sample-receipt: ';

/** What a model would answer about each: mostly the receipt's details, at times no sense. */
const ANSWERS: Record<string, () => string> = {
  hardware: () =>
    JSON.stringify({
      vendor: 'Harbour Hardware',
      total: 86.35,
      gst_included: true,
      date: todayStr(),
      item: 'Timber and screws',
      category: 'Materials & Supplies',
      ref: 'HH-20417',
    }),
  fuel: () =>
    `Here it is:\n\`\`\`json\n${JSON.stringify({
      vendor: 'Corner Fuel',
      total: 71.2,
      gst_included: true,
      date: todayStr(),
      item: 'Unleaded, 38 L',
      category: 'Fuel',
      ref: null,
    })}\n\`\`\``,
  'without-gst': () =>
    JSON.stringify({ vendor: 'Market stall', total: 45.5, gst_included: false, item: 'Rags' }),
  'without-total': () => JSON.stringify({ vendor: 'Torn Receipt', total: null }),
  'not-a-receipt': () => JSON.stringify({ not_receipt: true }),
  unreadable: () => 'This picture is too dark to read.',
};

export const SAMPLE_RECEIPTS = Object.keys(ANSWERS);

/** The answer to a request that holds one of the samples; undefined for any other request. */
export function readSampleReceipt(request: object): object | undefined {
  const name = SAMPLE_RECEIPTS.find((name) => holdsFile(request, MARK + name));
  return name === undefined ? undefined : { content: [{ type: 'text', text: ANSWERS[name]!() }] };
}

function holdsFile(request: unknown, mark: string): boolean {
  if (Array.isArray(request)) return request.some((part) => holdsFile(part, mark));
  if (!isObject(request)) return false;
  if (request.type === 'base64') {
    return Buffer.from(String(request.data), 'base64').includes(mark);
  }
  return ['messages', 'content', 'source'].some((part) => holdsFile(request[part], mark));
}

/** A sample as a file to choose in the app. */
export async function sampleReceipt(name: string): Promise<ArrayBuffer> {
  const { jsPDF } = await import('jspdf');
  const paper = new jsPDF({ format: 'a6' });
  paper.setProperties({ subject: MARK + name });
  paper.text(['Sample receipt', name], 10, 20);
  return paper.output('arraybuffer');
}
