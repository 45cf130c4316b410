/*
 * Feeds whole mails to extractEmailDetails and compares the fields that matter to each. The
 * business, the session and the list of customers are shared state that the reading depends on;
 * they are set before each test, with no customers, so a test that needs some has to hold them
 * before it reads. The tables go from complete work orders and answers to them, through enquiries
 * from the business's website and the question of whose order it is, to short texts for single
 * rules. The last one feeds in very long texts.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { BIZ } from '#data/business';
import { hold } from '#data/lists';
import { setSession } from '#data/session';
import { SETTINGS } from '#platform/build-settings';
import { ANSWERING, EMAIL_ANSWERS } from './email-answers-for-tests';
import { EMAIL_SAMPLES, type EmailSample, SAMPLE_OWNER } from './emails-for-tests';
import { extractEmailDetails } from './email-details';

const FIRST_NAMES = 'Josh Tara Leon Anna Mick Craig Terry Nina Georgia Kirra'
  .split(' ')
  .map((name) => ({ name, email: `${name.toLowerCase()}@gmail.com` }));

function readSample({ sender, senderName, subject, text }: EmailSample & { senderName?: string }) {
  // A mail from the user's own login is one they have passed on. It's read without a sender, so
  // the text has to tell whose it is.
  const isOwn = sender === SAMPLE_OWNER.login;
  // The day is fixed for all samples: the one on which the order quoted in the answers was sent.
  return extractEmailDetails(text, {
    sender: isOwn ? '' : sender,
    senderName,
    subject,
    day: '2027-01-04',
  });
}

beforeEach(() => {
  setSession({ access_token: '', user: { id: 'u1', email: SAMPLE_OWNER.login } });
  // Written into the existing object, because an imported name can't be given another one.
  Object.assign(BIZ, {
    name: 'Reed Maintenance',
    email: SAMPLE_OWNER.email,
    phone: SAMPLE_OWNER.phone,
  });
  // Without customers, whatever a test reads comes from its mail, the user's own details and what
  // it saves itself.
  hold('custs', []);
});

describe('what a work order says', () => {
  test.each(EMAIL_SAMPLES)('$name', (sample) => {
    // Fields that a sample doesn't name are not compared.
    expect(readSample(sample)).toMatchObject(sample.reads);
  });
});

// Saving the people on site, or namesakes of those who write, must change nothing about whose
// order it is.
test.each(EMAIL_SAMPLES)(
  'with its tenant and other people’s first names saved: $name',
  (sample) => {
    // Read first while nobody is saved; the second reading has to give the same sender.
    const { from, senderEmail } = readSample(sample);
    // The id made from the place comes before the spread, so a customer with an id of their own
    // would keep it.
    hold(
      'custs',
      [...(sample.onSite ?? []), ...FIRST_NAMES].map((customer, place) => ({
        id: `c_${place}`,
        ...customer,
      })),
    );
    // 'from' and 'senderEmail' stand after the sample's fields and win over them. The empty id
    // says that none of the saved people became the customer.
    expect(readSample(sample)).toMatchObject({
      ...sample.reads,
      from,
      senderEmail,
      customerId: '',
    });
  },
);

// Each answer has to read the same whether or not its people are saved; only the customer's id
// differs.
describe.each([
  ['nobody', []],
  ['everybody', ANSWERING],
])('with %s saved, what counts after an answer', (_who, saved) => {
  beforeEach(() => {
    // The address in the heading of one of the quoted quotes, which the app has mailed for the
    // business. Its twin in the list has the heading without an address.
    SETTINGS.SENDING_EMAIL = 'jobs@kestravon.example';
  });
  // The settings are shared with the tests further down, which must not see this address.
  afterEach(() => {
    SETTINGS.SENDING_EMAIL = '';
  });
  test.each(EMAIL_ANSWERS)('$name', (answer) => {
    hold('custs', saved);
    const read = readSample(answer);
    expect(read).toMatchObject(answer.reads);
    // A sample that expects no first words is one that isn't an answer.
    expect(read.isAnswer).toBe(answer.says !== '');
    // Only the beginning is compared, as far as the sample gives it: for 'Please use this number'
    // the first 22 characters.
    expect(read.firstWords.slice(0, answer.says.length)).toBe(answer.says);
    // With nobody saved there is nothing to find, and the expected id is empty.
    const customer = saved.find(({ name }) => name === answer.reads.from);
    expect(read.customerId).toBe(customer?.id ?? '');
  });
});

/**
 * The customer stands in the form's fields, and below them the business signs with its own name,
 * which must not become the sender.
 */
