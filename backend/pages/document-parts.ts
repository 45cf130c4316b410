import { fmtDate } from '#core/days';
import { docSubtotal, docTotal, shownGst } from '#core/money';
import { toNumber } from '#core/numbers';
import { fmtMoney, fmtPrice } from '#core/text';
import type { Doc, LineItem } from '#core/types';
import type { Business } from '../documents/customer-links';
import { type Html, html } from './html';
import { businessPage, sitePage } from './site-page';

const UNITS: Record<string, string> = { hr: ' per hour', day: ' per day', m2: ' per m²' };

/** The document as its customer sees it in the mail: whom and what it is for, and the money. */
export function documentParts(doc: Partial<Doc>): Html {
  const due = doc.type === 'invoice' && doc.dueDate ? `due ${fmtDate(doc.dueDate)}` : '';
  const dates = [doc.date ? fmtDate(doc.date) : '', due].filter((date) => date !== '').join(', ');
  const about = [doc.customerName, doc.siteAddress, dates];
  return html`
    ${about.filter((line) => !!line).map((line) => html`<p class="about">${line!}</p>`)}
    ${doc.items ? html`${doc.bundle ? scope(doc) : lines(doc.items)} ${totals(doc)}` : ''}
    ${
      doc.notes
        ? html`<h2>Notes and terms</h2>
            <p class="typed">${doc.notes}</p>`
        : ''
    }
  `;
}

function lines(items: LineItem[]): Html {
  return html`<table>
    <tbody>
      ${items.map(
        (line) =>
          html`<tr>
            <td>
              <span class="typed">${line.desc}</span>
              ${unitPrice(line)}
            </td>
            <td>$${fmtMoney(toNumber(line.qty) * toNumber(line.price))}</td>
          </tr>`,
      )}
    </tbody>
  </table>`;
}

/** '4 × $95.00 per hour'; nothing for one item, whose amount says it all. */
function unitPrice({ qty, price, unit = '' }: LineItem): Html | string {
  const per = UNITS[unit] ?? '';
  return toNumber(qty) === 1 && !per
    ? ''
    : html`<span class="soft">${toNumber(qty)} × $${fmtPrice(price)}${per}</span>`;
}

/** What a customer sees who gets one price for the whole work. */
function scope({ scope, items = [] }: Partial<Doc>): Html {
  return html`<h2>Scope of work</h2>
    ${
      scope?.trim()
        ? html`<p class="typed">${scope.trim()}</p>`
        : html`<ul>
            ${items.map(
              ({ qty, desc }) =>
                html`<li>
                  ${[0, 1].includes(toNumber(qty)) ? '' : `${toNumber(qty)} × `}${desc}
                </li>`,
            )}
          </ul>`
    }`;
}

function totals(doc: Partial<Doc>): Html {
  const gst = shownGst(doc);
  const paid = toNumber(doc.amountPaid);
  return html`<dl class="totals">
    ${doc.bundle ? '' : amount('Subtotal', docSubtotal(doc))}
    ${gst ? amount(doc.bundle ? 'Includes GST (10%)' : 'GST (10%)', gst) : ''}
    ${amount('Total', docTotal(doc), 'total')} ${paid ? amount('Paid', -paid) : ''}
  </dl>`;
}

function amount(label: string, value: number, kind = ''): Html {
  return html`<dt class="${kind}">${label}</dt>
    <dd class="${kind}">${value < 0 ? '−' : ''}$${fmtMoney(Math.abs(value))}</dd>`;
}

/** Where a bank transfer goes; nothing when the business gives no account. */
export function bankDetails(business: Business, reference: string): Html | '' {
  const { bank, accName, bsb, acc, payid } = business;
  if (!acc && !payid) return '';
  const details = { Bank: bank, Name: accName, BSB: bsb, 'Account number': acc, PayID: payid };
  return html`<dl>
    ${Object.entries({ ...details, Reference: reference })
      .filter(([, value]) => !!value)
      .map(
        ([label, value]) =>
          html`<dt>${label}</dt>
            <dd>${value!}</dd>`,
      )}
  </dl>`;
}

/** The same for a link that never was, one that is over, and one that leads to something else. */
export function unknownLink(): Response {
  return sitePage(
    'This link doesn’t work',
    html`<p>
      Open the whole link from your email, or ask the business that sent it to you for a new one.
    </p>`,
    404,
  );
}

export function withdrawnPage(business: Business, what: string): Response {
  return businessPage(
    business,
    `This ${what} isn’t available`,
    html`<p>
      It may have been replaced by another one. Please ask ${business.name || 'the business'}.
    </p>`,
    404,
  );
}
