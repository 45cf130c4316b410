/*
 * Builds quote and invoice e-mails from one sample invoice and checks the words, amounts and links
 * that come out. Changes to the sample go through mail, which works out the totals and returns the
 * HTML; textOf then reduces that to visible words, so most expectations don't depend on the
 * markup. Records and settings are shared module state, so each test starts from lists, a site
 * address and business details that beforeEach puts back. The link module is replaced, which makes
 * the tokens predictable and their creation countable.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { docGstTotal, docSubtotal, docTotal } from '#core/money';
import type { Doc, Photo } from '#core/types';
import { businessDefaults, BIZ } from '#data/business';
import { hold, lists } from '#data/lists';
import { SETTINGS } from '#platform/build-settings';
import { generateApprovalToken } from './customer-links';
import { buildHtmlEmail, emailBody } from './doc-email';

// The fixed 'fresh' token lets whole links be compared, and the vi.fn wrapper lets a test count
// how often a token was made.
vi.mock('./customer-links', () => ({
  approvalURL: (token: string) => `https://site.example/approve?token=${token}`,
  payURL: (token: string) => `https://site.example/pay?token=${token}`,
  generateApprovalToken: vi.fn(() => 'fresh'),
}));

/**
 * Three taps at $100 make $300, 10% GST adds $30 and the total is $330; the expectations below
 * rest on these sums. There is no dueDate, so the due day is worked out from the date: 1 July
 * gives 08/07/2026.
 */
const invoice: Doc = {
  id: 'd_1',
  number: 'INV-001',
  type: 'invoice',
  status: 'sent',
  date: '2026-07-01',
  customerName: 'Anna Reed',
  gst: '10',
  items: [{ desc: 'Tap', qty: '3', price: '100', unit: 'item' }],
};

/**
 * The changes replace whole fields, so a new items array drops the tap. The totals are taken from
 * the merged document and therefore follow changed items or GST.
 */
function mail(changes: Partial<Doc>): string {
  const doc = { ...invoice, ...changes };
  return buildHtmlEmail(doc, docSubtotal(doc), docGstTotal(doc), docTotal(doc)).text;
}

/** What a reader sees, with one blank between any two pieces. */
function textOf(html: string): string {
  // Starting at the body leaves the page head out. Each tag becomes a blank, so neighbouring cells
  // don't run together, and the last step shrinks every run of whitespace to one blank.
  return html
    .slice(html.indexOf('<body'))
    .replace(/<[^>]+>/g, ' ')
    .replaceAll('&nbsp;', ' ')
    .replace(/\s+/g, ' ');
}

beforeEach(() => {
  // This clears the recorded calls but keeps the mock's implementation, so the counts of one test
  // don't reach the next.
  vi.clearAllMocks();
  hold('docs', []);
  hold('jobs', []);
  SETTINGS.SITE_URL = 'https://site.example';
  // BIZ is one shared object that tests write to, so the defaults are laid over it again before
  // the name is set.
  Object.assign(BIZ, businessDefaults(), { name: 'Grove Plumbing' });
});

test('a quote gets its approval link once, on the record too', () => {
  const quote: Doc = { ...invoice, type: 'quote', number: 'QT-001' };
  const other: Doc = { ...quote, id: 'd_2' };
  // The list holds a copy, so the quote passed in below is a different object from the stored one.
  hold('docs', [{ ...quote }, other]);
  expect(emailBody(quote, 300, 30, 330)).toBe(
    [
      'Hi Anna Reed,',
      '',
      'Please find your quote attached for the requested works.',
      '',
      'Approve quote: https://site.example/approve?token=fresh',
      '',
      'QUOTE #QT-001',
      'Total: $330.00',
      '',
      'Thanks,',
      'Grove Plumbing',
    ].join('\n'),
  );
  // The quote passed in still has no token, so this second build has to find 'fresh' on the stored
  // record. The closing quote mark in the expected text shows that the link ends right after the
  // token.
  expect(buildHtmlEmail(quote, 300, 30, 330).text).toContain('approve?token=fresh"');
  expect(generateApprovalToken).toHaveBeenCalledTimes(1);
  // The second quote differs just by its id and must stay without a token.
  expect(lists.docs.map(({ approvalToken }) => approvalToken)).toEqual(['fresh', undefined]);
  // An invoice needs no approval, so building one leaves the count at one.
  mail({});
  expect(generateApprovalToken).toHaveBeenCalledTimes(1);
});

test('an inbox shows which paper it is, and has no room for the marker', () => {
  // The entity's name is made of letters and would fail the pattern below, so it is first turned
  // into the character it stands for, which is neither letter nor digit.
  const shown = textOf(mail({})).replaceAll('&zwnj;', '\u200c').slice(0, 300);
  // After the total, the rest of the 300 characters may hold no letter or digit, so an inbox
  // preview of that length shows no later text.
  expect(shown).toMatch(/^ Invoice INV-001, \$330\.00[^\p{L}\p{N}]+$/u);
});

