import { beforeEach, describe, expect, test } from 'vitest';
import { BIZ } from '#data/business';
import { hold } from '#data/lists';
import { setSession } from '#data/session';
import { EMAIL_SAMPLES, SAMPLE_OWNER } from './emails-for-tests';
import { extractEmailDetails } from './email-details';

beforeEach(() => {
  setSession({ access_token: '', user: { id: 'u1', email: SAMPLE_OWNER.login } });
  Object.assign(BIZ, {
    name: 'Reed Maintenance',
    email: SAMPLE_OWNER.email,
    phone: SAMPLE_OWNER.phone,
  });
  hold('custs', []);
});

describe('what a work order says', () => {
  test.each(EMAIL_SAMPLES)('$name', ({ sender, subject, text, reads }) => {
    const isOwn = sender === SAMPLE_OWNER.login;
    const prefill = extractEmailDetails(text, { sender: isOwn ? '' : sender, subject });
    expect(prefill).toMatchObject(reads);
  });
});

const bayside = {
  id: 'c_1',
  name: 'Bayside Strata',
  email: 'orders@bayside.example',
  phone: '07 5550 1400',
};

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
  // Two strangers with the same provider.
  ['From: Jo <jo@westnet.com.au>\n\nThe gate is broken.', { from: 'Jo', customerId: '' }],
  ['Site: the old mill\nWebsite: 4you.example', { address: '' }],
  ['The gates close at 5. Ring ABN 02 345 678 901', { address: '', phone: '' }],
  ['Blocked outdoors. Repairs needed to the fence', { jobType: 'Repair' }],
  ['Fence, reported on 04/01/2027, please attend on 11/01/2027', { dueDate: '' }],
  ['Fence, reported on 04/01/2027.\nPlease attend on 11/01/2027', { dueDate: '11/01/2027' }],
])('%s', (text, reads) => {
  hold('custs', [bayside, { id: 'c_2', name: 'Kim Lee', email: 'kim@westnet.com.au' }]);
  expect(extractEmailDetails(text)).toMatchObject(reads);
});

test.each(['a', '1 ', 'On Mon at a <', '1 High St '])(
  'a long run of %j doesn’t hold up the page',
  (text) => {
    expect(extractEmailDetails(text.repeat(300_000 / text.length))).toBeDefined();
  },
);