const ENQUIRY = `Name: Jo Pereira
Email: tinytrades@gmail.com
Message: Our gutter leaks at 5 Hale St Kelvin Grove.

--
Reed Maintenance`;

// In these rows either the name or the address gives the website away, and sometimes both. 'REED
// MAINTENANCE PTY LTD' has to match in spite of its capitals and ending, and in the last row the
// form sends under the customer's own name.
test.each([
  ['Reed Maintenance', 'website@reedmaintenance.example'],
  ['REED MAINTENANCE PTY LTD', 'no-reply@forms.example'],
  ['Reed Maintenance', 'forms@host.example'],
  ['Website', 'website@reedmaintenance.example'],
  ['Jo Pereira', 'website@reedmaintenance.example'],
])('an enquiry that the business’s website sends as %s <%s> is whose it is', (name, sender) => {
  const reads = { from: 'Jo Pereira', senderEmail: 'tinytrades@gmail.com', isAnswer: false };
  expect(extractEmailDetails(ENQUIRY, { sender, senderName: name })).toMatchObject(reads);
  // The same enquiry once more, passed on by the user: the website's name and address now stand
  // only in the text.
  const forwarded = `---------- Forwarded message ---------\nFrom: ${name} <${sender}>\n\n${ENQUIRY}`;
  expect(extractEmailDetails(forwarded)).toMatchObject(reads);
});

// Each row has a text and, where they differ from the usual, the expected address and person on
// site. The defaults fill in only what a row leaves out, so a row can also expect no address at
// all.
test.each([
  ['Name *\nJo Pereira\nEmail *\ntinytrades@gmail.com\nMessage *\nOur gutter leaks.'],
  ['Your name: Jo Pereira\nYour email: tinytrades@gmail.com\nMessage: Our gutter leaks.'],
  ['Name: Jo Pereira\nEmail: Jo Pereira <tinytrades@gmail.com>\nMessage: Our gutter leaks.'],
  // The host's own address is no customer's,
  [
    'Any trouble? help@host.example\n\nCustomer name: Jo Pereira\nEmail: tinytrades@gmail.com\nMessage: Our gutter leaks.',
  ],
  // also where the field was left empty, or isn't in the mail.
  ['Name: Jo Pereira\nEmail:\nMessage: Our gutter leaks.\n\nAny trouble? help@host.example', ''],
  ['Name: Jo Pereira\nMessage: Our gutter leaks.\n\n--\nKestrel Hosting\nhelp@host.example', ''],
  // A landlord's tenant isn't either.
  [
    'Tenant name: Elif Demir\nTenant email: elif@gmail.com\nName: Jo Pereira\nEmail: tinytrades@gmail.com',
    'tinytrades@gmail.com',
    'Elif Demir',
  ],
  // The user has answered it before passing it on.
  [
    'From: Sam Reed <sam@reedmaintenance.example>\n\nHi Jo, Tuesday?\n\nOn Mon, 4 Jan 2027 at 8:12 am, Reed Maintenance <website@reedmaintenance.example> wrote:\n\n> Name: Jo Pereira\n> Email: tinytrades@gmail.com',
  ],
])(
  'on the business’s website whoever fills in the form is the customer: %s',
  (text, email = 'tinytrades@gmail.com', onSite = '') => {
    // The sender is the website in each row, so neither this name nor this address may come out as
    // the customer's.
    const head = { sender: 'website@reedmaintenance.example', senderName: 'Reed Maintenance' };
    const reads = { from: 'Jo Pereira', senderEmail: email, siteContact: onSite };
    expect(extractEmailDetails(text, head)).toMatchObject(reads);
  },
);

/**
 * A customer called just 'Josh' is saved, but a shared first name doesn't make Josh Lamaro that
 * customer. Nor may the tenant's address become his.
 */
const bayview = { from: 'Josh Lamaro', senderEmail: '', customerId: '' };

