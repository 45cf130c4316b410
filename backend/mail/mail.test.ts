import { mkdtemp, rm } from 'node:fs/promises';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { inboxPreview, OUTBOUND_MARKER } from '#core/document-marker';
import { type RunningBackend, startBackend } from '../server';
import { addMember, send, type Session, signUp } from '../client-for-tests';
import { allMail } from './mailbox';
import { textOfHtml } from './mail-text';

let backend: RunningBackend;
let owner: Session;
let stranger: Session;

beforeAll(async () => {
  backend = await startBackend();
  owner = await signUp(backend, 'owner@example.com');
  stranger = await signUp(backend, 'stranger@example.com');
});

afterAll(() => backend.close());

const PDF = Buffer.from('%PDF-1.4 work order').toString('base64');

async function claim(session: Session, name: string): Promise<string | null> {
  const claimed = await send(backend, '/rest/v1/rpc/claim_handle', {
    method: 'POST',
    body: { p_desired: name },
    session,
  });
  return claimed.body;
}

async function deliver(mail: string): Promise<string[]> {
  const response = await fetch(`${backend.address}/inbox`, {
    method: 'POST',
    headers: { 'Content-Type': 'message/rfc822' },
    body: mail,
  });
  return ((await response.json()) as { reached: string[] }).reached;
}

async function waiting(session: Session) {
  const path = `/rest/v1/vlm_inbox?user_id=eq.${session.user.id}&processed=eq.false&order=id.asc`;
  return (await send(backend, path, { session })).body;
}

test('every business has an address of its own, and keeps it', async () => {
  expect(await claim(owner, "Reed & Son's Café")).toBe('reed-sons-cafe');
  expect(await claim(owner, 'Another Name')).toBe('reed-sons-cafe');
  expect(await claim(stranger, 'Reed Sons Cafe')).toBe('reed-sons-cafe-2');
  const office = await signUp(backend, 'office@example.com');
  const supervisor = await signUp(backend, 'supervisor@example.com');
  await addMember(backend, owner, office, 'office');
  await addMember(backend, owner, supervisor, 'supervisor');
  expect(await claim(office, 'Their Own Name')).toBe('reed-sons-cafe');
  expect(await claim(supervisor, 'Their Own Name')).toBeNull();
  for (const [person, name, handle] of [
    ['odd@example.com', 'Postmaster', 'business-postmaster'],
    [
      'long@example.com',
      `Reed ${'Plumbing '.repeat(9)}`,
      'reed-plumbing-plumbing-plumbing-plumbing',
    ],
    [
      'longer@example.com',
      `Reed & Co ${'Plumbing '.repeat(9)}`,
      'reed-co-plumbing-plumbing-plumbing',
    ],
    ['longest@example.com', 'x'.repeat(90), 'x'.repeat(40)],
  ] as const) {
    expect(await claim(await signUp(backend, person), name)).toBe(handle);
  }
});

