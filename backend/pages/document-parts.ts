import { fmtDate } from '#core/days';
import { dueDay } from '#core/document-figures';
import { gstLabel, scopeOf, UNITS } from '#core/document-lines';
import { type Markup, markup } from '#core/markup';
import { docSubtotal, docTotal, dollars, eachPrice, lineTotal, shownGst } from '#core/money';
import { toNumber } from '#core/numbers';
import { listed } from '#core/text';
import type { Doc, LineItem } from '#core/types';
import type { Business } from '../documents/customer-links';
import { businessPage, sitePage } from './site-page';

/** The document as its customer sees it in the mail: whom and what it is for, and the money. */
export function documentParts(doc: Partial<Doc>): Markup {
  const due = doc.type === 'invoice' && `due ${fmtDate(dueDay(doc))}`;
  const about = [doc.customerName, doc.siteAddress, listed(doc.date && fmtDate(doc.date), due)];
  return markup`
    ${about.filter((line) => !!line).map((line) => markup`<p class="about">${line!}</p>`)}
    ${doc.items ? markup`${doc.bundle ? scope(doc) : lines(doc.items)} ${totals(doc)}` : ''}
    ${
      doc.notes
        ? markup`<h2>Notes and terms</h2>
            <p class="typed">${doc.notes}</p>`
        : ''
    }
  `;
}

function lines(items: readonly LineItem[]): Markup {
  return markup`<table>
    <tbody>
      ${items.map(
        (line) =>
          markup`<tr>
            <td>
              <span class="typed">${line.desc}</span>
              ${unitPrice(line)}
            </td>
            <td>${dollars(lineTotal(line))}</td>
          </tr>`,
      )}
    </tbody>
  </table>`;
}

/** '4 × $95.00 per hour'; nothing for one item, whose amount says it all. */
function unitPrice({ qty, price, unit = '' }: LineItem): Markup | string {
  const per = unit in UNITS && unit !== 'item' ? ` per ${UNITS[unit]}`.toLowerCase() : '';
  return toNumber(qty) === 1 && !per
    ? ''
    : markup`<span class="soft">${toNumber(qty)} × ${eachPrice(price)}${per}</span>`;
}

/** What a customer sees who gets one price for the whole work. */
function scope(doc: Partial<Doc>): Markup {
  return markup`<h2>Scope of work</h2>
    ${
      doc.scope?.trim()
        ? markup`<p class="typed">${doc.scope.trim()}</p>`
        : markup`<ul>
            ${scopeOf(doc).map((work) => markup`<li>${work}</li>`)}
          </ul>`
    }`;
}

function totals(doc: Partial<Doc>): Markup {
  const gst = shownGst(doc);
  const paid = toNumber(doc.amountPaid);
  return markup`<dl class="totals">
    ${doc.bundle ? '' : amount('Subtotal', docSubtotal(doc))}
    ${gst ? amount(gstLabel(doc), gst) : ''}
    ${amount('Total', docTotal(doc), 'total')} ${paid ? amount('Paid', -paid) : ''}
  </dl>`;
}

function amount(label: string, value: number, kind = ''): Markup {
  return markup`<dt class="${kind}">${label}</dt>
    <dd class="${kind}">${dollars(value)}</dd>`;
}

/** Where a bank transfer goes; nothing when the business gives no account. */
export function bankDetails(business: Business, reference: string): Markup | '' {
  const { bank, accName, bsb, acc, payid } = business;
  if (!acc && !payid) return '';
  const details = { Bank: bank, Name: accName, BSB: bsb, 'Account number': acc, PayID: payid };
  return markup`<dl>
    ${Object.entries({ ...details, Reference: reference })
      .filter(([, value]) => !!value)
      .map(
        ([label, value]) =>
          markup`<dt>${label}</dt>
            <dd>${value!}</dd>`,
      )}
  </dl>`;
}

/** The same for a link that never was, one that is over, and one that leads to something else. */
export function unknownLink(): Response {
  return sitePage(
    'This link doesn’t work',
    markup`<p>
      Open the whole link from your email, or ask the business that sent it to you for a new one.
    </p>`,
    404,
  );
}

export function withdrawnPage(business: Business, what: string): Response {
  return businessPage(
    business,
    `This ${what} isn’t available`,
    markup`<p>
      It may have been replaced by another one. Please ask ${business.name || 'the business'}.
    </p>`,
    404,
  );
}
