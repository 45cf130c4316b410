import { FULL_ACCESS, inCategory, LOGINS } from './help-entry';

/** What is saved to be used again, and the mail between the business and its clients. */
export const ABOUT_CLIENTS = [
  ...inCategory('Saved clients, addresses and items', [
    {
      id: 'SAV-001',
      title: 'How do I add a client?',
      aliases: [
        'new customer',
        'save this customer',
        'save a phone number',
        'add a new client',
        'create customer card',
        'keep contact details',
      ],
      roles: LOGINS,
      answer:
        'Tap “Saved → + New”, fill in the name and whatever else you know, then “Save Customer”. When you write a quote for somebody new, tick the box under their details and they’re saved with it.',
    },
    {
      id: 'SAV-002',
      title: 'How do I change client details?',
      aliases: [
        'customer moved house',
        'customer has new phone number',
        'edit a client',
        'change customer email address',
        'delete a client',
        'update customer card',
      ],
      roles: LOGINS,
      answer:
        'Open the “Saved” tab, tap the client, change what’s different and tap “Save Customer”. “Delete” is on the same screen.',
    },
    {
      id: 'SAV-003',
      title: 'How do I import my client list?',
      aliases: [
        'bring customers over',
        'excel spreadsheet of customers',
        'csv import',
        'switch from old app',
        'upload contacts list',
        'transfer my clients',
      ],
      roles: LOGINS,
      answer:
        'Export your list as a CSV file from your old app or spreadsheet. Then tap “Saved → Import → Choose CSV file”, check the columns and the preview, and import. Clients you already have are skipped.',
    },
    {
      id: 'SAV-004',
      title: 'Where are my saved addresses?',
      aliases: [
        'save the depot address',
        'address nickname',
        'set my home address',
        'remember an address',
        'address book places',
      ],
      roles: LOGINS,
      answer:
        'In “Saved → Addresses”: every address you use is kept there. Tap one to give it a nickname, such as Depot, and type that on a trip. “+ Add” saves a new one. Supervisors can look them up; the owner or office changes them.',
    },
    {
      id: 'SAV-005',
      title: 'How do I save items and prices to reuse?',
      aliases: [
        'price list',
        'hourly rate',
        'store call out fee',
        'change price of saved item',
        'set my rates',
        'add an item',
      ],
      roles: LOGINS,
      answer:
        'Tap “Saved → Items & Prices”, type the description and the price, then “Save Item”. From then on you add it to any quote or invoice with “Saved Items”. Supervisors use the list too; the owner or office sets the prices.',
    },
    {
      id: 'SAV-006',
      title: 'Where do I keep my subcontractors?',
      aliases: [
        'add a subbie',
        'subbies list',
        'save my sparky or plumber',
        'subcontractor details and abn',
        'other tradies I use',
      ],
      roles: LOGINS,
      answer:
        'In “Saved → Subbies”: fill in the form and tap “Save Subbie”. Whoever you name on a subcontractor expense is saved there too. Supervisors can look them up; the owner or office changes them.',
    },
  ]),
  ...inCategory('Inbox and client email', [
    {
      id: 'INB-001',
      title: 'How do emailed work orders reach my Inbox?',
      aliases: [
        'forward work orders',
        'real estate emails jobs',
        'get emails into the app',
        'strata or property manager emails',
        'agent sends work order',
        'jobs by email straight in',
      ],
      roles: LOGINS,
      answer:
        'Forward them to your job email address, or have the agent send them there. You find the address in the Inbox tab. Each order turns up below it under “Recent Work Orders”, also when one email brings several PDFs.',
    },
    {
      id: 'INB-002',
      title: 'What is my job email address?',
      aliases: [
        'copy my forwarding address',
        'where to forward emails',
        'address for the agent',
        'my inbox email',
      ],
      roles: FULL_ACCESS,
      answer:
        'It’s in the Inbox tab under “Your job email address”, with a “Copy” button beside it to give it to an agent. You get it as soon as your business has a name in “Settings → Business”.',
    },
    {
      id: 'INB-003',
      title: 'How do I scan a work order?',
      aliases: [
        'read a pdf work order',
        'upload work order',
        'photo of a work order',
        'scan order from property manager',
      ],
      roles: LOGINS,
      answer:
        'In the Inbox tab tap “Upload PDF or photo” and choose the order. AI reads the customer, the address and the work. Tap the card, check it, and choose what to make of it.',
    },
    {
      id: 'INB-004',
      title: 'How do I make a job or quote from an Inbox item?',
      aliases: [
        'turn email into a job',
        'quote from work order',
        'use inbox card',
        'work order in the inbox',
        'convert work order to job',
      ],
      roles: LOGINS,
      answer:
        'Tap its card in the Inbox: it shows the email itself and saves its PDF. Choose at the bottom: a site visit, a quote or a job. The form opens filled in, and the card goes once you’ve saved it.',
    },
    {
      id: 'INB-005',
      title: 'How do I email a client?',
      aliases: [
        'write message to customer',
        'send a quick email',
        'email someone about tomorrow',
        'message a customer by email',
      ],
      roles: LOGINS,
      answer:
        'Use “Email a client” in the Inbox tab. Or open a quote or an invoice and tap “Message”: that email then shows in its diary. Replies go to your own email address.',
    },
    {
      id: 'INB-006',
      title: 'Where are the emails that I sent?',
      aliases: [
        'did my email go',
        'sent emails list',
        'email not delivered',
        'email failed or bounced',
        'check email was sent',
      ],
      roles: LOGINS,
      answer:
        'Tap “Inbox → Sent”. Every quote, invoice and message is there with its time, the newest first. One that didn’t get through is marked “Failed”.',
    },
    {
      id: 'INB-007',
      title: 'Can I read the original work order email?',
      aliases: ['original email', 'what the agent wrote', 'source email of job', 'first request'],
      roles: LOGINS,
      answer:
        'Yes. Open the job or the quote that was made from it and tap “Original Email”. The button is there only when it began as an email. In the Inbox, the card of a reply to an earlier order begins with what they wrote.',
    },
  ]),
];
