import { EVERYBODY, FULL_ACCESS, inCategory, LOGINS } from './help-entry';

/** Finding one's way, the account and the business settings. */
export const ABOUT_BUSINESS = [
  ...inCategory('Getting around and account', [
    {
      id: 'NAV-001',
      title: 'What are the main tabs, and who sees them?',
      aliases: [
        'tabs down the bottom',
        'bottom menu bar buttons',
        'missing tab screen gone',
        'can’t see income tab',
        'different tabs explained',
      ],
      roles: LOGINS,
      answer:
        '“Schedule” has your days, “Jobs” every job, “Quotes” quotes and invoices, “Saved” clients, addresses and prices, “Inbox” work orders. “Income” and “Expenses” have the money: supervisors don’t see those two.',
    },
    {
      id: 'NAV-002',
      title: 'How do I find an old job, invoice or customer?',
      aliases: [
        'search everything',
        'look up ages ago',
        'find past records last year',
        'search by street or suburb',
        'cannot find old record',
        'find a customers phone number',
      ],
      roles: LOGINS,
      answer:
        'Tap the magnifying glass at the top and type a name, a suburb, an invoice number or a material. It looks through all jobs, quotes, invoices and clients, however old they are.',
    },
    {
      id: 'NAV-003',
      title: 'What can I create from + New?',
      aliases: [
        'plus button at the top',
        'gold new button',
        'create something new',
        'quick add menu',
      ],
      roles: LOGINS,
      answer:
        'A job, a site visit, a quote or an invoice. The owner and the office also plan a trip or scan a receipt there. The gold “New” button is at the top right, whichever tab you’re on.',
    },
    {
      id: 'NAV-004',
      title: 'What should I set up first?',
      aliases: ['just signed up what now', 'getting started new user', 'get set up list gone'],
      roles: FULL_ACCESS,
      answer:
        'Your name and ABN in “Settings → Business”, your bank account or PayID in “Settings → Money”, and your clients in “Saved”. “Get set up” on the Schedule leads there, until your first quote or invoice has gone out or you close it.',
    },
    {
      id: 'ACC-001',
      title: 'How do I change the email I log in with?',
      aliases: [
        'new email address login',
        'change sign in email',
        'log in with another email',
        'update username',
      ],
      roles: LOGINS,
      answer:
        'Tap “Settings → Account → Change Email”. Supervisors find “Change Email” straight on their settings screen. We email the new address a link: open it and type your password. Then you log in with that one. In case it wasn’t you, whoever reads your old mailbox can take the login back within 14 days.',
    },
    {
      id: 'ACC-002',
      title: 'How do I change my password?',
      aliases: [
        'forgot my password',
        'reset password',
        'different password to log in',
        'login locked out',
      ],
      roles: LOGINS,
      answer:
        'Tap “Settings → Account → Change Password”. Supervisors find “Change Password” straight on their settings screen. Logged out and can’t remember it? Tap “Forgot your password?” under the login.',
    },
    {
      id: 'ACC-003',
      title: 'Is my data backed up, and can I keep a copy?',
      aliases: [
        'backed up stuff lost phone',
        'download copy of all data',
        'save everything to computer',
        'phone stolen broken or drowned',
        'lose all my jobs',
        'automatic backup',
      ],
      roles: FULL_ACCESS,
      answer:
        'Yes. Everything is stored in your account, and a backup is taken once a day when the owner opens the app. For a copy of your own tap “Settings → Account → Back Up Now”: it all goes into one file.',
    },
    {
      id: 'ACC-004',
      title: 'How do I restore a backup?',
      aliases: [
        'recover deleted jobs',
        'undo a big mistake',
        'wiped everything by accident',
        'load an old backup file',
        'backup from yesterday',
        'recover lost data',
      ],
      roles: FULL_ACCESS,
      answer:
        'In “Settings → Account” the owner taps one of the automatic backups, or use “Restore From a Backup File…”. It replaces everything on all devices: what was added since that backup is gone. What customers have paid by card on the invoices in it stays.',
    },
    {
      id: 'ACC-005',
      title: 'Does Kestravon work without signal?',
      aliases: [
        'no reception out here',
        'use it offline',
        'need internet or service',
        'out of range remote farm',
        'mobile coverage black spot',
        'save when offline',
      ],
      roles: EVERYBODY,
      answer:
        'Yes. Jobs, notes, photos and times are kept on the device and send themselves once there’s signal again. Emails, AI, card payments and speaking to the app need a connection. A quote or invoice that couldn’t go out waits at the top of your Schedule.',
    },
    {
      id: 'ACC-007',
      title: 'What does Help read when I ask a question?',
      aliases: [
        'is help private',
        'can help see customers',
        'reading my bank details',
        'privacy of my data',
        'who reads my questions',
      ],
      roles: EVERYBODY,
      answer:
        'Only what you type. Help never opens your jobs, customers, invoices or bank details. When the guide in the app isn’t enough, your question goes to the assistant with the closest guide answers. Crew phones don’t use it.',
    },
  ]),
  ...inCategory('Business and money settings', [
    {
      id: 'SET-001',
      title: 'How do I change my business name, ABN or phone?',
      aliases: [
        'wrong abn on invoice',
        'changed business trading name',
        'business mobile and contact details',
        'new phone number on quotes',
        'company address email website',
        'instagram and review link',
      ],
      roles: FULL_ACCESS,
      answer:
        'Tap “Settings → Business”, change “Business Name”, “ABN”, “Phone” or “Email”, then “Save Settings”. Your quotes and invoices show the new details straight away.',
    },
    {
      id: 'SET-002',
      title: 'How do I put my logo on quotes and invoices?',
      aliases: [
        'upload business logo',
        'own picture on letterhead',
        'get logo on my invoice',
        'get branding on paperwork',
      ],
      roles: FULL_ACCESS,
      answer:
        'Tap “Settings → Business → Upload Logo”, choose a PNG or JPG under 500KB, then “Save Settings”. It appears on every quote and invoice.',
    },
    {
      id: 'SET-003',
      title: 'Where do I add my trade licence numbers?',
      aliases: [
        'plumbing licence number',
        'electrical license',
        'qbcc licence on paperwork',
        'builder registration number',
        'contractor licences',
      ],
      roles: FULL_ACCESS,
      answer:
        'Tap “Settings → Business → Add licence”, choose who issued it, type the number and tap “Save Settings”. Add as many as you need: they stand beside your ABN on quotes and invoices.',
    },
    {
      id: 'SET-004',
      title: 'How do I add or change my bank details?',
      aliases: [
        'bsb and account number',
        'changed banks new account',
        'payid on invoice',
        'where customers pay me',
        'update bank account',
      ],
      roles: FULL_ACCESS,
      answer:
        'Tap “Settings → Money”, fill in the account name, “BSB” and “Account Number”, or a PayID, then “Save Settings”. Customers see them on every invoice and where you ask for a deposit.',
    },
    {
      id: 'SET-005',
      title: 'How do I turn GST on or off?',
      aliases: [
        'not registered for gst',
        'ten percent gst on quote',
        'gst 10% tax included',
        'remove gst from bill',
        'put or charge gst',
        'accounting method cash or accruals',
      ],
      roles: FULL_ACCESS,
      answer:
        'Use the switch “Settings → Money → Registered for GST” and tap “Save Settings”. New quotes and invoices follow it; while it’s off, no invoice has GST. For a single one, choose “No GST” or “Include GST (10%)” on its form. Below the switch, “Cash” or “Accruals” says when GST counts.',
    },
    {
      id: 'SET-006',
      title: 'How do I set my payment terms and invoice notes?',
      aliases: [
        'fourteen days to pay',
        'change invoice due date',
        'same note on every invoice',
        'payment terms before overdue',
        'footer text at the bottom',
        'how long customers get',
      ],
      roles: FULL_ACCESS,
      answer:
        'Tap “Settings → Money” and fill in “Default Payment Terms (days)” and “Default Invoice Notes”, then “Save Settings”. They apply to new invoices. Customers get all those days, even if you send an invoice long after writing it.',
    },
    {
      id: 'SET-007',
      title: 'Why did my settings change not save?',
      aliases: [
        'settings won’t save',
        'settings went back to old',
        'changed setting disappeared',
        'settings keep resetting',
      ],
      roles: FULL_ACCESS,
      answer:
        'Most settings are kept only when you tap “Save Settings” at the bottom: going back drops what you typed. If it did save and changed back later, somebody else changed it: the line under the heading says who.',
    },
  ]),
];
