/**
 * The business of the demo: a tradie who looks after rented homes. Its people don't exist: their
 * phone numbers are kept free for films and books, their e-mail domains for examples, and no business
 * has the ABN, no bank the BSB.
 */
import type { Customer, Doc, Job, LineItem } from '#core/types';
import type { SettingsPatch } from '#data/settings-store';
import { drivewayPicture } from './demo-pictures';
import { demoPlace, PLACES } from './demo-places';

/** The day that lies so many days after today, or before it. */
export type DayFrom = (days: number) => string;

/**
 * Goes into the settings and onto each document below. The 7 days are plain text here, so they
 * have to be kept in step with defaultPaymentDays and with the due dates of the invoices.
 */
const TERMS = 'Payment within 7 days. EFT preferred.';

/**
 * Put into the settings at each reset of the demo. The customer's preview of a quote reads its
 * name, ABN, phone and notes straight from here, so a change that somebody makes to the settings
 * during the demo doesn't show there. The home lies at distance 0 in the table of places, which
 * makes homeCoords the origin that the other places are measured from.
 */
export const DEMO_BUSINESS = {
  name: 'Wattle Cove Property Care',
  accName: 'Wattle Cove Property Care',
  abn: '99 000 000 000',
  phone: '0491 570 156',
  payid: '0491 570 156',
  email: 'hello@wattlecove.example',
  web: 'www.wattlecove.example',
  bank: 'Cove Community Bank',
  bsb: '000-000',
  acc: '12345678',
  logo: '',
  homeAddr: PLACES.home,
  homeCoords: demoPlace('home'),
  gstRegistered: true,
  accountingMethod: 'cash',
  defaultPaymentDays: 7,
  defaultNotes: TERMS,
} satisfies SettingsPatch;

/**
 * Each key has to equal the id inside its record, because customer() looks a record up by the key
 * and hands the same key on as customerId. Being constant, the object also gives CustomerId its
 * exact keys.
 */
export const DEMO_CUSTOMERS = {
  dc1: {
    id: 'dc1',
    name: 'Banksia Rise Realty',
    phone: '07 5550 0101',
    email: 'repairs@banksiarise.example',
    address: '2 Grevillea Street, Banksia Rise QLD 4999',
  },
  dc2: {
    id: 'dc2',
    name: 'Heron Flat Rentals',
    phone: '07 5550 0102',
    email: 'maintenance@heronflat.example',
    address: '31 Saltbush Street, Heron Flat QLD 4999',
  },
  dc3: {
    id: 'dc3',
    name: 'Cove & Co Property Managers',
    phone: '07 5550 0103',
    email: 'team@coveandco.example',
    address: '8 Casuarina Parade, Wattle Cove QLD 4999',
  },
  dc4: {
    id: 'dc4',
    name: 'Marina Walk Management',
    phone: '07 5550 0104',
    email: 'office@marinawalk.example',
    address: '1/2 Marina Walk, Wattle Cove QLD 4999',
  },
} as const satisfies Record<string, Customer>;

/**
 * A customer that isn't in the table, such as 'dc5', fails to compile instead of leaving a job
 * without a name.
 */
type CustomerId = keyof typeof DEMO_CUSTOMERS;

/**
 * Spread into jobs and documents, which carry a copy of the name beside the id. Taking both from
 * one record keeps them from disagreeing.
 */
function customer(customerId: CustomerId): { customerId: string; customerName: string } {
  return { customerId, customerName: DEMO_CUSTOMERS[customerId].name };
}

/**
 * Whoever is met at the address, as opposed to the agency that pays. The keys are those of PLACES,
 * and a job and its document share one entry, as dj1 and dd1 do with the bathroom.
 */
const ON_SITE = {
  marina: 'Grace Osei 0491 570 157',
  bathroom: 'Priya Nair 0491 570 158',
  door: 'Tom Becker 0491 570 159',
  gutters: 'Ana Silva 0491 570 110',
  gutterGuard: 'Noah Lindqvist 0491 570 313',
};

