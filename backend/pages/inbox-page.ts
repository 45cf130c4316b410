import { type Markup, markup } from '#core/markup';
import type { Backend } from '../backend';
import { receiveMail } from '../mail/received-mail';
import { SAMPLE_MAILS, sampleMail } from '../outside/sample-mails';
import { Refusal } from '../refusal';
import { sitePage } from './site-page';

/** Where mail arrives on this machine: no mail server brings any. */
export async function inboxPage(backend: Backend): Promise<Response> {
  const businesses = await backend.database.query<{ handle: string }>(
    'select handle from vlm_handles order by handle',
  );
  const addresses = businesses.map(({ handle }) => `${handle}@${backend.settings.inboxDomain}`);
  return sitePage(
    'Mail for this server',
    markup`${
      addresses.length > 0
        ? sampleForm(addresses)
        : markup`<p class="soft">
              No business has an address yet: it gets one with its name, in Settings → Business.
            </p>`
    }
      <h2>Mail of your own</h2>
      <p>
        Save an e-mail as a file, as it was sent (.eml), and drop it here. It reaches the business
        whose address it’s sent to.
      </p>
      <form method="post" action="/inbox" enctype="multipart/form-data">
        <label>
          E-mails
          <input type="file" name="mail" accept=".eml,message/rfc822" multiple required />
        </label>
        <button>Deliver</button>
      </form>`,
  );
}

function sampleForm(addresses: string[]): Markup {
  return markup`<h2>Send a sample mail</h2>
    <form method="post" action="/inbox/sample">
      <label>
        To
        <select name="to">
          ${addresses.map((address) => markup`<option>${address}</option>`)}
        </select>
      </label>
      ${Object.keys(SAMPLE_MAILS).map(
        (subject) => markup`<button name="subject" value="${subject}">${subject}</button>`,
      )}
    </form>`;
}

export async function sendSample(backend: Backend, request: Request): Promise<Response> {
  const form = new URLSearchParams(await request.text());
  const subject = form.get('subject') ?? '';
  if (!Object.hasOwn(SAMPLE_MAILS, subject)) throw new Refusal(400, {});
  const mail = await sampleMail(subject, form.get('to') ?? '');
  return delivered([[subject, await receiveMail(backend, mail)]]);
}

/** Takes the page's files, or one mail as the body of a request. */
export async function deliverToInbox(backend: Backend, request: Request): Promise<Response> {
  if (!request.headers.get('content-type')?.startsWith('multipart/form-data')) {
    const reached = await receiveMail(backend, new Uint8Array(await request.arrayBuffer()));
    return Response.json({ reached }, { status: reached.length > 0 ? 200 : 404 });
  }
  const files = (await request.formData())
    .getAll('mail')
    .filter((file): file is File => typeof file !== 'string');
  return delivered(
    await Promise.all(
      files.map(async (file): Promise<Delivery> => {
        const mail = new Uint8Array(await file.arrayBuffer());
        return [file.name, await receiveMail(backend, mail)];
      }),
    ),
  );
}

type Delivery = [name: string, reached: string[]];

function delivered(mails: Delivery[]): Response {
  const results = mails.map(
    ([name, reached]) =>
      markup`<li>
        <strong>${name}</strong>
        <span class="soft">
          ${reached.length > 0 ? `has reached ${reached.join(', ')}` : 'names no address of a business here'}
        </span>
      </li>`,
  );
  return sitePage(
    'Delivered',
    markup`<ul class="rows">
        ${results}
      </ul>
      <p><a href="/inbox">More mail</a></p>`,
  );
}