test('a mail reaches the business that it names, with what is attached and forwarded in it', async () => {
  const forwarded = [
    'From: Owner <owner@example.com>',
    'To: "Jobs" <Reed-Sons-Cafe+strata@in.kestravon.example>',
    'Subject: =?utf-8?Q?Fwd:_Order_=E2=80=93_5?=',
    'MIME-Version: 1.0',
    'Content-Type: multipart/mixed; boundary=outer',
    '',
    '--outer',
    'Content-Type: text/plain; charset=utf-8',
    '',
    'See below',
    '--outer',
    'Content-Type: message/rfc822',
    'Content-Disposition: attachment; filename=order.eml',
    '',
    'From: Bayside Strata <orders@bayside.example>',
    'Subject: Order 5',
    'MIME-Version: 1.0',
    'Content-Type: multipart/mixed; boundary=inner',
    '',
    '--inner',
    'Content-Type: text/html; charset=utf-8',
    '',
    '<table><tr><td>Site address</td><td>12 High St</td></tr><tr><td>Due</td><td>5/9/26</td></tr></table>',
    '--inner',
    'Content-Type: application/octet-stream; name=order.pdf',
    'Content-Disposition: attachment; filename=order.pdf',
    'Content-Transfer-Encoding: base64',
    '',
    PDF,
    '--inner--',
    '--outer--',
    '',
  ].join('\r\n');
  expect(await deliver(forwarded)).toEqual(['reed-sons-cafe@in.kestravon.example']);
  const [row, ...others] = await waiting(owner);
  expect(others).toEqual([]);
  expect(row).toMatchObject({
    sender: 'owner@example.com',
    sender_name: 'Owner',
    subject: 'Fwd: Order – 5',
    attachment_mime: 'application/pdf',
    attachment_name: 'order.pdf',
    attachment_b64: PDF,
    attachment_count: 1,
  });
  expect(row.body).toMatch(
    /^See below\n[^]*From: "Bayside Strata" <orders@bayside.example>[^]*Site address\t12 High St\nDue\t5\/9\/26$/,
  );

  const path = `/rest/v1/vlm_inbox?id=eq.${row.id}`;
  const change = (session: Session, body: object) =>
    send(backend, path, { method: 'PATCH', body, session });
  await change(stranger, { processed: true });
  expect(await waiting(owner)).toHaveLength(1);
  expect((await change(owner, { body: 'Another text' })).status).toBe(403);
  await change(owner, { processed: true });
  expect(await waiting(owner)).toEqual([]);
});

test('each PDF of a mail waits by itself, up to ten, and what isn’t kept is counted', async () => {
  const part = (type: string, name: string, content: string) =>
    `--part\r\nContent-Type: ${type}; name=${name}\r\nContent-Disposition: attachment; filename=${name}\r\n\r\n${content}\r\n`;
  const mail = (...parts: string[]) =>
    [
      'From: desk@bayside.example',
      'To: reed-sons-cafe@in.kestravon.example, reed-sons-cafe-2@in.kestravon.example',
      'Subject: Orders',
      'MIME-Version: 1.0',
      'Content-Type: multipart/mixed; boundary=part',
      '',
      `${parts.join('')}--part--`,
    ].join('\r\n');
  const pdfs = Array.from({ length: 12 }, (_, place) =>
    part('application/pdf', `order-${place}.pdf`, `%PDF-1.4 ${place}`),
  );
  const photos = [part('image/jpeg', 'a.jpg', 'a'), part('image/png', 'b.png', 'b')];
  await deliver(mail(...photos, ...pdfs));
  await deliver(mail(...photos));
  for (const person of [owner, stranger]) {
    const rows = await waiting(person);
    expect(rows.map((row: { attachment_name: string }) => row.attachment_name)).toEqual([
      ...Array.from({ length: 10 }, (_, place) => `order-${place}.pdf`),
      null,
    ]);
    expect(new Set(rows.map((row: { mail_id: string }) => row.mail_id)).size).toBe(2);
    expect(rows[0]).toMatchObject({ mail_parts: 10, attachment_count: 14, photo_count: 2 });
    expect(rows[10]).toMatchObject({ mail_parts: 1, attachment_count: 2, attachment_mime: null });
    const ids = rows.map(({ id }: { id: number }) => id).join(',');
    await send(backend, `/rest/v1/vlm_inbox?id=in.(${ids})`, {
      method: 'PATCH',
      body: { processed: true },
      session: person,
    });
  }
});

