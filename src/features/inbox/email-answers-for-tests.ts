/*
 * Holds mails as plain data, each with what reading it must give. One order is wrapped in the
 * three ways in which mail programs carry older text along, and most samples set a newer remark
 * before, below or between such a wrapping. What is expected starts from the order's own values,
 * and a sample overwrites just those that its remark changes. The tests of the email details read
 * the whole list twice, with nobody and with everybody in it saved as a customer, so names and
 * addresses here have to agree with one another.
 */
import type { Customer } from '#core/types';
import { type EmailSample, SAMPLE_OWNER } from './emails-for-tests';

/**
 * What people write after an order, as their mail programs send it. All but a few answer one order of
 * an agency, which each mail quotes.
 */
interface EmailAnswer extends EmailSample {
  /** What the sender calls themselves. */
  senderName?: string;
  /** How the text begins that the card shows. */
  says: string;
}

/**
 * Marks the mails that the user passes on from their own address. The tests hand these over
 * without a sender, so whose order it is has to come from the forwarded text.
 */
const own = SAMPLE_OWNER.login;
/**
 * Spread into the samples that the agency sends. The address is also that of the saved agency
 * below. The name is a person's, yet the samples expect the agency's name as 'from', so the
 * sender's name alone doesn't settle who the customer is.
 */
const agency = { sender: 'tara.whitlock@harbourline.example', senderName: 'Tara Whitlock' };

/**
 * Has two phone numbers and two street addresses: the tenant's and the site's above the farewell,
 * the agency's own in the signature. Only the first of each belongs in what is expected, so 220
 * Queens Parade must never be read as the site. One sample puts a notice in front of the order by
 * replacing 'Hi Sam,'; if the greeting were changed here alone, that replacement would find
 * nothing and the sample would pass without testing a notice.
 */
const ORDER = `Hi Sam,

Please attend to the below at your earliest convenience.

Work Order No: 104233
Property Address: 14/220 Days Road, Grange QLD 4051
Tenant: Priya Nolan
Mobile: 0491 570 156
Due Date: 18/01/2027

Job Details:
The kitchen mixer tap is dripping and the cupboard below is wet.

Kind regards,

Tara Whitlock
Property Manager
Harbourline Property Group
P (07) 5550 1400 | 220 Queens Parade, Ashgrove QLD 4060`;

/** What the order says as long as nothing newer does. */
const ORDERED = {
  from: 'Harbourline Property Group',
  address: '14/220 Days Road, Grange QLD 4051',
  siteContact: 'Priya Nolan — 0491 570 156',
  dueDate: '18/01/2027',
  orderNo: '104233',
  jobType: 'Tap',
};

/**
 * Names the order's number and the site, but neither state nor postcode. The sample that is called
 * off without the order below has nothing else to go by, and therefore expects '14/220 Days Road,
 * Grange' instead of the full address. The samples put 'Re:', 'RE:', 'Fwd:' or 'FW:' in front.
 */
const SUBJECT = 'Work Order 104233 - 14/220 Days Road, Grange';

/**
 * Quotes a text as mail programs do that mark each line. It can be applied to its own result,
 * which is how the samples get an order that has been quoted twice.
 */
function quoted(text: string): string {
  // With the m flag ^ matches at the start of each line, empty ones included. A line that was
  // quoted before would then begin with '> >', which the second step closes up: 'Hi Sam,' becomes
  // '> Hi Sam,' the first time and '>> Hi Sam,' the second.
  return text.replace(/^/gm, '> ').replace(/^> >/gm, '>>');
}

/**
 * The only one of the three wrappings with a mark before each line of the order. Its heading is
 * broken before 'wrote:', so it has to be recognised across two lines. Samples that quote it once
 * more turn both heading lines into marked ones too.
 */
const WEB_MAIL = `On Mon, 4 Jan 2027 at 9:12 am, Tara Whitlock <tara.whitlock@harbourline.example>
wrote:

${quoted(ORDER)}`;

/**
 * No marks here: only the block of headings shows where the older text begins, and the order below
 * it looks like newly written text. The block also names the user with their address, who must not
 * be taken for the customer. One sample is this wrapping alone, with a notice inside and nothing
 * new above, and so it doesn't count as an answer.
 */
const OFFICE_MAIL = `From: Tara Whitlock <tara.whitlock@harbourline.example>
Sent: Monday, 4 January 2027 9:12 AM
To: Sam Reed <sam@reedmaintenance.example>
Subject: ${SUBJECT}

${ORDER}`;