// The texts are read without a separate sender, so where there is one, it stands in a 'From:'
// line. The customers they are held against are saved in the test below.
test.each([
  // Some programs leave the address out, and the first one in the text is the tenant's.
  [
    'From: Josh Lamaro\nSubject: Door\n\nPlease fix the door for Elif Demir, elif.d@gmail.com',
    bayview,
  ],
  [
    'From: Josh Lamaro\n\nPlease fix it.\nTenant: Elif\nPh: 0491 571 491\nEmail: e@gmail.com',
    bayview,
  ],
  ['Hi Reed Maintenance, please replace the back door.', { jobType: 'Door' }],
  // Nobody has put a label before them.
  ...[
    'The tenant is Elif (0491571491).',
    'Please ring Elif Demir on 0491 571 491.',
    'To arrange access please try Elif Demir on\n0491 571 491 or elif.d@gmail.com',
  ].map((onSite): [string, object] => [`Please fix the door. ${onSite}`, { customerId: '' }]),
  [
    'From: kim@lettings.example\n\nPlease fix the door, Elif Demir (0491 571 491) will be home.',
    { from: 'Lettings', customerId: '' },
  ],
  // A form may have its labels above what they name.
  [
    'From: Reed Maintenance <forms@host.example>\n\nName\nFarid Haddad\nEmail\nfarid@gmail.com\nMessage\nMy door sticks.',
    { from: 'Farid Haddad', senderEmail: 'farid@gmail.com' },
  ],
  // It may send by the user’s own address, and an agency may fill it in.
  [
    'Trouble? help@host.example\n\nFirst name: Farid\nEmail: farid@gmail.com\nMessage: My door sticks.',
    { from: 'Farid', senderEmail: 'farid@gmail.com', siteContact: '' },
  ],
  [
    'From: Reed Maintenance <forms@host.example>\n\nName: Kim Lee\nEmail: kim@rayfield.example\nMessage: Please fix the door.\n\nThanks\nKim\nRayfield Homes Bardon',
    { from: 'Rayfield Homes Bardon', senderEmail: 'kim@rayfield.example' },
  ],
  // A customer may share the business's name. At a private address the user does, who passes mails on.
  [
    'From: Reed Maintenance <reed@gmail.com>\n\nPlease fix my door, and copy in jen@gmail.com.',
    { from: 'Reed Maintenance', senderEmail: 'reed@gmail.com' },
  ],
  [
    'From: Reed Maintenance <reed@gmail.com>\n\nPlease book.\n\nFrom: Jen Moss <jen@gmail.com>\n\nMy door sticks.',
    { from: 'Jen Moss', senderEmail: 'jen@gmail.com' },
  ],
  // Of two branches each has its own customer, and the agency as a whole may be either.
  [
    'From: Kim <kim@rayfield.example>\n\nPlease fix the door.\n\nThanks\nKim\nRayfield Homes Bardon',
    { from: 'Rayfield Homes Bardon', customerId: '' },
  ],
  // Who asks for work at their own place is the customer.
  [
    'From: Elif Demir <elif.d@gmail.com>\n\nPlease fix my door.\nSite contact: Elif Demir 0491 571 491',
    { from: 'Elif Demir', customerId: 'elif' },
  ],
  ['From: Josh <josh@gmail.com>\n\nPlease fix my door.', { from: 'Josh', customerId: 'josh' }],
  ['From: Josh <josh2@gmail.com>\n\nPlease fix my door.', { from: 'Josh', customerId: '' }],
])('whose order it is: %s', (text, reads) => {
  hold('custs', [
    { id: 'josh', name: 'Josh', email: 'josh@gmail.com' },
    { id: 'elif', name: 'Elif Demir', email: 'elif.d@gmail.com', phone: '0491571491' },
    { id: 'branch', name: 'Rayfield Homes Paddington', email: 'paddington@rayfield.example' },
  ]);
  expect(extractEmailDetails(text)).toMatchObject(reads);
});

const bayside = {
  id: 'c_1',
  name: 'Bayside Strata',
  email: 'orders@bayside.example',
  phone: '07 5550 1400',
};

