/*
 * Pairs the raw mails of made-up senders with the work order details that should be got from them,
 * as plain data for checking whatever reads the inbox. Each sample is a complete case: sender,
 * subject and text are the input, reads and onSite the expected result, and no sample draws on
 * another. The owner's details stand apart because a mail may be full of them, in header lines or
 * a signature, without their being the client's. The only value shared between the samples is the
 * owner's login, which is the sender of those that were forwarded or pasted in.
 */
import type { Customer } from '#core/types';
import type { WorkOrderPrefill } from '#core/work-order';

/**
 * Work orders as they reach a tradesperson's inbox, and what must be read from each. The people,
 * addresses and numbers are made up; the phone numbers are those kept free for that.
 */
export interface EmailSample {
  /**
   * Names the trait of the mail that makes it a case of its own, such as a table flattened to
   * lines or a number that stands below a name. No two samples share a name, so one is enough to
   * find the case again; keep it so when adding another. It's a label for people, and nothing in
   * it belongs to the mail or has to be read from it.
   */
  name: string;
  /** Who sent it to the inbox; the user's own address when it was forwarded. */
  sender: string;
  /**
   * The outer subject as it arrived, with its marks: plainSubject turns "Fwd: Fwd: Fence at
   * Kedron" into "Fence at Kedron". readMessages isn't given this line and leaves the subject of
   * its first message empty, so whoever needs it must pass it on separately. It can hold what the
   * body lacks: one body says "27/3 Ocean Street Maroochydore", and the expected address has the
   * comma and "Qld 4558" from the subject. In the samples of the back steps and the ceiling patch,
   * the subject is also the expected job type, word for word.
   */
  subject: string;
  /**
   * The body with its layout kept, because the layout is what's being read. Two marks of ">" give
   * a line depth 2, which sets it apart from the message that quotes it at depth 1. A blank line
   * between From and Subject would end the header there, leaving that message without a subject
   * and putting the rest into its text. Line lengths count too: LINE_BREAK takes a break for a
   * wrapped line only after at least 51 characters, the last of them no full stop, exclamation or
   * question mark. So don't rewrap or tidy a sample; tabs between cells are written as \t.
   */
  text: string;
  /** Who lives where the work is, or opens the door. */
  onSite?: readonly Omit<Customer, 'id'>[];
  /**
   * The expected fields. One that's left out claims nothing, while an empty string claims that
   * nothing may be found: the complaint about hot water has an empty due date although its thread
   * mentions 4/01/2027, the day an office opens again. Values keep the mail's own wording, so
   * dates stay as "29-01-27", "15 January 2027" or "ASAP", though "13.01.2027 08:14" loses its
   * time. The site contact joins name and phone with a long dash and keeps a title, as in "Ms
   * Chloe Baxter", which onSite drops. Where there's an order number, expected notes begin with a
   * line such as "Work Order #104233".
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
 * Marks a mail that the user sent to the inbox themselves, whether forwarded or pasted in.
 * readMessages makes the sender the writer of its first message, so with this value that message
 * is the user's, and the client has to come from a later message or from the text. The form on the
 * business's website has another address at the same domain as its sender, and so doesn't count as
 * this one. The texts spell the login out in their "To" lines, and the first sample has the
 * owner's phone in a signature; change them together with SAMPLE_OWNER.
 */
const own = SAMPLE_OWNER.login;

/**
 * Many samples hold a near miss beside the right value. The insurer's table has a date of loss,
 * 02/01/2027, above the date to complete by, 2027-01-22, and only the second is due; the first
 * sample's signature has the agency's street, which isn't where the tap drips. Whoever is to be
 * invoiced comes before the agency that wrote, as with "Robert Haines C/- Saltwater Rentals".
 * Where no company is named, the domain may give it: north-side.example is expected as "North
 * Side". Only the list is readonly, not the fields of a sample, so a test that changes one changes
 * it for those that follow.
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
    onSite: [{ name: 'Priya Nolan', phone: '0491 570 156' }],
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
    onSite: [{ name: 'Margaret Doyle', phone: '0491 570 158' }],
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
    onSite: [{ name: 'Des Pratt', phone: '(07) 5550 1402' }],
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
    onSite: [{ name: 'Tom Okafor', phone: '0491 570 159' }],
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
    onSite: [{ name: 'Brett', phone: '0491 570 110' }],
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
    onSite: [{ name: 'Ruby Tran', phone: '0491 570 157', email: 'rubytran88@gmail.com' }],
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
  {
    name: 'a letting program’s table, with the tenants’ number in a cell of its own',
    sender: own,
    subject: 'Fwd: Work Order #004512 - 5/23 Harris Street, Harris Park NSW 2150',
    text: `---------- Forwarded message ---------
From: Maddison Clarke <rentals@wattleandco.example>
Date: Tue, 5 Jan 2027 at 14:21
Subject: Work Order #004512 - 5/23 Harris Street, Harris Park NSW 2150
To: <sam@reedmaintenance.example>

Work Order #\t004512
Date Issued\t05/01/2027
Property\t5/23 Harris Street
Harris Park NSW 2150
Owner\tG & L Petropoulos
Tenant/s\tDaniel Osei & Amara Osei
Tenant contact\tM: 0491 570 737
E: d.osei@gmail.com
Complete by\t19/01/2027

Details of work

Wardrobe door in bedroom 2 has come off its track. Please rehang it or replace the rollers.

Kind regards,

Maddison Clarke
Property Manager
Wattle & Co Real Estate
P 02 5550 1188 | 12 Church Street, Parramatta NSW 2150
`,
    onSite: [
      { name: 'Daniel Osei', phone: '0491 570 737', email: 'd.osei@gmail.com' },
      { name: 'Amara Osei', phone: '+61 491 570 737' },
    ],
    reads: {
      from: 'Wattle & Co Real Estate',
      address: '5/23 Harris Street, Harris Park NSW 2150',
      siteContact: 'Daniel Osei & Amara Osei — 0491 570 737',
      dueDate: '19/01/2027',
      jobType: 'Replace Door',
      notes: `Work Order #004512
Wardrobe door in bedroom 2 has come off its track. Please rehang it or replace the rollers.`,
    },
  },
  {
    name: 'a table with two labels a row',
    sender: 'workorders@westcoastrealty.example',
    subject: 'Work Order WO10233',
    text: `Order No\tWO10233\tOrder Date\t14/01/2027
Property\t31 Lorikeet Loop, Baldivis WA 6171\tKey No\tK441
Tenant\tMr Liam Doherty\tPhone\t0491 577 644
Job\tRe-fix the loose patio post
Due\t28/01/2027

Thanks
Westcoast Realty Baldivis
08 5550 1234
`,
    onSite: [{ name: 'Liam Doherty', phone: '0491 577 644' }],
    reads: {
      from: 'Westcoast Realty Baldivis',
      address: '31 Lorikeet Loop, Baldivis WA 6171',
      siteContact: 'Mr Liam Doherty — 0491 577 644',
      dueDate: '28/01/2027',
      orderNo: 'WO10233',
      notes: 'Work Order #WO10233\nRe-fix the loose patio post',
    },
  },
  {
    name: 'an agent who writes it all in one sentence, unit and all',
    sender: own,
    subject: 'Fwd: Unit 3, 44 Smith St Collingwood',
    text: `Sent from my iPhone

Begin forwarded message:

From: Josh Lamaro <josh.lamaro@bayviewrealty.example>
Date: 7 January 2027 at 4:55:31 pm AEDT
To: Sam <sam@reedmaintenance.example>
Subject: Unit 3, 44 Smith St Collingwood

Hey Sam,

The tenant at Unit 3, 44 Smith St Collingwood says the bathroom door won’t close since the rain.
Could you pop past this week? Her name’s Elif, 0491 571 491.

Cheers mate

Josh Lamaro
Senior Property Manager | Bayview Realty
0491 571 804
`,
    onSite: [{ name: 'Elif', phone: '0491 571 491' }],
    reads: {
      from: 'Bayview Realty',
      address: 'Unit 3, 44 Smith St Collingwood',
      phone: '0491 571 491',
      jobType: 'Door',
    },
  },
  {
    name: 'a tenant’s complaint, whose number stands below their name',
    sender: own,
    subject: 'Fwd: FW: Leaking window - 2 Fig Tree Lane',
    text: `---------- Forwarded message ---------
From: Anna Reed <annareed82@gmail.com>
Date: Sun, 10 Jan 2027 at 8:20 pm
Subject: Fwd: FW: Leaking window - 2 Fig Tree Lane
To: Sam Reed <sam@reedmaintenance.example>

This went to me for some reason x

---------- Forwarded message ---------
From: Property Management <pm@elmwoodestates.example>
Date: Fri, 8 Jan 2027 at 3:11 pm
Subject: FW: Leaking window - 2 Fig Tree Lane
To: annareed82@gmail.com <annareed82@gmail.com>

Please see below and arrange a repair with the tenant directly.

Thank you

*Georgia Pham*
*Elmwood Estates*
P: 08 5550 4410 | A: 210 Unley Road, Unley SA 5061

*From:* Rob Iannuzzi <rob.iannuzzi@bigpond.com>
*Sent:* Friday, 8 January 2027 12:03 PM
*To:* Property Management <pm@elmwoodestates.example>
*Subject:* Leaking window - 2 Fig Tree Lane

The window in the lounge leaks every time it rains.

Thanks
Rob Iannuzzi
0491 573 087
`,
    onSite: [{ name: 'Rob Iannuzzi', phone: '0491 573 087', email: 'rob.iannuzzi@bigpond.com' }],
    reads: {
      from: 'Elmwood Estates',
      senderEmail: 'pm@elmwoodestates.example',
      address: '2 Fig Tree Lane',
      siteContact: 'Rob Iannuzzi — 0491 573 087',
      phone: '0491 573 087',
    },
  },
  {
    name: 'an order in sections, billed to the landlord; only the subject has the postcode',
    sender: own,
    subject: 'FW: Maintenance Request - 27/3 Ocean Street, Maroochydore Qld 4558',
    text: `From: Kirra Benson <kirra@saltwaterrentals.example>
Sent: Wednesday, 13 January 2027 11:30 AM
To: Sam Reed <sam@reedmaintenance.example>
Subject: Maintenance Request - 27/3 Ocean Street, Maroochydore Qld 4558

Can you please attend to 2 broken blinds at 27/3 Ocean Street Maroochydore.

TENANT DETAILS
Name: Ms Chloe Baxter
Mobile: 0491 576 398

INVOICE DETAILS
Please make invoice out to: Robert Haines C/- Saltwater Rentals

Many thanks,
Kirra Benson | Property Manager
SALTWATER RENTALS
07 5550 6161 | 5/12 Aerodrome Road, Maroochydore QLD 4558
`,
    onSite: [{ name: 'Chloe Baxter', phone: '0491 576 398' }],
    reads: {
      from: 'Robert Haines C/- Saltwater Rentals',
      address: '27/3 Ocean Street, Maroochydore Qld 4558',
      siteContact: 'Ms Chloe Baxter — 0491 576 398',
    },
  },
  {
    name: 'a builder’s new street, and other trades that come after',
    sender: own,
    subject: 'Fwd: PO 10447 Lot 212 Sandalwood Way',
    text: `> Begin forwarded message:
>
> From: Craig Whitmore <craig@hearthhomes.example>
> Subject: PO 10447 Lot 212 Sandalwood Way
> Date: 8 January 2027 at 6:32:10 am AEST
> To: sam@reedmaintenance.example
>
> Morning Sam, please hang 9 doors at Lot 212 (No. 8) Sandalwood Way, Yarrabilba. The painter is in
> on the 18th. Supervisor is Dazza 0491 573 770
`,
    onSite: [{ name: 'Dazza', phone: '0491 573 770' }],
    reads: {
      address: 'Lot 212 (No. 8) Sandalwood Way, Yarrabilba',
      phone: '0491 573 770',
      orderNo: '10447',
      jobType: 'Door',
    },
  },
  {
    name: 'an order from a role’s mailbox, with the resident as “customer”',
    sender: 'maintenance@harbourline.example',
    subject: 'Work Order 104240',
    text: `Work Order No: 104240
Customer name: Elif Demir
Phone: 0491 570 158
Email: tinytrades@gmail.com
Property: 14/220 Days Road, Grange QLD 4051
Description: Kitchen tap drips
`,
    onSite: [{ name: 'Elif Demir', phone: '0491 570 158', email: 'tinytrades@gmail.com' }],
    reads: {
      from: 'Harbourline',
      senderEmail: 'maintenance@harbourline.example',
      siteContact: 'Elif Demir — 0491 570 158',
    },
  },
  {
    name: 'a table from a role’s mailbox, with the resident below “Name”',
    sender: own,
    subject: 'Fwd: Work Order 104241',
    text: `---------- Forwarded message ---------
From: Maintenance <maintenance@harbourline.example>
Date: Mon, 4 Jan 2027 at 9:12 am

Property
14/220 Days Road, Grange QLD 4051
Name
Elif Demir
Phone
0491 570 158
`,
    onSite: [{ name: 'Elif Demir', phone: '0491 570 158' }],
    reads: { from: 'Harbourline', siteContact: '0491 570 158' },
  },
  {
    name: 'an order that the user has pasted in',
    sender: own,
    subject: 'Tap at Days Road',
    text: `Client name: Elif Demir
Phone: 0491 570 158
Email: tinytrades@gmail.com
Address: 14/220 Days Road, Grange QLD 4051
Description: Kitchen tap drips

Kind regards
Tara Whitlock
Harbourline Property Group
tara.whitlock@harbourline.example
`,
    onSite: [{ name: 'Elif Demir', phone: '0491 570 158', email: 'tinytrades@gmail.com' }],
    reads: {
      from: 'Harbourline Property Group',
      senderEmail: 'tara.whitlock@harbourline.example',
      siteContact: 'Elif Demir — 0491 570 158',
    },
  },
  {
    name: 'an order that the user has pasted in without the agency’s name',
    sender: own,
    subject: 'Door',
    text: `Property
5 Hale Street, Bardon QLD 4065
Issue
Door off its track
Tenant
Kayla Simms`,
    onSite: [{ name: 'Kayla Simms' }],
    reads: { from: '', senderEmail: '', siteContact: 'Kayla Simms' },
  },
  {
    name: 'the form on the business’s own website',
    sender: 'website@reedmaintenance.example',
    subject: 'New enquiry from Bronwyn Tate',
    text: `Name: Bronwyn Tate
Email: bron.tate@outlook.com.au
Phone: 0491572549
Message: Our merbau deck needs 10 boards replaced. Address is 71 Gooch Street. Any day is fine.

---
This e-mail was sent from a contact form on Reed Maintenance (https://reedmaintenance.example)
`,
    reads: {
      from: 'Bronwyn Tate',
      senderEmail: 'bron.tate@outlook.com.au',
      address: '71 Gooch Street',
      phone: '0491572549',
      siteContact: '',
      jobType: 'Replace Deck',
    },
  },
  {
    name: 'a letter, with the address on top and hardly a word for the work',
    sender: 'joanw1938@bigpond.net.au',
    subject: 'Back steps',
    text: `Mrs Joan Whitcombe
8/55 Wharf Street
Forster  NSW  2428
Tel 02 5550 7719

Dear Sir
They are rotten and I am afraid of falling. Could you please give me a price?

Yours faithfully
Joan Whitcombe
`,
    reads: {
      from: 'Joan Whitcombe',
      address: '8/55 Wharf Street, Forster NSW 2428',
      phone: '02 5550 7719',
      jobType: 'Back steps',
    },
  },
  {
    name: 'a housing department’s order in capitals, several labels a line',
    sender: 'no-reply@housingworks.example',
    subject: 'Work Order 4501778213 issued',
    text: `PUBLIC HOUSING MAINTENANCE - WORK ORDER 4501778213
Issue date: 11.01.2027 08:14    Target completion: 13.01.2027 08:14
Dwelling address: 17B MCILWRAITH ST BENTLEIGH EAST 3165
Tenant: MRS D KOVACEVIC    Tel: 0491574118
Fault: FRONT SCREEN DOOR LOCK JAMMED
`,
    onSite: [{ name: 'D Kovacevic', phone: '0491 574 118' }],
    reads: {
      address: '17B MCILWRAITH ST BENTLEIGH EAST 3165',
      siteContact: 'MRS D KOVACEVIC — 0491574118',
      dueDate: '13.01.2027',
      orderNo: '4501778213',
      notes: 'Work Order #4501778213\nFRONT SCREEN DOOR LOCK JAMMED',
    },
  },
  {
    name: 'a café owner who ends without a farewell',
    sender: 'juergen@cafezwoelf.example',
    subject: 'Window',
    text: `We need the front window frame repaired before 18/01. It’s at 301 Crown St, Surry Hills.

Jürgen Voß
Café Zwölf
0491 576 801
`,
    reads: {
      from: 'Jürgen Voß',
      address: '301 Crown St, Surry Hills',
      phone: '0491 576 801',
      jobType: 'Repair Window Frame',
    },
  },
  {
    name: 'a portal’s sections, with a link to the job and the agent at the end',
    sender: own,
    subject: 'Fwd: New maintenance job assigned',
    text: `*From:* no-reply@rentlink.example
*Date:* 21 January 2027 at 9:12:00 am AEST
*To:* sam@reedmaintenance.example
*Subject:* *New maintenance job assigned*

You have been assigned a new job. View the job: https://app.rentlink.example/j/8812

*Property*
U2/15 Perth Street, South Toowoomba, QLD, 4350, Australia

*Issue*
Sliding door off track

*Tenant*
Kayla Simms
0491 570 159

*Agent*
Brooke Ellis
07 4550 1212
`,
    onSite: [{ name: 'Kayla Simms', phone: '0491 570 159' }],
    reads: {
      from: 'Rentlink',
      address: 'U2/15 Perth Street, South Toowoomba, QLD, 4350, Australia',
      siteContact: 'Kayla Simms — 0491 570 159',
      jobType: 'Sliding Door',
      notes: 'Sliding door off track',
    },
  },
  {
    name: 'a plumber who has a ceiling for somebody else to mend',
    sender: 'terry@valeplumbing.example',
    subject: 'ceiling patch',
    text: `Had to cut a hole to get to a leak. Can you patch it? Mrs Ng, 22 Carramar Cres, Winston Hills
2153, 0491 571 804. Our order no. is 5520-3.
Terry
Vale Plumbing
0491 571 266
`,
    onSite: [{ name: 'Mrs Ng', phone: '0491 571 804' }],
    reads: {
      from: 'Vale Plumbing',
      phone: '0491 571 804',
      orderNo: '5520-3',
      jobType: 'ceiling patch',
    },
  },
  {
    name: 'a builder’s estimator, whose position stands before the company',
    sender: 'tenders@figtreehomes.example',
    subject: 'RFQ - townhouses, please quote by Friday',
    text: `Hello,

Can you please quote the fit-off of six townhouses at Lot 5 Samford Road, Ferny Hills QLD 4055?

Regards
Nina Patel
Estimator, Fig Tree Homes Pty Ltd
`,
    reads: {
      from: 'Fig Tree Homes Pty Ltd',
      address: 'Lot 5 Samford Road, Ferny Hills QLD 4055',
    },
  },
];
