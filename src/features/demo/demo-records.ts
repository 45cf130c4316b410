/** Everything that the demo's business holds, dated around today. */
import { addDays, fmtDate, todayStr } from '#core/days';
import type { CrewMember, Expense, SentLogEntry, Trip } from '#core/types';
import type { Lists } from '#data/lists';
import { find, put } from '#data/records';
import { isOpenEnded } from '#features/schedule/job-look';
import { type DayFrom, DEMO_CUSTOMERS, demoDocuments, demoJobs } from './demo-business';
import { receiptPicture } from './demo-pictures';
import { demoAddresses, PLACES } from './demo-places';

const MINUTE_MS = 60_000;

/** By list; the lists that aren't here are empty in the demo. The settings are saved as ever. */
export function demoRecords(): Partial<Lists> {
  // Read once, so that the lists dated through `day` count from the same day even if midnight
  // passes meanwhile. `day(-1)` is yesterday, `day(1)` tomorrow.
  const today = todayStr();
  const day: DayFrom = (days) => addDays(today, days);
  // Kept in a constant because it is used twice: the connections further down are made from these
  // same members, so their ids and names agree with the crew list. Each member therefore needs a
  // `connectionId`.
  const crew = demoCrew();
  return {
    custs: Object.values(DEMO_CUSTOMERS),
    jobs: demoJobs(day),
    docs: demoDocuments(day),
    exps: demoExpenses(day),
    kms: demoTrips(day),
    crew,
    railConnections: crew.map(({ id, name, connectionId }) => ({
      id: connectionId!,
      connection_id: connectionId,
      token: 'demo',
      kind: 'employee',
      name,
      employeeId: id,
    })),
    todos: [
      { id: 'dt1', text: 'Pick up the shower screen', date: day(0), time: '15:30', jobId: 'dj1' },
      { id: 'dt2', text: 'Ring Heron Flat about the scaffold', date: day(1), time: '10:00' },
      { id: 'dt3', text: 'Order gutter guard mesh', date: day(-1), done: true },
    ],
    sentLog: sentEmails(day),
    ibJobs: [
      {
        id: 'di1',
        type: 'work-order',
        from: DEMO_CUSTOMERS.dc2.name,
        address: '3/60 Saltbush Street, Heron Flat QLD 4999',
        jobType: 'Leaking kitchen tap',
        at: `${day(-1)}T04:20:00.000Z`,
      },
      {
        id: 'di2',
        type: 'quote-request',
        from: DEMO_CUSTOMERS.dc1.name,
        address: '15 Bellbird Court, Banksia Rise QLD 4999',
        jobType: 'Replace the back deck',
        at: `${day(-2)}T01:05:00.000Z`,
      },
    ],
    prods: [
      { id: 'ds1', desc: 'Labour', price: '95', unit: 'hr', qty: '1' },
      { id: 'ds2', desc: 'Call-out fee', price: '85', unit: 'item', qty: '1' },
      { id: 'ds3', desc: 'Pressure wash', price: '6', unit: 'm2', qty: '40' },
      { id: 'ds4', desc: 'Tip run', price: '120', unit: 'item', qty: '1' },
    ],
    subbies: [
      { id: 'du1', name: 'Cove Scaffolding', phone: '07 5550 0110', note: 'Two days ahead' },
    ],
    savedAddrs: demoAddresses(),
  };
}

/** The tour shows how a job is swiped, on the very one that it opens next: tried out, that one is done. */
export function bringOngoingBack(): void {
  const job = find('jobs', 'dj0');
  // A job that is still open-ended stays as it is, with whatever was changed on it. Only one that
  // is gone or no longer open-ended is put again.
  if (job && isOpenEnded(job)) return;
  // The whole set is built anew and all but this one job is dropped, so its dates count from the
  // present day and no other record is touched.
  put('jobs', ...demoRecords().jobs!.filter(({ id }) => id === 'dj0'));
}

function demoCrew(): CrewMember[] {
  // One reading of the clock serves all the times here, which keeps their distances exact: the
  // message from 50 minutes ago is answered 6 minutes later, at 44 minutes ago. These are
  // milliseconds, unlike the day texts of the other lists.
  const now = Date.now();
  return [
    {
      id: 'demo/1',
      name: 'Liam',
      phone: '0491 570 737',
      connectionId: 'demo-liam',
      joinedAt: now - 90 * 24 * 60 * MINUTE_MS,
      lastSeen: now - 12 * MINUTE_MS,
      msgs: [
        {
          id: 'dm1',
          text: 'New door is in the garage, key under the mat.',
          mine: true,
          at: now - 50 * MINUTE_MS,
        },
        {
          id: 'dm2',
          text: 'Got it. I’ll bring the long hinges.',
          mine: false,
          at: now - 44 * MINUTE_MS,
        },
      ],
    },
    {
      id: 'demo/2',
      name: 'Tahlia',
      phone: '0491 571 266',
      connectionId: 'demo-tahlia',
      joinedAt: now - 20 * 24 * 60 * MINUTE_MS,
      lastSeen: now - 95 * MINUTE_MS,
    },
  ];
}

