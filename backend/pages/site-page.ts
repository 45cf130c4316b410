import { type Markup, markup } from '#core/markup';
import type { Business } from '../documents/customer-links';

/** Nothing but our own style sheet: what these pages show comes from outside. */
const POLICY =
  "default-src 'none'; style-src 'self'; font-src 'self'; img-src 'self' data:; " +
  "frame-src 'self'; form-action 'self'; base-uri 'none'; frame-ancestors 'none'";

const PRODUCT = 'Kestravon';

/** A page of the public site. */
export function sitePage(title: string, content: Markup, status = 200): Response {
  return page(title, PRODUCT, markup`<header class="product">${PRODUCT}</header>`, content, status);
}

/** A page that a business shows its customers: it stands under the business's own name. */
export function businessPage(
  business: Business,
  title: string,
  content: Markup,
  status = 200,
): Response {
  const { name, abn, phone, email, web } = business;
  const head = markup`<header class="business">
    <strong>${name || PRODUCT}</strong>
    ${abn ? markup`<span>ABN ${abn}</span>` : ''}
    ${phone ? markup`<a href="tel:${phone}">${phone}</a>` : ''}
    ${email ? markup`<a href="mailto:${email}">${email}</a>` : ''}
    ${web ? markup`<span>${web}</span>` : ''}
  </header>`;
  const foot = markup`<footer>Powered by ${PRODUCT} · <a href="/privacy">Privacy</a></footer>`;
  return page(title, name || PRODUCT, head, markup`${content} ${foot}`, status);
}

function page(
  title: string,
  site: string,
  head: Markup,
  content: Markup,
  status: number,
): Response {
  const { text } = markup`<!doctype html>
    <html lang="en-AU">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>${title} · ${site}</title>
        <link rel="icon" href="data:," />
        <link rel="stylesheet" href="/site.css" />
      </head>
      <body>
        ${head}
        <main>
          <h1>${title}</h1>
          ${content}
        </main>
      </body>
    </html>`;
  return new Response(text, {
    status,
    headers: {
      'Content-Type': 'text/html; charset=utf-8',
      'Content-Security-Policy': POLICY,
      // Addresses of these pages hold tokens.
      'Referrer-Policy': 'no-referrer',
      'Cache-Control': 'no-store',
    },
  });
}

/** After a form has changed something: reloading the page it leads to sends nothing again. */
export function seeOther(path: string): Response {
  return new Response(null, { status: 303, headers: { Location: path } });
}