/**
 * Dates are counted from today, so the week on show has work in it whenever the demo is opened.
 * The ids dj1 and dj4 are referred to by the jobId of documents dd1 and dd3 and have to change
 * together with them. `day` must give a date as YYYY-MM-DD, since doneAt appends a time to it:
 * 00:10 UTC is 10:10 in Queensland, after the 07:30 start of that job.
 */
export function demoJobs(day: DayFrom): Job[] {
  return [
    {
      id: 'dj0',
      date: day(0),
      time: '06:30',
      ...customer('dc4'),
      address: PLACES.marina,
      siteContact: ON_SITE.marina,
      type: 'General maintenance',
      notes:
        'Ongoing contract.\nToday: 1. Rehang the laundry door. 2. Replace two balcony downlights.',
      duration: 'Half day',
      status: 'confirmed',
      ongoing: true,
      photos: [],
    },
    {
      id: 'dj1',
      date: day(0),
      time: '08:00',
      ...customer('dc1'),
      address: PLACES.bathroom,
      siteContact: ON_SITE.bathroom,
      type: 'Bathroom repair',
      notes: 'Regrout the shower, reseal the screen. Keys at the agency.',
      duration: '3 hr',
      status: 'confirmed',
      photos: [],
    },
    {
      id: 'dj2',
      date: day(1),
      time: '09:00',
      ...customer('dc2'),
      address: PLACES.door,
      siteContact: ON_SITE.door,
      type: 'Door replacement',
      notes: 'Front door is swollen. New one is in the garage.',
      duration: '2 hr',
      status: 'pending',
      price: '390',
      photos: [],
      assignedTo: 'demo/1',
    },
    {
      id: 'dj3',
      date: day(-1),
      time: '07:30',
      ...customer('dc3'),
      address: PLACES.driveway,
      siteContact: '',
      type: 'Pressure wash',
      notes: 'Driveway and front path.',
      duration: '2 hr',
      status: 'done',
      doneAt: `${day(-1)}T00:10:00.000Z`,
      price: '240',
      photos: [
        {
          id: 'dp1',
          label: 'before',
          url: drivewayPicture('before'),
          publicId: 'demo/driveway-before',
        },
        {
          id: 'dp2',
          label: 'after',
          url: drivewayPicture('after'),
          publicId: 'demo/driveway-after',
        },
      ],
    },
    {
      id: 'dj4',
      date: day(-3),
      time: '10:00',
      ...customer('dc1'),
      address: PLACES.gutters,
      siteContact: ON_SITE.gutters,
      type: 'Gutter clean',
      notes: 'Single storey. Mind the dog.',
      duration: '1.5 hr',
      status: 'invoiced',
      photos: [],
    },
    {
      id: 'dj5',
      date: day(5),
      time: '08:00',
      ...customer('dc2'),
      address: PLACES.fence,
      siteContact: '',
      type: 'Fence repair',
      notes: 'Six palings and one post.',
      duration: '4 hr',
      status: 'confirmed',
      price: '860',
      photos: [],
    },
  ];
}

/**
 * The price is for one unit and without GST: four hours at 95 come to 380. The hours are also
 * written out in the description, so a new quantity needs a new text too.
 */
type Line = [desc: string, qty: number, price: number];

/** What documents share; amounts are texts, as somebody typed them. */
function documentOf(
  id: string,
  lines: Line[],
): Pick<Doc, 'id' | 'items' | 'gst' | 'notes' | 'photos'> {
  // The position makes the id unique within a document and the document's id makes it unique
  // across them: dd1 has dd1-0 to dd1-3.
  const items = lines.map(([desc, qty, price], at): LineItem => ({
    id: `${id}-${at}`,
    desc,
    qty: String(qty),
    price: String(price),
  }));
  // GST is a percentage on top of the lines: dd4 has 240 + 120 = 360, and with 10% that is the 396
  // entered as paid.
  return { id, items, gst: '10', notes: TERMS, photos: [] };
}