function demoExpenses(day: DayFrom): Expense[] {
  const gst = '10';
  // The newest comes first, and amounts are texts, as a form would hold them. The receipt picture
  // is made with the same day as its expense, `day(-5)`, so a change to one has to be made to the
  // other.
  return [
    {
      id: 'de1',
      date: day(-2),
      amount: '142.50',
      gst,
      category: 'Fuel',
      note: 'Wattle Cove Fuel',
      recurring: false,
    },
    {
      id: 'de2',
      date: day(-5),
      amount: '328.00',
      gst,
      category: 'Tools & Equipment',
      note: 'Foundry Lane Hardware',
      recurring: false,
      receiptUrl: receiptPicture(fmtDate(day(-5))),
    },
    {
      id: 'de3',
      date: day(-8),
      amount: '89.00',
      gst,
      category: 'Phone & Internet',
      note: 'Mobile plan',
      recurring: true,
      recurFreq: 'monthly',
    },
    {
      id: 'de4',
      date: day(-12),
      amount: '185.00',
      gst,
      category: 'Vehicle Servicing/Repairs',
      note: 'Ute service',
      recurring: false,
    },
    {
      id: 'de5',
      date: day(-15),
      amount: '95.00',
      gst,
      category: 'Fuel',
      note: 'Banksia Rise Fuel',
      recurring: false,
    },
  ];
}

/** What the odometer said before the first of the trips. */
const ODOMETER = 45_050;

/** The odometer runs on without a gap, so the trips stand with the oldest first here. */
function demoTrips(day: DayFrom): Trip[] {
  // Shared by all the calls of `trip` below: each starts where the one before it ended. Calling
  // them in another order would give other readings.
  let odometer = ODOMETER;
  const trip = (
    id: string,
    ago: number,
    km: number,
    toFull: string,
    purpose: string,
    jobId?: string,
  ): Trip => {
    // `km` is one way and each trip is a return: 15 km make 30 on the odometer, from 45,050 to
    // 45,080.
    const totalKm = 2 * km;
    // Has to be taken before the addition, or the trip would start at its own end.
    const odoStart = odometer;
    odometer += totalKm;
    // The purpose alone decides this, and only the exact word 'Personal' makes a trip personal.
    const tripType = purpose === 'Personal' ? 'personal' : 'work';
    // The last spread adds `jobId` and `cardLogged` together or not at all: without a job there is
    // nothing to spread, and the trip has neither field.
    return {
      id,
      date: day(-ago),
      from: shortAddress(PLACES.home),
      fromFull: PLACES.home,
      to: shortAddress(toFull),
      toFull,
      purpose,
      km,
      totalKm,
      isReturn: true,
      tripType,
      odoStart,
      odoEnd: odometer,
      ...(jobId && { jobId, cardLogged: true }),
    };
  };
  // Array items are evaluated from top to bottom, so the odometer runs from the oldest trip to
  // today's and ends at 45,188. Only then is the list turned round, to hand out the newest first.
  return [
    trip('dk5', 6, 15, PLACES.beach, 'Personal'),
    trip('dk4', 5, 6, PLACES.hardware, 'Materials pickup'),
    trip('dk3', 3, 22, PLACES.gutters, 'Gutter clean', 'dj4'),
    trip('dk2', 1, 8, PLACES.driveway, 'Pressure wash', 'dj3'),
    trip('dk1', 0, 18, PLACES.bathroom, 'Bathroom repair', 'dj1'),
  ].toReversed();
}

/** '14 Lorikeet Street, Wattle Cove' */
function shortAddress(address: string): string {
  // Just this exact ending is cut; an address that ends in another way comes back whole.
  return address.replace(/ QLD 4999$/, '');
}

function sentEmails(day: DayFrom): SentLogEntry[] {
  // Number, type, site address and customer are read from the document itself, so the log can't
  // disagree with it. Only the id and the number of days ago are given by hand.
  const sent = (docId: string, ago: number): SentLogEntry => {
    // The id must be one of the demo's documents, and its customer one of the demo's customers;
    // otherwise the reads that follow throw. The documents are built again for each entry, from
    // the same `day`.
    const doc = demoDocuments(day).find(({ id }) => id === docId)!;
    const { name, email } = Object.values(DEMO_CUSTOMERS).find(({ id }) => id === doc.customerId)!;
    const kind = doc.type === 'invoice' ? 'Invoice' : 'Quote';
    return {
      id: `dl-${docId}`,
      docId,
      docNumber: doc.number,
      docType: doc.type,
      jobId: doc.jobId ?? '',
      cust: name,
      to: email,
      subject: `${kind} ${doc.number} — ${doc.siteAddress}`,
      status: 'sent',
      at: `${day(-ago)}T05:40:00.000Z`,
      body: '',
    };
  };
  // The second figure is days ago, so the newest email comes first. A change of a document's dates
  // may call for a change here.
  return [sent('dd5', 1), sent('dd2', 2), sent('dd3', 3), sent('dd1', 5), sent('dd4', 10)];
}
