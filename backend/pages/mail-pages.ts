import { fmtMoment } from '#core/days';
import { markup } from '#core/markup';
import type { Backend } from '../backend';
import { allMail, findMail, type KeptMail } from '../mail/mailbox';
import { sitePage } from './site-page';

/** The mail that this server has kept instead of sending it. */
export async function mailList(backend: Backend): Promise<Response> {
  const mails = await allMail(backend.database.query);
  const items = mails.map(
    (mail) =>
      markup`<li>
        <a href="/mail/message?id=${mail.id}">
          <strong>${mail.subject || 'No subject'}</strong>
          <span class="soft">${mail.to} · ${fmtMoment(mail.sentAt)}</span>
        </a>
      </li>`,
  );
  return sitePage(
    'Mail',
    markup`<p class="soft">
        ${
          backend.settings.mailServer
            ? 'New mail goes out through the mail server, and no copy is kept here.'
            : 'This server keeps the mail it is given and sends none.'
        }
      </p>
      ${
        items.length > 0
          ? markup`<ul class="mails">
              ${items}
            </ul>`
          : markup`<p>No mail yet.</p>`
      }`,
  );
}

export async function mailData(backend: Backend): Promise<Response> {
  return Response.json(await allMail(backend.database.query));
}

export async function mailMessage(backend: Backend, request: Request): Promise<Response> {
  const mail = await askedMail(backend, request);
  if (!mail) return sitePage('No such mail', markup`<p><a href="/mail">All mail</a></p>`, 404);
  const attachments = mail.attachments.map(
    ({ fileName }, index) =>
      markup`<dd><a href="/mail/attachment?id=${mail.id}&amp;index=${index}">${fileName}</a></dd>`,
  );
  return sitePage(
    mail.subject || 'No subject',
    markup`<dl>
        <dt>To</dt>
        <dd>${mail.to}</dd>
        ${
          mail.cc
            ? markup`<dt>Copy to</dt>
                <dd>${mail.cc}</dd>`
            : ''
        }
        <dt>From</dt>
        <dd>${mail.from}</dd>
        ${
          mail.replyTo
            ? markup`<dt>Replies to</dt>
                <dd>${mail.replyTo}</dd>`
            : ''
        }
        <dt>Time</dt>
        <dd>${fmtMoment(mail.sentAt)}</dd>
        ${
          attachments.length > 0
            ? markup`<dt>Attached</dt>
                ${attachments}`
            : ''
        }
      </dl>
      <iframe src="/mail/body?id=${mail.id}" title="The mail"></iframe>
      <p><a href="/mail">All mail</a></p>`,
  );
}

/** The mail's own markup, shut in: no scripts, no forms, and links open a window of their own. */
export async function mailBody(backend: Backend, request: Request): Promise<Response> {
  const mail = await askedMail(backend, request);
  return new Response(`<!doctype html><base target="_blank" />${mail?.html ?? ''}`, {
    headers: {
      'Content-Type': 'text/html; charset=utf-8',
      'Content-Security-Policy':
        "default-src 'none'; style-src 'unsafe-inline'; img-src data: https:; " +
        'sandbox allow-popups allow-popups-to-escape-sandbox',
    },
  });
}

export async function mailAttachment(backend: Backend, request: Request): Promise<Response> {
  const index = Number(new URL(request.url).searchParams.get('index'));
  const attachment = (await askedMail(backend, request))?.attachments[index];
  if (!attachment)
    return sitePage('No such file', markup`<p><a href="/mail">All mail</a></p>`, 404);
  return new Response(Buffer.from(attachment.base64, 'base64'), {
    headers: {
      'Content-Type': attachment.contentType,
      'Content-Disposition': `inline; filename*=UTF-8''${encodeURIComponent(attachment.fileName)}`,
    },
  });
}

async function askedMail(backend: Backend, request: Request): Promise<KeptMail | undefined> {
  const id = Number(new URL(request.url).searchParams.get('id'));
  return findMail(backend.database.query, Number.isSafeInteger(id) ? id : 0);
}
