/*
 * Pairs the text of each sample paper with the answer that a model would give about it. One side
 * is printed into a PDF that carries the sample's name, and the other is returned when a request
 * holds a file with that name. Both are functions, so their due dates follow the current day.
 */
import { addDays, todayStr } from '#core/days';
import type { WorkOrderAnswer } from '#core/work-order';

/** Work orders that are read without an AI service, like the receipts beside them. */

interface SampleWorkOrder {
  /** What stands on its paper. */
  lines: () => string[];
  /** What a model would answer about it. */
  answer: () => string;
}

/**
 * Turns the date round for print: 2031-03-14 becomes 14/03/2031.
 */
const dueIn = (days: number) => addDays(todayStr(), days).split('-').toReversed().join('/');

function reading(answer: WorkOrderAnswer): string {
  // The JSON comes fenced and after a sentence, so whoever reads the answer has to find it within
  // other text.
  return `Here it is:\n\`\`\`json\n${JSON.stringify(answer)}\n\`\`\``;
}

/**
 * Files are matched by whether they contain a name, in this order, so a name that begins with
 * another one must stand before it.
 */
export const SAMPLE_WORK_ORDERS: Record<string, SampleWorkOrder> = {
  'strata-order': {
    lines: () => [
      'WORK ORDER WO-48213',
      'Invoice to: Harbourline Strata Pty Ltd',
      'Site: 7/41 Ferry Street, Bardon QLD 4065',
      'Tenant: Priya Nolan, 0491 570 156',
      `Complete by: ${dueIn(9)}`,
      'Replace the damaged front door lock of unit 7.',
      'Three keys to the managing agent.',
    ],
    answer: () =>
      reading({
        customer: 'Harbourline Strata Pty Ltd',
        address: '7/41 Ferry Street, Bardon QLD 4065',
        work: 'Replace Door Lock',
        tenant: 'Priya Nolan',
        tenant_phone: '0491 570 156',
        contact: null,
        phone: null,
        order_no: 'WO-48213',
        due: dueIn(9),
        details: 'Replace the damaged front door lock of unit 7. Three keys to the managing agent.',
        is_quote: false,
      }),
  },
  'quote-request': {
    lines: () => [
      'REQUEST FOR QUOTATION',
      'Fernhill Property Group',
      'Property: 18 Acacia Avenue, Ashgrove QLD 4060',
      'Please quote to repaint the front fence.',
    ],
    answer: () =>
      reading({
        customer: 'Fernhill Property Group',
        address: '18 Acacia Avenue, Ashgrove QLD 4060',
        work: 'Paint Fence',
        details: 'Please quote to repaint the front fence.',
        is_quote: true,
      }),
  },
  'no-work-order': {
    lines: () => ['Minutes of the annual general meeting'],
    answer: () => '{"not_job":true}',
  },
  'unreadable-order': {
    lines: () => ['(a scan that is too dark to read)'],
    // No JSON at all, unlike the answer above, which is bare JSON without a fence.
    answer: () => 'This scan is too dark to read.',
  },
};