/**
 * The preview of QT-003 has its amounts as fixed texts: 480 + 120 + 190 = 790, GST 79, total 869.
 * Another rate here would leave them behind.
 */
const LABOUR_RATE = 95;

/** The quote that the tour has approved. */
const GUTTER_GUARD: Line[] = [
  ['Gutter guard mesh, 24 m', 1, 480],
  ['Clips and corners', 1, 120],
  ['Labour (2 hrs)', 2, LABOUR_RATE],
];

/**
 * The tour's quote is dd5, numbered QT-003: the simulated approval changes it by that id and
 * scrolls to it by that number. It has to start as sent, or there would be no change to see.
 */
export function demoDocuments(day: DayFrom): Doc[] {
  // Amounts that are typed in have to follow the lines by hand. The deposit of dd2 is half its
  // total: 280 + 1400 + 360 + 760 = 2800, with GST 3080, half of it 1540. Both invoices fall due
  // seven days after their date, from -3 to 4 and from -10 to -3.
  return [
    {
      ...documentOf('dd1', [
        ['Waterproofing membrane', 1, 380],
        ['Grout and silicone', 1, 220],
        ['Shower screen', 1, 450],
        ['Labour (4 hrs)', 4, LABOUR_RATE],
      ]),
      number: 'QT-001',
      type: 'quote',
      date: day(-5),
      ...customer('dc1'),
      siteAddress: PLACES.bathroom,
      siteContact: ON_SITE.bathroom,
      description: 'Bathroom repair',
      status: 'approved',
      approvalToken: 'SHOW_CONSENT_MARKER_528',
      approvedAt: `${day(-2)}T10:23:00.000Z`,
      jobId: 'dj1',
      depositRequired: false,
    },
    {
      ...documentOf('dd2', [
        ['Scaffold hire, two days', 1, 280],
        ['Exterior paint, four units', 1, 1400],
        ['Preparation and patching', 1, 360],
        ['Labour (8 hrs)', 8, LABOUR_RATE],
      ]),
      number: 'QT-002',
      type: 'quote',
      date: day(-2),
      ...customer('dc2'),
      siteAddress: PLACES.units,
      siteContact: '',
      description: 'Repaint of the entry and stairwell',
      status: 'sent',
      depositRequired: true,
      depositAmount: 1540,
    },
    {
      ...documentOf('dd5', GUTTER_GUARD),
      number: 'QT-003',
      type: 'quote',
      date: day(-1),
      ...customer('dc3'),
      siteAddress: PLACES.gutterGuard,
      siteContact: ON_SITE.gutterGuard,
      description: 'Gutter guard installation',
      status: 'sent',
      approvalToken: 'PLAY_GRANTING_617',
      depositRequired: false,
    },
    {
      ...documentOf('dd3', [['Gutter clean, single storey', 1, 290]]),
      number: 'INV-001',
      type: 'invoice',
      date: day(-3),
      dueDate: day(4),
      ...customer('dc1'),
      siteAddress: PLACES.gutters,
      siteContact: ON_SITE.gutters,
      description: 'Gutter clean',
      status: 'sent',
      amountPaid: 0,
      jobId: 'dj4',
      depositRequired: false,
    },
    {
      ...documentOf('dd4', [
        ['Pressure wash of the patio', 1, 240],
        ['Sealing', 1, 120],
      ]),
      number: 'INV-002',
      type: 'invoice',
      date: day(-10),
      dueDate: day(-3),
      ...customer('dc3'),
      siteAddress: PLACES.driveway,
      siteContact: '',
      description: 'Patio clean and seal',
      status: 'paid',
      amountPaid: 396,
      depositRequired: false,
    },
  ];
}