test('a portal’s mail says what its markup says, and what stands in it is a PDF, a photo or a logo', async () => {
  const picture = (name: string, size: number) => [
    '--whole',
    `Content-Type: image/png; name=${name}.png`,
    `Content-ID: <${name}>`,
    '',
    'x'.repeat(size),
  ];
  await deliver(
    [
      'From: jobs@portal.example',
      'To: reed-sons-cafe@in.kestravon.example',
      'Subject: New job',
      'MIME-Version: 1.0',
      'Content-Type: multipart/related; boundary=whole',
      '',
      '--whole',
      'Content-Type: multipart/alternative; boundary=texts',
      '',
      '--texts',
      'Content-Type: text/plain',
      '',
      'Please use a program that shows HTML.',
      '--texts',
      'Content-Type: text/html',
      '',
      '<div style="display: none">Act now!</div><p>The tenant of 12 High St says that the kitchen drawers have collapsed. Please ring her before you come: <b>0491 570 156</b></p>',
      '--texts--',
      '--whole',
      'Content-Type: application/pdf; name=order.pdf',
      'Content-ID: <order>',
      'Content-Transfer-Encoding: base64',
      '',
      PDF,
      ...picture('logo', 4_000),
      ...picture('photo', 80_000),
      '--whole--',
      '',
    ].join('\r\n'),
  );
  const [row] = await waiting(owner);
  expect(row).toMatchObject({ attachment_name: 'order.pdf', attachment_count: 2, photo_count: 1 });
  expect(row.body).toMatch(/shows HTML\.\n\nThe tenant of 12 High St .* 0491 570 156$/);
  const path = `/rest/v1/vlm_inbox?id=eq.${row.id}`;
  await send(backend, path, { method: 'PATCH', body: { processed: true }, session: owner });
});

test('markup says the newest: neither what is struck out, nor only the page that it quotes', () => {
  expect(textOfHtml('<p>Due <s>15/01</s> 22/01</p>')).toBe('Due 22/01');
  const page = '<html><head><title>Order</title></head><body><p>12 High St</p></body></html>';
  expect(textOfHtml(`<p>No need to attend</p><blockquote>${page}</blockquote>`)).toBe(
    'No need to attend\n\n> 12 High St',
  );
});

test('mail that names no business, or brings a document back, is no work', async () => {
  const mail = (to: string, text: string) =>
    `From: someone@else.example\r\nTo: ${to}\r\nSubject: Hello\r\n\r\n${text}\r\n`;
  const address = 'reed-sons-cafe@in.kestravon.example';
  expect(await deliver(mail('nobody@in.kestravon.example', 'Work order'))).toEqual([]);
  expect(await deliver(mail('reed-sons-cafe@else.example', 'Work order'))).toEqual([]);
  expect(await deliver(mail(`x${address}`, 'Work order'))).toEqual([]);
  // What somebody calls a recipient is no address.
  expect(await deliver(mail(`"${address}" <x@else.example>, y@z (${address})`, ''))).toEqual([]);
  await deliver(mail(address, `${OUTBOUND_MARKER}\r\nQuote QT-001`));
  await deliver(
    mail(address, `-- Forwarded message --\r\nFrom: me\r\n\r\n${OUTBOUND_MARKER}\r\nQuote QT-001`),
  );
  const hidden = (text: string) => `<div style="display:none">${text}</div>`;
  const preview = inboxPreview('Quote', 'QT-001', '$1,330.00').text;
  const paper = `${hidden(preview)}${hidden(OUTBOUND_MARKER)}<p>Quote QT-001</p>`;
  const page = (text: string) => mail(`${address}\r\nContent-Type: text/html`, `${text}${paper}`);
  await deliver(page('<p>From: me<br>Subject: Fwd: Quote</p>'));
  const asText = textOfHtml(paper.replaceAll('display:none', '')).replace(/^/gm, '> ');
  await deliver(mail(address, `-- Forwarded message --\r\nFrom: me\r\n\r\n${asText}`));
  expect(await waiting(owner)).toEqual([]);
  await deliver(mail(address, `Please fix the gate, too.\r\n> ${OUTBOUND_MARKER}\r\n> Quote`));
  await deliver(mail(address, `Quote accepted, $1,330.00\r\n\r\n${asText}`));
  await deliver(page('<p>&#128077;<br>From: me</p>'));
  const answers = (await waiting(owner)).map(({ body }: { body: string }) => body);
  expect(answers).toEqual([
    expect.stringMatching(/^Please fix the gate, too\.[>\s]+Quote$/),
    expect.stringMatching(/^Quote accepted, \$1,330\.00[>\s]+Quote QT-001$/),
    expect.stringMatching(/^👍\nFrom: me\s+Quote QT-001$/),
  ]);
});

