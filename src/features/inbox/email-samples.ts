/*
 * Holds plain data that pairs raw mails with the fields that belong to them, and runs no logic of
 * its own. An entry has the shape that extractEmailDetails works from: the body is its mail
 * argument, sender and subject belong in its head argument, and the expected values are fields of
 * the prefill it builds. Most entries use the owner's login as sender, so the customer has to be
 * found in the headers, signature or wording inside the body. The others come straight from the
 * customer, whose address is then the sender itself.
 */
import type { WorkOrderPrefill } from '#core/types';

/**
 * Work orders as they reach a tradesperson's inbox, and what must be read from each. The people,
 * addresses and numbers are made up; the phone numbers are those kept free for that.
 */
export interface EmailSample {
  /**
   * Says in words which layout or difficulty the entry stands for, such as an address over two
   * lines. It describes the mail and is neither the sender's name nor a value to be read from the
   * text, so a new entry needs a phrase that tells it apart from the rest.
   */
  name: string;
  /** Who sent it to the inbox; the user's own address when it was forwarded. */
  sender: string;
  /**
   * The subject as it stood on arrival, with its "Fwd:" or "FW:" still in front. A forwarded body
   * often has a Subject line of its own, and extractEmailDetails places those before this one when
   * it looks for an address or an order number. It can carry facts that the message itself leaves
   * out: "15 Grevillea Way, Everton Park" appears in subjects only, never in what the agency
   * wrote.
   */
  subject: string;
  /**
   * The body exactly as plain text, where white space is part of the sample. Blank lines, "\t"
   * between cells and the ">" marks of quoting are what tell one layout from another, and several
   * patterns in the reader are anchored to the start of a line. The template literals therefore
   * begin at the left margin: indenting them to match the code would put spaces before each line
   * and turn the sample into a different mail. A line break right after the opening backtick is
   * also part of the text.
   */
  text: string;
  /**
   * Partial, because an entry states only the fields it has something to say about. A missing key
   * makes no claim, while an empty string says that nothing belongs there: the fence mail has
   * dueDate '' although its headers are full of dates. Dates stay in the form the mail used, so
   * 18/01/2027, 2027-01-22 and 29-01-27 stand side by side, and a deadline in words stays as
   * words, as with "ASAP". Notes open with the order number on a line of its own, followed by the
   * details up to the first blank line.
   */
  reads: Partial<WorkOrderPrefill>;
}

/** The business that these mails were forwarded by. */
export const SAMPLE_OWNER = {
  login: 'sam@reedmaintenance.example',
  email: 'office@reedmaintenance.example',
  phone: '0491 570 006',
};

/**
 * The login address, not the office one, is what marks an entry as forwarded by the user. It must
 * be declared above the list, which reads it while the module loads. The To lines inside the
 * bodies spell the addresses out as plain text, so they don't follow when SAMPLE_OWNER changes and
 * have to be edited along with it.
 */
const own = SAMPLE_OWNER.login;

/**
 * Many entries hold a tempting wrong answer beside the right one, so a detail that looks like
 * filler may be the point of the sample. In the insurer's table 02/01/2027 is the date of loss,
 * and only 2027-01-22 under "Complete By" is the due date. In the first mail the forwarder's own
 * phone and depot address come before the tenant's, and the disclaimer mentions "repair" though
 * the job is a tap. In the last, "Accounts" is a role and not a name, so the customer comes from
 * the domain: north-side loses its hyphen and gains capitals to give "North Side".
 */
