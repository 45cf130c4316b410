import { markup } from '#core/markup';
import type { Backend } from '../backend';
import { receiveMail } from '../mail/received-mail';
import { sitePage } from './site-page';

/** Where mail arrives on this machine: no mail server brings any. */
export async function inboxPage(backend: Backend): Promise<Response> {
  const businesses = await backend.database.query<{ handle: string }>(
    'select handle from vlm_handles order by handle',
  );
  const addresses = businesses.map(
    ({ handle }) => markup`<li>${handle}@${backend.settings.inboxDomain}</li>`,
  );
  return sitePage(
    'Mail for this server',
    markup`<p>
        Save an e-mail as a file, as it was sent (.eml), and drop it here. It reaches the business
        whose address it’s sent to:
      </p>
      ${
        addresses.length > 0
          ? markup`<ul>
              ${addresses}
            </ul>`
          : markup`<p class="soft">No business has an address yet: it gets one with its name.</p>`
      }
      <form method="post" action="/inbox" enctype="multipart/form-data">
        <label>
          E-mails
          <input type="file" name="mail" accept=".eml,message/rfc822" multiple required />
        </label>
        <button>Deliver</button>
      </form>`,
  );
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
  const results = await Promise.all(
    files.map(async (file) => {
      const reached = await receiveMail(backend, new Uint8Array(await file.arrayBuffer()));
      return markup`<li>
        <strong>${file.name}</strong>
        <span class="soft">
          ${reached.length > 0 ? `has reached ${reached.join(', ')}` : 'names no address of a business here'}
        </span>
      </li>`;
    }),
  );
  return sitePage(
    'Delivered',
    markup`<ul class="rows">
        ${results}
      </ul>
      <p><a href="/inbox">More mail</a></p>`,
  );
}