test('a mail that is made to keep the server busy is read as fast as any other', async () => {
  const gap = 2_000_000;
  const head = 'To: reed-sons-cafe@in.kestravon.example\r\nContent-Type: text';
  const before = (await waiting(owner)).length;
  await deliver(`${head}/html\r\n\r\n<p>Fix the tap</p><pre>${' '.repeat(gap)}x</pre>`);
  const picture = `<img src="data:image/png;base64,${'A'.repeat(gap)}">`;
  await deliver(`${head}/html\r\n\r\n${picture}<p>Fix the tap</p>${'<b>'.repeat(gap)}x`);
  await deliver(`${head}/plain\r\n\r\n>${'\n'.repeat(150_000)}Fix the tap ${OUTBOUND_MARKER}`);
  const rows = (await waiting(owner)).slice(before);
  expect(rows.map(({ body }: { body: string }) => body.includes('Fix the tap'))).toEqual([
    true,
    true,
    true,
  ]);
});

test('the page takes several mails as files and says what became of each', async () => {
  const form = new FormData();
  const mail = (to: string) => `To: ${to}\r\nSubject: Hello\r\n\r\nPlease attend\r\n`;
  form.append('mail', new File([mail('reed-sons-cafe@in.kestravon.example')], 'one.eml'));
  form.append('mail', new File([mail('nobody@in.kestravon.example')], '<b>two.eml'));
  const response = await fetch(`${backend.address}/inbox`, { method: 'POST', body: form });
  const page = (await response.text()).replace(/\s+/g, ' ');
  expect(page).toContain('one.eml</strong> <span class="soft"> has reached reed-sons-cafe@');
  expect(page).toContain('&lt;b&gt;two.eml</strong> <span class="soft"> names no address');
});

test('the page sends sample mails to a business', async () => {
  const before = (await waiting(owner)).length;
  const page = await (await fetch(`${backend.address}/inbox`)).text();
  const subjects = [...page.matchAll(/name="subject" value="([^"]+)"/g)].map(
    ([, subject]) => subject!,
  );
  for (const subject of subjects) {
    const body = new URLSearchParams({ subject, to: 'reed-sons-cafe@in.kestravon.example' });
    const response = await fetch(`${backend.address}/inbox/sample`, { method: 'POST', body });
    expect(await response.text()).toContain('has reached reed-sons-cafe@');
  }
  const rows = (await waiting(owner)).slice(before);
  expect(rows.map((row: { subject: string }) => row.subject)).toEqual(subjects);
  expect(rows.map((row: { attachment_mime: string }) => row.attachment_mime)).toContain(
    'application/pdf',
  );
});

/** A mail server as far as sending a mail asks for one. It may hang up once it has taken a mail. */
function mailServer(refuse: string, { hangsUp = false } = {}) {
  const mails: string[] = [];
  const server = createServer((socket: Socket) => {
    let mail: string | null = null;
    const say = (line: string) => socket.write(`${line}\r\n`);
    say('220 mail.example');
    socket.setEncoding('utf8').on('data', (text: string) => {
      if (mail !== null) {
        mail += text;
        if (!mail.endsWith('\r\n.\r\n')) return;
        mails.push(mail);
        mail = null;
        if (hangsUp) socket.destroy();
        else say('250 Taken');
      } else if (text.startsWith('RCPT') && text.includes(refuse)) say('550 No such mailbox');
      else if (text.startsWith('DATA')) {
        mail = '';
        say('354 Go on');
      } else if (text.startsWith('QUIT')) socket.end('221 Bye\r\n');
      else say('250 OK');
    });
  });
  return { server, mails };
}

