import MailComposer from 'nodemailer/lib/mail-composer';
import { sampleWorkOrder } from './sample-receipts';

/** Mails with work in them, as a business gets and forwards them. */

interface SampleMail {
  from: string;
  text: string;
  /** The sample work order that comes with it. */
  order?: string;
}

/** By their subjects. */
export const SAMPLE_MAILS: Record<string, SampleMail> = {
  'Work order WO-48213, 7/41 Ferry Street': {
    from: 'Harbourline Strata <desk@harbourline.example>',
    text: 'Hello,\n\nPlease see the attached work order.\n\nHarbourline Strata',
    order: 'strata-order',
  },
  'Quote needed: front fence': {
    from: 'Fernhill Property Group <maintenance@fernhill.example>',
    text: 'Hello,\n\nCould you send us a price for the attached?\n\nFernhill Property Group',
    order: 'quote-request',
  },
  'Leaking kitchen tap': {
    from: 'Dana Whitlock <dana.whitlock@customer.example>',
    text:
      'Hi,\n\nCould you come this week and fix our kitchen tap? It has started to leak.\n\n' +
      'Address: 12 Banksia Street, Chermside QLD 4032\nPhone: 0491 570 157\n\nThanks, Dana',
  },
};

/** The mail as mail servers pass it on. */
export async function sampleMail(subject: string, to: string): Promise<Uint8Array> {
  const { order, ...mail } = SAMPLE_MAILS[subject]!;
  const attachments = order
    ? [{ filename: `${order}.pdf`, content: Buffer.from(await sampleWorkOrder(order)) }]
    : [];
  return new MailComposer({ ...mail, subject, to, attachments }).compile().build();
}