export const EMAIL_SAMPLES: readonly EmailSample[] = [
  {
    name: 'a property manager’s order, forwarded once, with the forwarder’s own signature on top',
    sender: own,
    subject: 'Fwd: Work Order 104233 - 3/18 Banksia Street, Bardon',
    text: `

Sam Reed
Reed Maintenance
0491 570 006 | 4/9 Depot Road, Geebung QLD 4034

---------- Forwarded message ---------
From: Tara Whitlock <tara.whitlock@harbourline.example>
Date: Mon, 4 Jan 2027 at 9:12 am
Subject: Work Order 104233 - 3/18 Banksia Street, Bardon
To: Sam Reed <sam@reedmaintenance.example>


Hi Sam,

Please attend to the below at your earliest convenience.

Work Order No: 104233
Property Address: 3/18 Banksia Street, Bardon QLD 4065
Tenant: Priya Nolan
Mobile: 0491 570 156
Due Date: 18/01/2027

Job Details:
The kitchen mixer tap is dripping and the cupboard below is wet.
Key available from our office if the tenant can’t be home.

Kind regards,

Tara Whitlock
Property Manager
Harbourline Property Group
P (07) 5550 1400 | 220 Queens Parade, Ashgrove QLD 4060
www.harbourline.example

This email and any attachments are confidential. If you are not the intended recipient please
delete it. Harbourline accepts no liability for repair of damage caused by viruses.
`,
    reads: {
      from: 'Harbourline Property Group',
      senderEmail: 'tara.whitlock@harbourline.example',
      address: '3/18 Banksia Street, Bardon QLD 4065',
      siteContact: 'Priya Nolan — 0491 570 156',
      phone: '0491 570 156',
      dueDate: '18/01/2027',
      orderNo: '104233',
      jobType: 'Tap',
      notes: `Work Order #104233
The kitchen mixer tap is dripping and the cupboard below is wet.
Key available from our office if the tenant can’t be home.`,
    },
  },
  {
    name: 'forwarded twice, first by a partner from a private address',
    sender: own,
    subject: 'Fwd: Fwd: Fence at Kedron',
    text: `
Begin forwarded message:

> From: Jess Reed <jessreed.home@gmail.com>
> Subject: Fwd: Fence at Kedron
> Date: 5 January 2027 at 7:03:11 am AEST
> To: sam@reedmaintenance.example
>
> One for you xx
>
> Sent from my iPhone
>
> Begin forwarded message:
>
>> From: Colin Marsh <colinmarsh51@bigpond.com>
>> Subject: Fence at Kedron
>> Date: 4 January 2027 at 6:48:02 pm AEST
>> To: jessreed.home@gmail.com
>>
>> Hi Jess,
>> Could Sam give me a price for a new paling fence? About 14 metres along the side.
>> We're at 27 Wattle Crescent, Kedron. Best to ring after 4.
>>
>> Thanks
>> Colin
>> 0491 570 157
`,
    reads: {
      from: 'Colin Marsh',
      senderEmail: 'colinmarsh51@bigpond.com',
      address: '27 Wattle Crescent, Kedron',
      phone: '0491 570 157',
      siteContact: '',
      dueDate: '',
      jobType: 'Fence',
    },
  },
  {
    name: 'an insurer’s allocation: a table flattened to one cell a line',
    sender: own,
    subject: 'FW: New allocation - Claim 77-20518',
    text: `From: Southern Cross Home Claims <noreply@allocations.southhome.example>
Sent: Tuesday, 5 January 2027 11:26 AM
To: Sam Reed <sam@reedmaintenance.example>
Subject: New allocation - Claim 77-20518

You have been allocated the following make safe and repair.

Claim Number

77-20518

Insured

Margaret Doyle

Contact Number

0491 570 158

Risk Address

9 Currawong Place, The Gap QLD 4061

Date of Loss

02/01/2027

Complete By

2027-01-22

Scope of Works

Replace 6 lineal metres of gutter and 2 downpipes damaged by storm.
Photos before and after are required.

Please do not reply to this email. Southern Cross Home ABN 61 234 567 890
`,
    reads: {
      from: 'Southern Cross Home Claims',
      address: '9 Currawong Place, The Gap QLD 4061',
      siteContact: 'Margaret Doyle — 0491 570 158',
      phone: '0491 570 158',
      dueDate: '2027-01-22',
      orderNo: '77-20518',
      jobType: 'Replace Gutter',
      notes: `Work Order #77-20518
Replace 6 lineal metres of gutter and 2 downpipes damaged by storm.
Photos before and after are required.`,
    },
  },
  {
    name: 'a strata manager’s order: a table flattened to lines with tabs',
    sender: 'maintenance@keystonestrata.example',
    subject: 'Work Order WO-8841',
    text: `WORK ORDER
Order No\tWO-8841
Invoice to\tOwners Corporation SP 70418 c/- Keystone Strata
Site Address\t"Marlin Court", 55 Esplanade Road, Wynnum QLD 4178
Access Contact\tDes Pratt (caretaker) (07) 5550 1402
Work Type\tElectrical - replace emergency exit lights on levels 1 and 2
Due By\t29-01-27

Invoices are to be e-mailed to accounts@keystonestrata.example and quote the order number.
Accounts: PO Box 118, Wynnum QLD 4178
`,
    reads: {
      from: 'Owners Corporation SP 70418 c/- Keystone Strata',
      senderEmail: 'maintenance@keystonestrata.example',
      address: '"Marlin Court", 55 Esplanade Road, Wynnum QLD 4178',
      siteContact: 'Des Pratt (caretaker) — (07) 5550 1402',
      phone: '(07) 5550 1402',
      dueDate: '29-01-27',
      orderNo: 'WO-8841',
      jobType: 'Replace Light',
    },
  },
  {
    name: 'a table that became one long line',
    sender: own,
    subject: 'Fwd: Maintenance Request',
    text: `*From:* Repairs Desk <repairs@fernhill.example>
*Sent:* Wednesday, January 6, 2027 8:15 AM
*To:* office@reedmaintenance.example
*Subject:* Maintenance Request

Maintenance Request: MR20991 Property: 12A Jacaranda Ave, Red Hill QLD 4059 Tenant: Tom Okafor Phone: 0491 570 159 Description: Back door lock is jammed, tenant cannot secure the house. Priority: Urgent

Regards
Fernhill Realty
`,
    reads: {
      from: 'Fernhill Realty',
      address: '12A Jacaranda Ave, Red Hill QLD 4059',
      siteContact: 'Tom Okafor — 0491 570 159',
      phone: '0491 570 159',
      dueDate: '',
      orderNo: 'MR20991',
      jobType: 'Door',
      notes: `Work Order #MR20991
Back door lock is jammed, tenant cannot secure the house.`,
    },
  },
  {
    name: 'a builder who writes as he talks, with the address over two lines',
    sender: own,
    subject: 'Fwd: next week',
    text: `---------- Forwarded message ---------
From: Mick Dalgleish <mick@dalgleishbuilding.example>
Date: Thu, 7 Jan 2027, 5:51 am
Subject: next week
To: <sam@reedmaintenance.example>


mate can you attend site next week and hang 4 internal doors, all pre-hung, hardware supplied

Site address:
Lot 14, 8 Kingfisher Drive
North Lakes QLD 4509

see Brett the site super when you get there 0491 570 110, needs to be done by 15 January 2027
PO 3318

Mick
Dalgleish Building Pty Ltd
QBCC 0000000
`,
    reads: {
      from: 'Dalgleish Building Pty Ltd',
      address: 'Lot 14, 8 Kingfisher Drive, North Lakes QLD 4509',
      phone: '0491 570 110',
      dueDate: '15 January 2027',
      orderNo: '3318',
    },
  },
  {
    name: 'a private person who writes to the address themselves',
    sender: 'annika.lund@outlook.com',
    subject: 'Quote for painting',
    text: `Hello,

I got your address from my neighbour. How much would it be to paint two bedrooms and the hallway?
The house is empty from 1/2/2027, so any time after that.

Kind regards,
Annika Lund
6 Ironbark Street
Mitchelton QLD 4053
0491 570 156
`,
    reads: {
      from: 'Annika Lund',
      senderEmail: 'annika.lund@outlook.com',
      address: '6 Ironbark Street, Mitchelton QLD 4053',
      phone: '0491 570 156',
      jobType: 'Paint',
    },
  },
  {
    name: 'a thread: the manager passes a tenant’s complaint on',
    sender: own,
    subject: 'Fwd: RE: Hot water',
    text: `From: Leon Achterberg <leon@parkridgerentals.example>
Sent: Friday, 8 January 2027 2:40 PM
To: Sam Reed
Subject: RE: Hot water

Hi Sam, can you please attend to this one? Owner has approved up to $400.

Thanks,
Leon Achterberg | Senior Property Manager
Parkridge Rentals
T: 07 5550 1405

From: Ruby Tran <rubytran88@gmail.com>
Sent: Friday, 8 January 2027 7:55 AM
To: Leon Achterberg <leon@parkridgerentals.example>
Subject: Hot water

Hi Leon, no hot water since last night at 2/31 Silky Oak Road, Alderley. I'm home all weekend,
my number is 0491 570 157.
Ruby

On Thu, 24 Dec 2026 at 10:02, Leon Achterberg <leon@parkridgerentals.example> wrote:
> Our office is closed until 4/01/2027. For emergencies ring 07 5550 1406.
`,
    reads: {
      from: 'Parkridge Rentals',
      senderEmail: 'leon@parkridgerentals.example',
      address: '2/31 Silky Oak Road, Alderley',
      dueDate: '',
    },
  },
  {
    name: 'a portal’s notice, whose reply address carries digits',
    sender: own,
    subject: 'Fwd: Quote request #5521',
    text: `From: Brightwater Property <reply+4471902@mailer.tradeportal.example>
Date: 11/01/2027 10:30
To: sam@reedmaintenance.example
Subject: Quote request #5521

Brightwater Property has asked you to quote.

Job Summary: Supply and install a new roller blind in the main bedroom, measure on site
Address: 40 Lilly Pilly Close, Samford QLD 4520
For access contact: Agent
Quote due: ASAP

View the job [https://tradeportal.example/jobs/5521?t=20270131]
Reply to this email to send a message, address: reply+4471902@mailer.tradeportal.example
`,
    reads: {
      from: 'Brightwater Property',
      address: '40 Lilly Pilly Close, Samford QLD 4520',
      dueDate: 'ASAP',
      orderNo: '5521',
      siteContact: 'Agent',
    },
  },
  {
    name: 'an agency without a word of its own in the text: the subject has the address',
    sender: own,
    subject: 'FW: 15 Grevillea Way, Everton Park - smoke alarm',
    text: `
________________________________
From: Accounts <accounts@north-side.example>
Sent: Tuesday, 12 January 2027 4:05 PM
To: Sam Reed <sam@reedmaintenance.example>
Subject: 15 Grevillea Way, Everton Park - smoke alarm

Hi Sam, beeping again, please fix.

Caution: this message came from outside the organisation. Don't open links or attachments unless you know the sender's address.
`,
    reads: {
      from: 'North Side',
      senderEmail: 'accounts@north-side.example',
      address: '15 Grevillea Way, Everton Park',
      phone: '',
      dueDate: '',
    },
  },
];
