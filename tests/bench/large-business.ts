/*
 * Generates a large, repeatable set of business records without any input. One seeded number
 * stream feeds all choices, and the kinds are built one after another, because jobs and documents
 * draw on the customers and documents also on the jobs. Times are spread evenly over the period
 * and serve as ids too. Since the stream is shared, an additional draw anywhere changes everything
 * generated after it.
 */
import type { ChangeLogEntry, Customer, Doc, Expense, Job, LineItem, Trip } from '#core/types';

/** Ten years of a busy trade business, up to next month: the same records on every run of a day. */

export const OWNER = '11111111-1111-4111-8111-111111111111';

const DAY = 86_400_000;
const YEARS = 10;
/**
 * Midnight in UTC, so that runs at different hours of one UTC day agree.
 */
const TODAY = Math.floor(Date.now() / DAY) * DAY;
/**
 * The period ends 30 days from today; its years have 365 days, leap days aside.
 */
const START = TODAY + 30 * DAY - YEARS * 365 * DAY;

const STREETS = ['Old Cleveland Rd', 'Ann St', 'Beaudesert Rd', 'Moggill Rd', 'Gympie Rd'];
const SUBURBS = ['Carindale QLD 4152', 'Chermside QLD 4032', 'Toowong QLD 4066', 'Wynnum QLD 4178'];
const FIRST = ['Sarah', 'Michael', 'Nguyen', 'Priya', 'Jack', 'Olivia', 'Tane', 'Grace'];
const LAST = ['Thompson', 'O’Brien', 'Tran', 'Patel', 'Wilson', 'Kowalski', 'Brown', 'Singh'];
const WORK = [
  'Replace hot water system',
  'Clear blocked kitchen drain and flush the line',
  'Install ceiling fan in main bedroom',
  'Repair leaking shower and reseal the base',
  'Supply and fit safety switch',
  'Call-out and first hour on site',
  'Remove old fittings and take them to the tip',
];
const NOTES = [
  'Payment within 7 days. EFT preferred.',
  'Gate code 4471. Dog is friendly but keep the side gate shut.',
  'Tenant works nights, ring before 2 pm. Key is with the agent.',
  'Customer’s neighbour will let us in — call her first.',
];

/**
 * The keys are the names of the record kinds, and callers store each list under its key.
 */
export interface LargeBusiness {
  cust: Customer[];
  jobs: Job[];
  docs: Doc[];
  km: Trip[];
  exp: Expense[];
}