/**
 * Also without marks, but with a line of dashes above the headings. The date among them, 4/1/27,
 * is the day the mail was sent; the due date stays the order's 18/01/2027 unless the new text
 * names another, such as 'Friday 22/1', which is expected just as written: '22/1'.
 */
const PHONE_MAIL = `-------- Original message --------
From: Tara Whitlock <tara.whitlock@harbourline.example>
Date: 4/1/27 9:12 am (GMT+10:00)
To: Sam Reed <sam@reedmaintenance.example>
Subject: ${SUBJECT}

${ORDER}`;

/** Everybody who is in these mails. */
export const ANSWERING: readonly Customer[] = [
  { id: 'agency', name: 'Harbourline Property Group', email: agency.sender, phone: '07 5550 1400' },
  { id: 'priya', name: 'Priya Nolan', email: 'priya.nolan@gmail.com', phone: '0491 570 156' },
  { id: 'colin', name: 'Colin Marsh', email: 'colinmarsh51@bigpond.com', phone: '0491 570 157' },
  { id: 'mick', name: 'Dalgleish Building Pty Ltd', email: 'mick@dalgleishbuilding.example' },
  { id: 'brett', name: 'Brett Lang', phone: '0491 570 110' },
  { id: 'sam', name: 'Sam Reed', phone: SAMPLE_OWNER.phone },
];

/**
 * Only the fields named in 'reads' are compared, so a sample leaves out what it doesn't settle. An
 * empty 'says' means that the mail isn't an answer to anything. 'from' has to be spelled as the
 * name in ANSWERING, since the tests look up the expected customer by it. A correction may be
 * partial: 'Correct address is 9/220 Days Road' replaces unit and street, while the suburb comes
 * from the order, which gives '9/220 Days Road, Grange QLD 4051'. Numbers, dates and addresses
 * that mean something else, such as the office with the keys, leave the order's values alone.
 */
