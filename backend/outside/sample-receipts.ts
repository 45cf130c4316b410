import { todayStr } from '#core/days';
import { isObject } from '#core/text';
import { tidySample } from './sample-messages';
import { readUtterance } from './sample-utterances';
import { SAMPLE_WORK_ORDERS } from './sample-work-orders';

/**
 * Receipts that are read without an AI service. Each file carries its name, by which the answer is
 * found; whatever else is sent stays unread.
 */

const MARK = 'sample-receipt: ';
const ORDER_MARK = 'sample-work-order: ';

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

/** The answer to a request that holds a sample, file or message; undefined for any other. */
export function readSample(request: object): object | undefined {
  const receipt = SAMPLE_RECEIPTS.find((name) => holdsFile(request, MARK + name));
  const order = Object.keys(SAMPLE_WORK_ORDERS).find((name) =>
    holdsFile(request, ORDER_MARK + name),
  );
  const text =
    (receipt && ANSWERS[receipt]!()) ??
    (order && SAMPLE_WORK_ORDERS[order]!.answer()) ??
    tidySample(request) ??
    readUtterance(request);
  return text === undefined ? undefined : { content: [{ type: 'text', text }] };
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
  return paper(MARK + name, ['Sample receipt', name]);
}

export async function sampleWorkOrder(name: string): Promise<ArrayBuffer> {
  return paper(ORDER_MARK + name, SAMPLE_WORK_ORDERS[name]!.lines());
}

async function paper(subject: string, lines: string[]): Promise<ArrayBuffer> {
  const { jsPDF } = await import('jspdf');
  const pdf = new jsPDF({ format: 'a5' });
  pdf.setProperties({ subject });
  pdf.text(lines, 10, 20, { maxWidth: 130 });
  return pdf.output('arraybuffer');
}