export function largeBusiness(): LargeBusiness {
  let seed = 42;
  // A multiplicative generator: 42 becomes 705,894, a draw of about 0.00033. The seed can't reach
  // 0 as the modulus is prime, so draws lie strictly between 0 and 1, and the products stay small
  // enough to be exact.
  const random = () => (seed = (seed * 16807) % 2147483647) / 2147483647;
  const pick = <T>(choices: readonly T[]) => choices[Math.floor(random() * choices.length)] as T;
  const whole = (below: number) => Math.floor(random() * below);
  // Cuts the period into equal slices and puts one record at a random moment in each. For 3000
  // customers a slice is 29.2 hours. Times therefore rise strictly within a kind, which keeps the
  // ids made from them unique and the lists in order, oldest first.
  const many = <T>(count: number, make: (time: number, at: number) => T) => {
    const step = Math.floor((YEARS * 365 * DAY) / count);
    return Array.from({ length: count }, (_, at) => make(START + at * step + whole(step), at));
  };
  const day = (time: number) => new Date(time).toISOString().slice(0, 10);
  const address = () => `${1 + whole(400)} ${pick(STREETS)}, ${pick(SUBURBS)}`;
  const stamps = (time: number) => ({ _u: time + whole(30 * DAY), _by: OWNER });
  // Puts the events a day apart. Spreading the index 0 adds nothing, so the first entry has no
  // `f`.
  const log = (time: number, ...events: string[]): ChangeLogEntry[] =>
    events.map((a, at) => ({ t: time + at * DAY, by: OWNER, a, ...(at && { f: '' }) }));
  // Quantity and price are text, the price from 20.00 to 499.99.
  const line = (): LineItem => ({
    desc: pick(WORK),
    qty: String(1 + whole(4)),
    price: (20 + whole(48_000) / 100).toFixed(2),
    unit: pick(['item', 'hr', 'item']),
  });
  const lines = () => Array.from({ length: 1 + whole(5) }, line);

  const cust = many(3000, (time): Customer => {
    const name = `${pick(FIRST)} ${pick(LAST)}`;
    return {
      id: `c_${time}`,
      name,
      type: pick(['', 'Agent', 'Owner']),
      phone: `04${String(whole(1e8)).padStart(8, '0')}`,
      email: `${name.toLowerCase().replace(/[^a-z]+/g, '.')}@mail.example`,
      address: address(),
      custTaxNo: '',
      notes: whole(4) ? '' : pick(NOTES),
      ...stamps(time),
    };
  });
  // Copies the details of a random customer under the field names that jobs and documents share.
  const contact = () => {
    const { id, name, phone, email } = pick(cust);
    return { customerId: id, customerName: name, phone, custEmail: email };
  };
  // A spot within 0.2 degrees each way, drawn independently of the address beside it.
  const place = () => ({
    lat: -27.4 - random() / 5,
    lng: 152.9 + random() / 5,
  });

  // Jobs before today are finished in one of three ways and later ones are confirmed. They start
  // between 06:30 and 15:30, and about a third carry line items.
  const jobs = many(15_000, (time): Job => ({
    id: `j_${time}`,
    status: time < TODAY ? pick(['invoiced', 'paid', 'finalised']) : 'confirmed',
    date: day(time),
    time: `${String(6 + whole(10)).padStart(2, '0')}:30`,
    duration: '2 hrs',
    ...contact(),
    address: address(),
    ...place(),
    type: pick(WORK),
    notes: whole(3) ? '' : pick(NOTES),
    price: 100 + whole(900),
    ...(whole(3) === 0 && { lineItems: lines() }),
    photos: [],
    doneAt: new Date(time).toISOString(),
    _log: log(time, 'new', 'set-status'),
    ...stamps(time),
  }));

  // Invoices and quotes alternate and are numbered separately: places 0, 1 and 2 give INV-001,
  // QT-001 and INV-002. The job is drawn apart from the customer, so the two needn't belong
  // together.
  const docs = many(10_000, (time, at): Doc => {
    const invoice = at % 2 === 0;
    return {
      id: `d_${time}`,
      number: `${invoice ? 'INV' : 'QT'}-${String(1 + (at >> 1)).padStart(3, '0')}`,
      type: invoice ? 'invoice' : 'quote',
      date: day(time),
      dueDate: day(time + 7 * DAY),
      ...contact(),
      ccEmail: '',
      siteAddress: address(),
      siteContact: '',
      description: pick(WORK),
      items: lines(),
      gst: '10',
      bundle: false,
      scope: '',
      notes: pick(NOTES.slice(0, 3)),
      status: time > TODAY ? 'sent' : invoice ? 'paid' : 'approved',
      amountPaid: invoice ? 100 + whole(900) : 0,
      invoicedId: invoice ? undefined : `d_${time - 1}`,
      depositRequired: false,
      depositAmount: 0,
      photos: [],
      sourceEmail: '',
      jobId: pick(jobs).id,
      createdAt: new Date(time).toISOString(),
      createdBy: OWNER,
      sentAt: new Date(time + DAY).toISOString(),
      sentBy: OWNER,
      ...place(),
      _log: log(time, 'new', 'sent', invoice ? 'paid' : 'approved'),
      ...stamps(time),
    };
  });

  // Distances run from 2 to 61.9 km, as numbers.
  const km = many(20_000, (time) => ({
    id: `k_${time}`,
    date: day(time),
    from: address(),
    to: address(),
    km: 2 + whole(600) / 10,
    purpose: pick(WORK),
    vehicleId: 'v1',
    status: 'logged',
    ...stamps(time),
  }));

  // Amounts are text with two decimals, from 5.00 to 604.99.
  const exp = many(5000, (time) => ({
    id: `e_${time}`,
    date: day(time),
    category: pick(['Materials', 'Fuel', 'Tools', 'Insurance']),
    paidTo: pick(['Hardware store', 'Plumbing supplies', 'Service station']),
    amount: (5 + whole(60_000) / 100).toFixed(2),
    gst: '10',
    note: whole(3) ? '' : pick(WORK),
    photos: [],
    _log: log(time, 'new'),
    ...stamps(time),
  }));

  return { cust, jobs, docs, km, exp };
}
