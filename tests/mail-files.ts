import { expect } from 'vitest';
import type { RunningApp } from './running-app';

interface RawMail {
  from: string;
  to: string;
  subject: string;
  text: string;
  /** The PDFs that come with it. */
  pdfs?: readonly Uint8Array[];
}

/** An e-mail as mail servers pass it on. */
function rawMail({ from, to, subject, text, pdfs = [] }: RawMail): string {
  const head = [`From: ${from}`, `To: ${to}`, `Subject: ${subject}`, 'MIME-Version: 1.0'];
  const part = ['Content-Type: text/plain; charset=utf-8', '', text];
  if (!pdfs.length) return [...head, ...part, ''].join('\r\n');
  return [
    ...head,
    'Content-Type: multipart/mixed; boundary=part',
    '',
    '--part',
    ...part,
    ...pdfs.flatMap((pdf) => [
      '--part',
      'Content-Type: application/pdf; name=order.pdf',
      'Content-Disposition: attachment; filename=order.pdf',
      'Content-Transfer-Encoding: base64',
      '',
      Buffer.from(pdf).toString('base64'),
    ]),
    '--part--',
    '',
  ].join('\r\n');
}

/** Lets an e-mail arrive at the backend, which must know a business by its address. */
export async function deliver({ backend }: RunningApp, mail: RawMail): Promise<void> {
  const response = await fetch(`${backend.address}/inbox`, {
    method: 'POST',
    headers: { 'Content-Type': 'message/rfc822' },
    body: rawMail(mail),
  });
  expect(response.status).toBe(200);
}

export async function sampleWorkOrder({ backend }: RunningApp, name: string): Promise<Uint8Array> {
  const response = await fetch(`${backend.address}/sample-work-orders?name=${name}`);
  return new Uint8Array(await response.arrayBuffer());
}