export const EMAIL_ANSWERS: readonly EmailAnswer[] = [
  {
    name: 'the wrong unit',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `Wrong unit! Correct address is 9/220 Days Road\n\n${WEB_MAIL}`,
    says: 'Wrong unit! Correct address is 9/220 Days Road',
    reads: { ...ORDERED, address: '9/220 Days Road, Grange QLD 4051' },
  },
  {
    name: 'the wrong unit, which is named first',
    ...agency,
    subject: `RE: ${SUBJECT}`,
    text: `Hi Sam,

Sorry, it's not 14/220 Days Road but 9/220 Days Road.

Thanks
Tara

${OFFICE_MAIL}`,
    says: 'Hi Sam,\nSorry, it',
    reads: { ...ORDERED, address: '9/220 Days Road, Grange QLD 4051' },
  },
  {
    name: 'the wrong unit, as it’s typed on a phone that quotes without marks',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `wrong one sorry should be 9/220 days road \n\nSent from Yahoo Mail on Android \n \n  On Mon, 4 Jan 2027 at 9:12 am, Tara Whitlock<tara.whitlock@harbourline.example> wrote:   ${ORDER}`,
    says: 'wrong one sorry should be 9/220 days road',
    reads: { ...ORDERED, address: '9/220 days road, Grange QLD 4051' },
  },
  {
    name: 'another street, forwarded by the user from a phone',
    sender: own,
    subject: `Fwd: ${SUBJECT}`,
    text: `

Sent from my iPhone

Begin forwarded message:

> From: Tara Whitlock <tara.whitlock@harbourline.example>
> Date: 5 January 2027 at 8:01:44 am AEST
> To: Sam Reed <sam@reedmaintenance.example>
> Subject: Re: ${SUBJECT}
>
> Apologies, that one is at 31 Bishop Street, Kelvin Grove QLD 4059.
>
> Tara
>
${quoted(WEB_MAIL)}`,
    says: 'Apologies, that one is at 31 Bishop Street',
    reads: { ...ORDERED, address: '31 Bishop Street, Kelvin Grove QLD 4059' },
  },
  {
    name: 'more money, from a colleague, below a notice',
    sender: 'leon@harbourline.example',
    senderName: 'Leon Achterberg',
    subject: `RE: ${SUBJECT}`,
    text: `CAUTION: This email originated from outside of the organisation. Do not click links or open
attachments unless you recognise the sender.

Owner approved $850.

Leon Achterberg
Harbourline Property Group

${OFFICE_MAIL}`,
    says: 'Owner approved $850.',
    reads: ORDERED,
  },
  {
    name: 'called off',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `Hi Sam, no need to attend, the tenant has fixed it herself.\n\nGet Outlook for Android\n\n${PHONE_MAIL}`,
    says: 'Hi Sam, no need to attend',
    reads: ORDERED,
  },
  {
    name: 'called off, without the order below',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: 'Please cancel this one.\n\nKind regards\nTara Whitlock\nHarbourline Property Group',
    says: 'Please cancel this one.',
    reads: { from: ORDERED.from, orderNo: '104233', address: '14/220 Days Road, Grange' },
  },
  {
    name: 'a new date, below the order',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `${WEB_MAIL}

The tenant is away that week. Can you make it 27/01/2027 instead?

Tara`,
    says: 'The tenant is away that week.',
    reads: { ...ORDERED, dueDate: '27/01/2027' },
  },
  {
    name: 'a new date without its year',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `Could you come on Wednesday 27 January instead please\n\n${OFFICE_MAIL}`,
    says: 'Could you come on Wednesday',
    reads: { ...ORDERED, dueDate: '27 January' },
  },
  {
    name: 'a new date in figures',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `Can we push this one back to Friday 22/1?\n\n${PHONE_MAIL}`,
    says: 'Can we push this one back',
    reads: { ...ORDERED, dueDate: '22/1' },
  },
  {
    name: 'another number for the tenant',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `Please use this number for the tenant: 0491571804\n\n${PHONE_MAIL}`,
    says: 'Please use this number',
    reads: { ...ORDERED, siteContact: 'Priya Nolan — 0491571804' },
  },
  {
    name: 'the tenant’s new number',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `Thanks Sam.

Priya's number has changed, it's 0491 571 804 now.

Cheers
Tara
M 0491 571 266

${WEB_MAIL}`,
    says: 'Thanks Sam.\nPriya',
    reads: { ...ORDERED, siteContact: 'Priya Nolan — 0491 571 804', phone: '0491 571 804' },
  },
  {
    name: 'where to ring the tenant',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `The tenant is Priya, as I said. Best to ring her on 0491 571 804.\n\n${PHONE_MAIL}`,
    says: 'The tenant is Priya',
    reads: { ...ORDERED, siteContact: 'Priya Nolan — 0491 571 804' },
  },
  {
    name: 'another tenant',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `New tenants have moved in, please use these details:

Tenant: Marcus Webb
Mobile: 0491 573 770

${OFFICE_MAIL}`,
    says: 'New tenants have moved in',
    reads: { ...ORDERED, siteContact: 'Marcus Webb — 0491 573 770', phone: '0491 573 770' },
  },
  {
    name: 'another unit, and who lives there',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `Wrong unit, sorry! It's 9/220 Days Road. The tenant there is Elif Demir, 0491 570 158.\n\n${WEB_MAIL}`,
    says: 'Wrong unit, sorry!',
    reads: {
      ...ORDERED,
      address: '9/220 Days Road, Grange QLD 4051',
      siteContact: 'Elif Demir — 0491 570 158',
    },
  },
  {
    name: 'an answer to the user, who had asked something',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `Yes go ahead, key is in the lockbox, code 4471.

Thanks
Tara

On Tue, 5 Jan 2027 at 7:40 am, Sam Reed <sam@reedmaintenance.example> wrote:

> Hi Tara, can I use the office key? Ring me on 0491 570 006
>
> Sam Reed
> Reed Maintenance
> 4/9 Depot Road, Geebung QLD 4034
>
${quoted(WEB_MAIL)}`,
    says: 'Yes go ahead, key is in the lockbox',
    reads: ORDERED,
  },
  {
    name: 'answers between the lines',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `On 5/1/2027 7:40 am, Sam Reed wrote:
> Is it unit 14? The tenant there knows nothing of it.
No, it's 19/220 Days Road, sorry!
> And when do you need it done?
By 21/01/2027

${OFFICE_MAIL}`,
    says: 'No, it',
    reads: { ...ORDERED, address: '19/220 Days Road, Grange QLD 4051', dueDate: '21/01/2027' },
  },
  {
    name: 'one line above an order that was sent again',
    ...agency,
    subject: `FW: ${SUBJECT}`,
    text: `See below\n\n${OFFICE_MAIL}

This email and any attachments are confidential. If you are not the intended recipient please
delete it.`,
    says: 'See below',
    reads: ORDERED,
  },
  {
    name: 'an order below a notice, forwarded',
    sender: own,
    subject: `FW: ${SUBJECT}`,
    text: OFFICE_MAIL.replace(
      'Hi Sam,',
      `[EXTERNAL] This message came from outside your organisation.\nYou don't often get email from tara.whitlock@harbourline.example. Learn why this is important\nHi Sam,`,
    ),
    says: '',
    reads: ORDERED,
  },
  {
    name: 'a private customer who has moved their mind, from a phone',
    sender: 'colinmarsh51@bigpond.com',
    senderName: 'Colin Marsh',
    subject: 'Re: Fence at Kedron',
    text: `Make it 20 metres please, neighbour wants his bit done too

Sent from Yahoo Mail on Android

  On Tue, 5 Jan 2027 at 18:02, Sam Reed<sam@reedmaintenance.example> wrote:   Hi Colin, I can do that. Is it still 14 metres?`,
    says: 'Make it 20 metres please',
    reads: {
      from: 'Colin Marsh',
      jobType: 'Fence at Kedron',
      senderEmail: 'colinmarsh51@bigpond.com',
    },
  },
  ...[' <jobs@kestravon.example>', ''].map((address) => ({
    name: `a private customer’s yes to a quote that the app has mailed${address && ', address and all'}`,
    sender: 'colinmarsh51@bigpond.com',
    senderName: 'Colin Marsh',
    subject: 'Re: Quote QT-101 — 12 High St, Bardon',
    text: `Sounds good, Tuesday it is.

On Mon, 4 Jan 2027 at 9:12 am, Reed Maintenance${address} wrote:

> Quote QT-101, $132.00 \u200c\u00a0 \u200c\u00a0
> Reed Maintenance
> 0491 570 006
>
> Hi Colin Marsh,
> Please find your quote attached for the requested works. We would love the opportunity to carry
> out this work for you.`,
    says: 'Sounds good, Tuesday it is.',
    reads: { from: 'Colin Marsh', senderEmail: 'colinmarsh51@bigpond.com' },
  })),
  {
    name: 'a private customer with nothing but a tax number below their text',
    sender: 'colinmarsh51@bigpond.com',
    senderName: 'Colin Marsh',
    subject: 'Deck',
    text: `Hi, you built our deck on 12/03/2021 and two boards have come loose. Could you have a look?

Regards
ABN 12 345 678 901
0491 570 157`,
    says: '',
    reads: { from: 'Colin Marsh', dueDate: '', phone: '0491 570 157' },
  },
  {
    name: 'a tenant who writes themselves, later',
    sender: 'priya.nolan@gmail.com',
    senderName: 'Priya Nolan',
    subject: 'Tap at Days Road',
    text: `Hello, I'm the tenant at 14/220 Days Road, Grange. Could you come after 3 pm?\n\nThanks\nPriya\n0491 570 156`,
    says: '',
    reads: { from: 'Priya Nolan', senderEmail: 'priya.nolan@gmail.com' },
  },
  {
    name: 'a builder who answers from the ute',
    sender: 'mick@dalgleishbuilding.example',
    senderName: 'Mick Dalgleish',
    subject: 'Re: next week',
    text: `nah mate thats the old lot, its Lot 17, 14 Kingfisher Drive. ring Brett 0491 570 110
Sent from my Galaxy

On Thu, 7 Jan 2027, 5:51 am Mick Dalgleish, <mick@dalgleishbuilding.example> wrote:
> mate can you attend site next week and hang 4 internal doors
>
> Site address:
> Lot 14, 8 Kingfisher Drive
> North Lakes QLD 4509
>
> needs to be done by 15 January 2027
> PO 3318
>
> Mick
> Dalgleish Building Pty Ltd`,
    says: 'nah mate thats the old lot',
    reads: {
      from: 'Dalgleish Building Pty Ltd',
      address: 'Lot 17, 14 Kingfisher Drive, North Lakes QLD 4509',
      siteContact: '0491 570 110',
      dueDate: '15 January 2027',
      orderNo: '3318',
    },
  },
  {
    name: 'the keys are at the office',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `Tenant is away. Please collect the keys from our office, 220 Queens Parade, Ashgrove QLD 4060.\n\nTara\n\n${OFFICE_MAIL}`,
    says: 'Tenant is away.',
    reads: ORDERED,
  },
  {
    name: 'a thank-you before the news',
    ...agency,
    subject: `Re: ${SUBJECT}`,
    text: `Thank you!

The owner will only pay up to $300, please quote first if it's more.

Tara

${PHONE_MAIL}`,
    says: 'Thank you!\nThe owner will only pay',
    reads: ORDERED,
  },
];
