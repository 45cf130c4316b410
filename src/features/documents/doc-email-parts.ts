import { fmtShort } from '#core/days';
import {
  balanceDue,
  depositOf,
  dueDay,
  isPaidInvoice,
  issueDay,
  kindOf,
} from '#core/document-figures';
import { joined, type Markup, markup, type MarkupValue } from '#core/markup';
import { dollars } from '#core/money';
import { LEAST_CARD_PAYMENT } from '#core/payment-methods';
import type { Doc, Photo } from '#core/types';
import { BIZ } from '#data/business';
import { find } from '#data/records';
import { generatePhotoGalleryLink } from '#features/photos/photo-gallery-link';
import { _docLicences } from '#features/settings/licences';
import { bankAccount } from './bank-account';
import { approvalURL, payURL } from './customer-links';
import {
  block,
  button,
  CAPITALS,
  details,
  GOLD,
  GOLD_TEXT,
  GREEN,
  GREY,
  HAIRLINE,
  INK,
  line,
  row,
  table,
  WARM_TINT,
} from '#services/mail-parts';
import { billedName } from './doc-recipient';

export function letterhead(): Markup[] {
  const muted = 'margin:4px 0 0;font-size:13px;color:#3f3310';
  const contact = [BIZ.phone, BIZ.email, BIZ.web];
  return [
    block([
      line(BIZ.name, `font-size:22px;font-weight:bold;color:${INK}`),
      listed(registrations(), muted),
    ]),
    block(listed(contact, `margin:4px 0 0;font-size:13px;color:${INK}`), 'right'),
  ];
}

/** The ABN and the trade licences. */
function registrations(): string[] {
  const licences = _docLicences().map(({ label, number }) => `${label}: ${number}`);
  return [BIZ.abn && `ABN: ${BIZ.abn}`, ...licences];
}

function listed(texts: readonly string[], style: string): Markup[] {
  return texts.filter(Boolean).map((text) => line(text, style));
}

export function banner(doc: Doc): Markup[] {
  const badge = markup`<span style="display:inline-block;margin-left:8px;padding:2px 8px;border-radius:4px;background:${GREEN};color:#ffffff;letter-spacing:0;text-transform:none">✓ Paid</span>`;
  const muted = 'margin:0 0 4px;font-size:13px;color:#c4c4c4';
  return [
    block([
      line([kindOf(doc), isPaidInvoice(doc) && badge], `font-size:12px;color:${GOLD};${CAPITALS}`),
      line(doc.number, 'margin:6px 0 0;font-size:24px;font-weight:bold;color:#ffffff'),
    ]),
    block(
      [
        line(`Date: ${fmtShort(issueDay(doc))}`, muted),
        doc.type === 'invoice' && line(`Due: ${fmtShort(dueDay(doc))}`, `${muted};color:#ff9b9b`),
        doc.siteAddress && line(doc.siteAddress, muted),
      ],
      'right',
    ),
  ];
}

export function greeting(doc: Doc): Markup[] {
  const text =
    doc.type === 'invoice'
      ? 'Please find your invoice attached for recent works completed. We truly appreciate your business.'
      : 'Please find your quote attached for the requested works. We would love the opportunity to carry out this work for you.';
  return [line(`Hi ${billedName(doc) || 'there'},`, 'margin:0 0 12px'), line(text)];
}

/** What the customer can do at once. */
export function actions(doc: Doc): Markup[] {
  const buttons: Markup[] = [];
  if (doc.type === 'invoice') {
    const balance = balanceDue(doc);
    if (balance >= LEAST_CARD_PAYMENT) {
      const label = `💲 Pay Now — ${dollars(balance)}`;
      buttons.push(button(label, payURL(doc.payToken ?? ''), 'background:#635bff;color:#ffffff'));
    }
  } else {
    const url = approvalURL(doc.approvalToken ?? '');
    buttons.push(button('✓ Approve Quote', url, `background:#4caf7d;color:${INK}`));
  }
  const gallery = generatePhotoGalleryLink({ ...doc, photos: photosOf(doc) });
  if (gallery) {
    buttons.push(
      button('📷 View Job Photos', gallery, `background:${GOLD};color:${INK}`),
      line(
        "Photos are available for 60 days. Download the zip from that page if you'd like to keep them.",
        `font-size:12px;color:${GREY};text-align:center`,
      ),
    );
  }
  return buttons;
}

/** The photos of the job and of the document, each once. */
function photosOf(doc: Doc): Photo[] {
  const photos = new Map<string, Photo>();
  for (const photo of [...(find('jobs', doc.jobId)?.photos ?? []), ...(doc.photos ?? [])]) {
    const key = photo?.publicId || photo?.url || photo?.id;
    if (key && !photos.has(key)) photos.set(key, photo);
  }
  return [...photos.values()];
}

export function depositBox(doc: Doc): MarkupValue {
  const deposit = depositOf(doc);
  if (!deposit) return '';
  const content = [
    line('50% Deposit Required', `font-size:13px;color:${GOLD_TEXT};${CAPITALS}`),
    line(dollars(deposit), 'margin:6px 0;font-size:26px;font-weight:bold'),
    line('Required before work begins', 'margin:0 0 12px'),
    bankDetails(`${doc.number} deposit`),
    details(['PayID', BIZ.payid]),
  ];
  return table(
    row(content, 'padding:16px;font-size:15px'),
    `border:2px solid ${GOLD};border-radius:8px;background:${WARM_TINT}`,
  );
}

export function howToPay(doc: Doc): MarkupValue {
  const bank = bankDetails(doc.number);
  if (doc.type !== 'invoice' || !(bank || BIZ.payid)) return '';
  const heading = (text: string): Markup => line(text, 'margin:0 0 6px;font-weight:bold');
  return table(
    [
      row('How to Pay', `padding:10px 16px;background:${GOLD};font-size:13px;${CAPITALS}`),
      row(
        [
          bank && block([heading('Bank Transfer'), bank]),
          BIZ.payid && block([heading('PayID'), line(BIZ.payid)]),
        ],
        'padding:16px;font-size:15px',
      ),
    ],
    `border:${HAIRLINE};border-radius:8px;background:#fafafa`,
  );
}

function bankDetails(reference: string): Markup | '' {
  const account = bankAccount();
  return account.length ? details(...account, ['Ref', reference]) : '';
}

export function review(): MarkupValue {
  if (!BIZ.review) return '';
  return [
    line(
      'Enjoying our work? A Google review means the world to a small business.',
      `margin:0 0 6px;font-size:14px;color:${GREY};text-align:center`,
    ),
    button(
      '⭐ Leave a Google Review',
      webAddress(BIZ.review),
      `background:#ffffff;color:${INK};border:1px solid #bdbdbd`,
    ),
  ];
}

/** The settings take an address with or without its scheme. */
function webAddress(typed: string): string {
  return /^https?:/i.test(typed) ? typed : `http://${typed}`;
}

export function footer(): Markup[] {
  const web = markup`<a href="${webAddress(BIZ.web)}" style="color:${GOLD_TEXT}">${BIZ.web}</a>`;
  return [
    line(joined([BIZ.name, ...registrations(), BIZ.phone], ' • ')),
    ...(BIZ.web ? [line(web, 'margin:6px 0 0')] : []),
  ];
}