test('nothing from a record or a setting becomes markup', () => {
  // The leading quote mark would end an attribute and the bracket would end a tag, so the text
  // tests both places where a value can land.
  const evil = `" onclick="alert(1)"><script>alert(1)</script>`;
  for (const field of [
    'name',
    'abn',
    'phone',
    'email',
    'web',
    'review',
    'bank',
    'payid',
  ] as const) {
    BIZ[field] = evil;
  }
  Object.assign(BIZ, { accName: evil, bsb: evil, acc: evil });
  BIZ.licences = [{ authority: evil, number: evil }];
  // The pay token, deposit and photo are there to bring out further parts of the mail that print
  // or link something.
  const texts: Partial<Doc> = {
    number: evil,
    date: evil,
    dueDate: evil,
    customerName: evil,
    siteAddress: evil,
    scope: evil,
    items: [{ desc: evil, qty: evil, price: evil, unit: evil }],
    photos: [{ id: 'p_1', label: 'site', publicId: evil }],
    payToken: 'ff',
    depositRequired: true,
    depositAmount: 50,
  };
  // An itemised invoice, a bundle and a quote are drawn differently, so each gets the same texts.
  for (const doc of [texts, { ...texts, bundle: true }, { ...texts, type: 'quote' as const }]) {
    const html = mail(doc);
    // Escaped text may still contain these words; what must not appear is a raw bracket before
    // script or a raw quote mark before onclick.
    expect(html).not.toMatch(/<script|" onclick/);
  }
});

// With $130 paid, 330 - 130 leaves $200; with $329.51 paid, the last $0.49 is still owed. An
// invoice marked paid by hand owes nothing although just $130 is recorded, and one with a total of
// zero is neither payable nor called paid.
test.each<{ doc: Partial<Doc>; says: string[]; never: string[] }>([
  {
    doc: { amountPaid: 130 },
    says: [
      'Pay Now — $200.00',
      'TOTAL $330.00 Paid -$130.00 Balance Due $200.00 Due Date 08/07/2026',
    ],
    never: ['PAID IN FULL', '✓ Paid'],
  },
  {
    doc: { amountPaid: 329.51, bundle: true },
    says: [
      '3× Tap Includes GST (10%): $30.00 TOTAL $330.00 Paid -$329.51 Balance Due $0.49 Due 08/07/2026',
    ],
    never: ['Pay Now', 'Subtotal'],
  },
  {
    doc: { amountPaid: 330 },
    says: ['Tax Invoice ✓ Paid', 'Paid -$330.00 ✓ PAID IN FULL • Balance $0.00'],
    never: ['Pay Now', 'Balance Due', 'Due Date'],
  },
  {
    doc: { status: 'paid', amountPaid: 130, bundle: true },
    says: ['Paid -$130.00 ✓ PAID IN FULL • Balance $0.00'],
    never: ['Pay Now', 'Balance Due', '$200.00'],
  },
  {
    doc: { items: [], gst: '0' },
    says: ['TOTAL $0.00 Due Date'],
    never: ['Pay Now', 'GST', 'PAID'],
  },
])('an invoice with $doc says what is owing', ({ doc, says, never }) => {
  const text = textOf(mail(doc));
  for (const part of says) expect(text).toContain(part);
  for (const part of never) expect(text).not.toContain(part);
});

// Each row pairs business settings with the payment text expected in the deposit box; without any
// account or PayID that text is empty.
test.each([
  [{}, ''],
  [{ payid: '0400 000 000' }, 'PayID: 0400 000 000'],
  [{ acc: '1234', payid: '0400' }, 'AC#: 1234 Ref: INV-001 deposit PayID: 0400'],
])('a business with %o asks for its deposit there', (settings, ways) => {
  Object.assign(BIZ, settings);
  const text = textOf(mail({ type: 'quote', depositRequired: true }));
  // The group takes what stands between the box's last fixed words and the business name that
  // follows, without the blank before that name.
  expect(/Required before work begins (.*?) ?Grove Plumbing/.exec(text)?.[1]).toBe(ways);
  // The same settings decide whether an ordinary invoice has its payment section.
  expect(textOf(mail({})).includes('How to Pay')).toBe(ways !== '');
});

test('a saved customer is greeted by the name that they have now', () => {
  hold('custs', [{ id: 'c_1', name: 'Anna Hill' }]);
  // The document keeps the old name, Anna Reed, so the greeting can become Anna Hill just by way
  // of customerId.
  const doc = { ...invoice, customerId: 'c_1' };
  expect(textOf(mail(doc))).toContain('Hi Anna Hill,');
  expect(emailBody(doc, 300, 30, 330)).toContain('Hi Anna Hill,');
  // beforeEach refills docs and jobs but not custs, so this list is emptied here.
  hold('custs', []);
});

test('the gallery shows each uploaded photo of job and document once', () => {
  const photo = (id: string, label: Photo['label'], publicId?: string): Photo => ({
    id,
    label,
    publicId,
  });
  // This photo belongs to both the job and the document, yet x/1 may appear in the link once.
  const shared = photo('p_1', 'before', 'x/1');
  hold('jobs', [{ id: 'j_1', photos: [shared, photo('p_2', 'after', 'x/2')] }]);
  const photos = [shared, photo('p_3', 'site', 'x/3'), photo('p_4', 'general', 'x/4')];
  const link = /href="([^"]*job-photos[^"]*)"/.exec(mail({ jobId: 'j_1', photos }))![1];
  // Before and after photos have their own parameters, while site and general ones share g, joined
  // by an encoded bar.
  expect(link!.replaceAll('&amp;', '&')).toBe(
    'https://site.example/job-photos?job=INV-001&name=Anna%20Reed&b=x%2F1&a=x%2F2&g=x%2F3%7Cx%2F4',
  );
  // A photo without a publicId has not been uploaded, so it brings no gallery.
  expect(mail({ photos: [photo('p_5', 'site')] })).not.toContain('Photos');
});
