import { FULL_ACCESS, FULL_ACCESS_AND_CREW, inCategory } from './help-entry';

/** What is spent and driven, and the figures of the year. */
export const ABOUT_MONEY = [
  ...inCategory('Expenses, receipts and kilometres', [
    {
      id: 'EXP-001',
      title: 'How do I add an expense?',
      aliases: [
        'log what I spent',
        'bought some materials',
        'hardware shop timber tools',
        'fuel or parking receipt',
        'put in an expense',
        'enter expenses or purchases',
      ],
      roles: FULL_ACCESS,
      answer:
        'Tap “Expenses → + Expense”, type the amount, choose the category and tap “Save Expense”. With a receipt at hand it’s quicker to scan that.',
    },
    {
      id: 'EXP-002',
      title: 'How do I scan a receipt?',
      aliases: [
        'take photo of receipt',
        'snap a docket',
        'reciept scan',
        'photograph fuel receipt',
        'upload receipt picture',
        'servo',
      ],
      roles: FULL_ACCESS_AND_CREW,
      answer:
        'Tap “New → Scan receipt”, take a photo and tap “Read Receipt”. Check what it read, then “Save Expense”. On a crew phone open the job, tap “+ Expense” and then “Snap the receipt”.',
    },
    {
      id: 'EXP-003',
      title: 'Where are my scanned receipts?',
      aliases: [
        'see all my receipts',
        'receipt photos gallery',
        'find an old receipt',
        'show receipts for warranty',
      ],
      roles: FULL_ACCESS,
      answer:
        'Tap “Expenses → Receipts”. They’re there as pictures, with the year’s total above them. Choose another financial year at the top.',
    },
    {
      id: 'EXP-004',
      title: 'How do I bill an expense on to a customer?',
      aliases: [
        'charge customer for materials',
        'expense onto their invoice',
        'put markup or margin on',
        'on-charge a cost',
        'materials on the customer bill',
      ],
      roles: FULL_ACCESS,
      answer:
        'On the expense switch on “Bill this on to a client”, choose the job, quote or invoice and your markup, and save. It becomes a line there, and the expense still counts as yours. Switch it off and the line goes, too, unless it has gone out or been paid for.',
    },
    {
      id: 'EXP-005',
      title: 'How do I set up an expense that repeats?',
      aliases: [
        'recurring expense',
        'comes out every month',
        'monthly insurance or loan',
        'regular phone bill',
        'stop recurring expense',
        'subscription lease rent',
      ],
      roles: FULL_ACCESS,
      answer:
        'On the expense switch on “Recurring expense” and choose the frequency: it’s added by itself from then on. To stop it, open one of them, tap “Delete” and then “Stop recurring”.',
    },
    {
      id: 'KM-001',
      title: 'How do I log a trip?',
      aliases: [
        'log kilometres',
        'record a drive',
        'drove to wholesaler or tip',
        'put in my km',
        'add km for today',
        'forgot to log my driving',
      ],
      roles: FULL_ACCESS_AND_CREW,
      answer:
        'For the drive to a job tap “+KM” on its card, and “Log trip home” on the Schedule whenever you’re home, at lunch too. For any other tap “Expenses → KM Log → + Trip”. On a crew phone tap “+ Log a trip”, and the boss gets it.',
    },
    {
      id: 'KM-002',
      title: 'Are the kilometres worked out for me?',
      aliases: [
        'work out my kilometres',
        'calculate distance',
        'how are km calculated',
        'automatic km',
        'wrong distance',
        'trip says needs km',
      ],
      roles: FULL_ACCESS_AND_CREW,
      answer:
        'Yes, by road between the addresses. “+KM” does it from where the drive before ended, and follows when that day’s trips or addresses change; on the trip’s form tap “Calculate”. A crew phone estimates them. You can always type what your odometer says.',
    },
    {
      id: 'KM-003',
      title: 'How do I log a return trip?',
      aliases: [
        'there and back',
        'both ways',
        'double the km',
        'drove back again',
        'came back home',
      ],
      roles: FULL_ACCESS_AND_CREW,
      answer:
        'On the trip’s form switch on “Both ways”. Leave the kilometres as they are for one way: the app counts them twice.',
    },
    {
      id: 'KM-004',
      title: 'How do I log a personal trip?',
      aliases: [
        'private or personal use',
        'not for work',
        'mark trip personal',
        'drove the kids',
        'weekend driving holiday',
      ],
      roles: FULL_ACCESS_AND_CREW,
      answer:
        'On the trip’s form set “Trip type” to “Personal”. It stays in the logbook and out of your work kilometres. If your odometer shows more than your trips, say after a weekend, the phone asks with each reading whether that was personal, until you answer. A crew phone logs work trips only.',
    },
    {
      id: 'KM-005',
      title: 'Can I plan a trip ahead?',
      aliases: [
        'future trip',
        'drive planned for next week',
        'schedule a trip',
        'plan pickup run for later',
        'ahead of time',
      ],
      roles: FULL_ACCESS,
      answer:
        'Yes. Tap “New → New Trip”, pick a slot and say where to. It stands on your Schedule like a job. Swipe it to the right once you’ve driven it, and its kilometres are logged.',
    },
    {
      id: 'KM-006',
      title: 'What if we use several vehicles?',
      aliases: [
        'two utes',
        'log other vehicle',
        'bought a new van',
        'which car I drove',
        'new ute rego',
        'second truck',
      ],
      roles: FULL_ACCESS_AND_CREW,
      answer:
        'The owner or the office adds each one with “Settings → Business → Add vehicle”. From the second on you choose the vehicle on every trip. A crew phone’s trips go to the vehicle the boss has set for you.',
    },
    {
      id: 'KM-007',
      title: 'How do I turn kilometre logging on or off?',
      aliases: [
        'stop logging my km',
        'don’t claim km',
        'hide km buttons',
        'get rid of odometer question',
        'switch off km',
      ],
      roles: FULL_ACCESS,
      answer:
        'Use the switch “Settings → Business → Log kilometres”. Off, the KM buttons on the cards and the daily odometer question go. Trips you’ve logged stay.',
    },
  ]),
  ...inCategory('Income and reports', [
    {
      id: 'FIN-001',
      title: 'Where do I see what I have earned?',
      aliases: [
        'how much have I made',
        'earn this or last year',
        'who still owes me',
        'total income',
        'see my income',
        'how is business going',
      ],
      roles: FULL_ACCESS,
      answer:
        'In the “Income” tab: what you’ve received, what’s outstanding and what you’ve invoiced, by month and by week. Choose the financial year at the top.',
    },
    {
      id: 'FIN-002',
      title: 'How do I get a financial report for the year?',
      aliases: [
        'report for my accountant',
        'profit and loss figures',
        'end of financial year',
        'yearly summary pdf',
        'tax time report',
        'accountant wants my figures',
      ],
      roles: FULL_ACCESS,
      answer:
        'In the “Income” tab choose the year, then tap “TAX TIME → Financial Report”. You get a PDF with income, expenses and GST to hand to your accountant.',
    },
    {
      id: 'FIN-003',
      title: 'How do I export to Xero or MYOB?',
      aliases: [
        'csv for the bookkeeper',
        'spreadsheet for the accountant',
        'download invoices csv',
        'accounting export',
        'myob file',
      ],
      roles: FULL_ACCESS,
      answer:
        'In the “Income” tab choose the year, then tap “TAX TIME → Export to Xero (CSV)” or “Export to MYOB (CSV)”. The file holds the year’s invoices, a row for each line.',
    },
    {
      id: 'FIN-004',
      title: 'How do I get my travel logbook?',
      aliases: [
        'ato logbook',
        'print logbook for tax',
        'logbook for tax office',
        'car log book pdf',
        'how many km last year',
        'how far I drove',
      ],
      roles: FULL_ACCESS,
      answer:
        'In the “Income” tab choose the year, then tap “TAX TIME → Travel Logbook”. You get a PDF with one vehicle’s trips, their kilometres and its odometer readings.',
    },
    {
      id: 'FIN-005',
      title: 'What have I paid my subcontractors this year?',
      aliases: [
        'subbie payments report',
        'paid my subbies',
        'taxable payments annual report',
        'tpar',
        'subcontractor payments total',
      ],
      roles: FULL_ACCESS,
      answer:
        'In the “Income” tab choose the year, then tap “TAX TIME → Subcontractor Payments”. It adds up your subcontractor expenses by name and ABN.',
    },
    {
      id: 'FIN-006',
      title: 'Can I rely on the GST figures for my BAS?',
      aliases: [
        'bas number right',
        'gst owing',
        'quarterly bas amount',
        'gst figure correct',
        'bas estimate',
      ],
      roles: FULL_ACCESS,
      answer:
        'Treat them as an estimate. They add up what has been entered in the app and are no tax advice: have a registered tax agent or your accountant check them before anything is lodged.',
    },
  ]),
];