// Each text is also the name of its test. Among the job types, work that is over doesn't count:
// thanks for repairing the tap last week, followed by a request for the toilet, gives 'Fix
// Toilet', but thanks in advance for fixing the tap gives 'Fix Tap'. Of two jobs with things of
// their own the first is taken, so painting the gate and repairing the fence gives 'Paint Gate'.
test.each([
  // Of the two senders only one is somebody else.
  [
    'From: sam@reedmaintenance.example\n\nFrom: Jo <Orders@Bayside.example>\nThe gate is broken.',
    { senderEmail: 'orders@bayside.example', from: 'Bayside Strata', customerId: 'c_1' },
  ],
  // The saved customer pays, and the site stays as it was written.
  [
    'Order of Bayside Strata Pty Ltd\nTenant: Tom Okafor\nMobile: 0491 570 159\nSite: 5 High St',
    {
      from: 'Bayside Strata',
      clientPhone: '07 5550 1400',
      custEmail: 'orders@bayside.example',
      siteContact: 'Tom Okafor — 0491 570 159',
      phone: '0491 570 159',
      address: '5 High St',
    },
  ],
  ['Tenant\nTom Okafor\n0491 570 159', { siteContact: 'Tom Okafor — 0491 570 159' }],
  ['The tenant will meet you there.', { siteContact: '' }],
  // Agencies also call themselves the customer.
  [
    'Customer name: Else Homes\nTenant: Tom Okafor\nPhone: 0491 570 159',
    { siteContact: 'Tom Okafor — 0491 570 159' },
  ],
  // As somebody’s on site a private person’s number would never reach their record.
  [
    'From: Tom Okafor <tom@gmail.com>\n\nFirst name: Tom\nPhone: 0491 570 159\nThe gate is broken.',
    { from: 'Tom Okafor', siteContact: '', phone: '0491 570 159' },
  ],
  // An agency's record may hold a tenant's number.
  [
    'From: Tom Okafor <tom@gmail.com>\n\nThe gate is broken.\n\nThanks\nTom\n07 5550 1400',
    { from: 'Tom Okafor', customerId: '' },
  ],
  // What its text gives is for the work, and so it never becomes the agency's own.
  [
    'From: Jo <jo@else.example>\n\nThe gate is broken, 0491 570 159.\n\nThanks\nJo\n07 5550 1500',
    { siteContact: '0491 570 159', phone: '0491 570 159' },
  ],
  // An order may stand below the farewell,
  [
    'From: Jo <jo@else.example>\n\nOne more.\n\nThanks\nJo\n\nOrder No: 7781\nSite: 12 Kent St\nTenant: Lou Hart\nMobile: 0491 570 156\nDetails: Door closer',
    { address: '12 Kent St', siteContact: 'Lou Hart — 0491 570 156', orderNo: '7781' },
  ],
  // and a signature without one.
  [
    'From: Jo Marr <jo@else.example>\n\nThe deck at home, 14 Banks Street Newmarket.\n\nJo Marr\nElse Law\nLevel 4, 200 Queen Street, Brisbane QLD 4000\n07 5550 1500',
    { from: 'Else Law', address: '14 Banks Street Newmarket', siteContact: '' },
  ],
  // The tenant wrote first, and the owner has only agreed.
  [
    'From: Jo <jo@else.example>\n\nPlease go ahead.\n\nFrom: Peter Hall <peter@gmail.com>\n\nFine.\n\nFrom: Ella Moss <ella@gmail.com>\n\nThe shower leaks. 0491 570 156',
    { siteContact: 'Ella Moss — 0491 570 156' },
  ],
  // Two strangers with the same provider.
  ['From: Jo <jo@westnet.com.au>\n\nThe gate is broken.', { from: 'Jo', customerId: '' }],
  ['Site: the old mill\nWebsite: 4you.example', { address: '' }],
  [
    'Please fix the gate at 5 Ångström Crescent, Élanora soon.',
    { address: '5 Ångström Crescent, Élanora' },
  ],
  ['Please attend 8 Fernberg Rd. The tenant is away.', { address: '8 Fernberg Rd' }],
  ['I’ll be at 8 Fernberg Rd Paddington Friday', { address: '8 Fernberg Rd Paddington' }],
  ['Job 6001 - 5 Hale St. Kelvin Grove', { address: '5 Hale St. Kelvin Grove' }],
  ['The gates close at 5. Ring ABN 02 345 678 901', { address: '', phone: '' }],
  ['Blocked outdoors. Repairs needed to the fence', { jobType: 'Repair Fence' }],
  ['The gate is fine. Could you fix our toilet door?', { jobType: 'Fix Door' }],
  ['Can you paint the gate and repair the fence?', { jobType: 'Paint Gate' }],
  ['Please fix the gate and paint the house', { jobType: 'Paint' }],
  ['The kitchen tap is dripping, can you fix it?', { jobType: 'Fix Tap' }],
  ['We need to get the roof repaired', { jobType: 'Repair Roof' }],
  ['Can you get a TV installed on our wall?', { jobType: 'Install' }],
  ['The fence needs repairing at the back gate', { jobType: 'Repair Fence' }],
  ['Please install 3 downlights in the kitchen ceiling', { jobType: 'Install' }],
  ['I saw your sign on the fence, can you fix my trailer?', { jobType: 'Fix' }],
  ['Please install a hand rail next to the stairs', { jobType: 'Install' }],
  [
    'Thanks for repairing the tap last week. Could you also fix the toilet?',
    { jobType: 'Fix Toilet' },
  ],
  ['Thanks for fixing the tap, but it drips again. Can you fix it?', { jobType: 'Fix Tap' }],
  ['Thanks in advance for fixing the tap', { jobType: 'Fix Tap' }],
  ['Thanks for fixing the tap at 31 Oak Ave, Toowong asap', { jobType: 'Fix Tap' }],
  ['Thanks for fixing the tap. Same at 5 High St please', { jobType: 'Fix Tap' }],
  ['Thanks for fixing the oven. Can you fix the shelf next to the sofa?', { jobType: 'Fix' }],
  ['Thanks for repairing the fence. We’d like the gate repaired too', { jobType: 'Repair Gate' }],
  ['Thanks for coming to quote the deck repair. Please go ahead', { jobType: 'Repair' }],
  [
    'On site: Lou Hart, 0491 570 156\nSite address: 5 High St',
    { siteContact: 'Lou Hart — 0491 570 156', address: '5 High St' },
  ],
  ['On site: Lou Hart\nPh: 0491 570 156', { siteContact: 'Lou Hart — 0491 570 156' }],
  ['On site: Lou Hart\nContact: 0491 570 156', { siteContact: 'Lou Hart — 0491 570 156' }],
  ['On site: Lou Hart\nAfter hours: 0491 570 156', { siteContact: 'Lou Hart — 0491 570 156' }],
  [
    'Dog on site: friendly\nTenant: Lou Hart 0491 570 156',
    { siteContact: 'Lou Hart — 0491 570 156' },
  ],
  ['Pets on site: No\nPhone: 0491 570 156', { siteContact: '', phone: '0491 570 156' }],
  [
    'On site: 5 old mill rise\nPhone: 0491 570 156',
    { siteContact: '', address: '5 old mill rise' },
  ],
  ['Fence, reported on 04/01/2027, please attend on 11/01/2027', { dueDate: '' }],
  ['Fence, reported on 04/01/2027.\nPlease attend on 11/01/2027', { dueDate: '11/01/2027' }],
])('%s', (text, reads) => {
  // Kim shares only a mail provider with the Jo of one row, which must not turn Jo into her.
  hold('custs', [bayside, { id: 'c_2', name: 'Kim Lee', email: 'kim@westnet.com.au' }]);
  expect(extractEmailDetails(text)).toMatchObject(reads);
});

// Fragments with which the patterns for headings, addresses, jobs and people may begin to match.
// Repeated many times over, they would show a pattern whose time grows much faster than the text.
// %j prints them with their line breaks and trailing spaces visible.
test.each([
  'a',
  '1 ',
  'On Mon at a <',
  '1 High St ',
  'From: a\n',
  '>',
  'a\n>',
  'On 1:11 a wrote:\n',
  'fix the ',
  'On site: ',
  'On site: a\n',
  'On site: no ',
  'thanks for coming ',
])('a long run of %j doesn’t hold up the page', (text) => {
  // Each text comes to about 300,000 characters: 'fix the ' has 8 and is repeated 37,500 times,
  // and repeat drops a fraction. What is read doesn't matter; a reading that takes too long fails
  // by the test's time limit.
  expect(extractEmailDetails(text.repeat(300_000 / text.length))).toBeDefined();
});