test('with a mail server mail goes out, and its refusals are told', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { server, mails } = mailServer('gone@');
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  backend.settings.mailServer = `smtp://127.0.0.1:${port}`;
  const mail = {
    to: 'customer@example.com',
    subject: 'Quote QT-001',
    htmlBody: '<img src="data:image/png;base64,iVBORw0KGgo="><p>Here is <b>your quote</b></p>',
    fromName: 'Reed & Sons',
    fromEmail: 'owner@example.com',
    pdfBase64: PDF,
    fileName: 'QT-001.pdf',
  };
  const sendMail = (changes: object) =>
    send(backend, '/functions/v1/send-email', {
      method: 'POST',
      body: { ...mail, ...changes },
      session: owner,
    });
  try {
    expect((await sendMail({})).body).toEqual({ sent: true });
    const [sent] = mails;
    for (const part of [
      /^From: "Reed & Sons" <jobs@kestravon\.example>/m,
      /^Reply-To: owner@example\.com/m,
      /^Here is your quote/m,
      /<img src=3D"cid:/,
      /^Content-Type: image\/png/m,
      /^Content-Disposition: attachment; filename=QT-001\.pdf/m,
    ]) {
      expect(sent).toMatch(part);
    }
    const refused = await sendMail({ to: 'gone@example.com' });
    expect([refused.status, refused.body.error]).toEqual([
      502,
      expect.stringContaining('550 No such mailbox'),
    ]);
    const half = await sendMail({ to: 'gone@example.com', cc: 'customer@example.com' });
    expect(half.body.error).toContain('gone@example.com');
  } finally {
    server.close();
  }
  expect((await sendMail({})).body.error).toContain('reached');
});

test('a mail goes out once, however often a device asks that has lost the answer', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const data = await mkdtemp(join(tmpdir(), 'kestravon-mail-'));
  let server = await startBackend({ data });
  const sender = await signUp(server, 'sender@example.com');
  const ask = async (id: string, changes: object = {}) => {
    const body = { id, to: 'customer@example.com', subject: id, ...changes };
    return send(server, '/functions/v1/send-email', { method: 'POST', body, session: sender });
  };
  const statuses = async (...answers: ReturnType<typeof ask>[]) =>
    (await Promise.all(answers)).map(({ status }) => status);
  const subjects = async () => (await allMail(server.database.query)).map(({ subject }) => subject);

  expect(await statuses(ask('a'), ask('a'), ask('b'))).toEqual([200, 200, 200]);
  await server.close();
  server = await startBackend({ data });
  expect(await statuses(ask('a'))).toEqual([200]);
  expect((await subjects()).toSorted()).toEqual(['a', 'b']);

  const noting = `update vlm_sent_mails set begun_at = now() - interval '25 hours' where mail_id = 'a'`;
  await server.database.query(noting);
  expect(await statuses(ask('a'))).toEqual([200]);
  expect(await subjects()).toHaveLength(3);

  // The mail server refuses one mail, and takes another one without a word.
  for (const [id, to, hangsUp, expected, taken] of [
    ['refused', 'gone@example.com', false, [502, 200], 1],
    ['unsure', 'customer@example.com', true, [504, 504], 1],
  ] as const) {
    const { server: mail, mails } = mailServer('gone@', { hangsUp });
    await new Promise<void>((resolve) => mail.listen(0, '127.0.0.1', resolve));
    server.settings.mailServer = `smtp://127.0.0.1:${(mail.address() as AddressInfo).port}`;
    const answers = [...(await statuses(ask(id, { to }))), ...(await statuses(ask(id)))];
    expect([id, answers, mails.length]).toEqual([id, expected, taken]);
    mail.close();
  }

  // A server that has died in the middle of a mail: a repeat waits for it, but not for ever.
  server.settings.mailServer = null;
  const { query } = server.database;
  await query(
    `insert into vlm_sent_mails (user_id, mail_id, busy_until) values ($1, 'lost', now() + interval '1 second')`,
    [sender.user.id],
  );
  expect(await statuses(ask('lost'))).toEqual([504]);
  expect(await subjects()).toHaveLength(3);
  await server.close();
  await rm(data, { recursive: true });
});
