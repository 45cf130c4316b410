import { EVERYBODY, FULL_ACCESS, inCategory, LOGINS, OWNER } from './help-entry';

/** Who works in the business, and what the app leaves to others. */
export const ABOUT_TEAM = [
  ...inCategory('Crew phones', [
    {
      id: 'CREW-001',
      title: 'How do I add a crew member?',
      aliases: [
        'add a worker',
        'new apprentice on the app',
        'hired a new bloke',
        'employee or offsider phone code',
        'connect a crew phone',
        'get labourer onto app',
      ],
      roles: FULL_ACCESS,
      answer:
        'Tap “Settings → Team → Add a crew member”. They install Kestravon on their own phone, tap “Joining a crew?” and type the six numbers you read out. The code lasts 15 minutes.',
    },
    {
      id: 'CREW-003',
      title: 'What does the crew see on their phone?',
      aliases: [
        'can crew see prices',
        'hide prices from workers',
        'what shows on crew phone',
        'apprentice see what I charge',
      ],
      roles: EVERYBODY,
      answer:
        'The jobs they’re given, with the address, contact, notes and photos, and their messages with the boss. Never prices, quotes, invoices, income, settings or other people’s jobs.',
    },
    {
      id: 'CREW-004',
      title: 'What can I do on a crew phone?',
      aliases: [
        'what crew can do',
        'what the boys can do',
        'crew phone allowed',
        'workers on their phones',
      ],
      roles: EVERYBODY,
      answer:
        'Say that you’re on your way or done, time a job, add photos and what you did, send in expenses and trips, and write to the boss. Jobs are booked and changed by the office.',
    },
    {
      id: 'CREW-005',
      title: 'How do I send a job to my crew?',
      aliases: [
        'assign a job',
        'give job to someone else',
        'send job to a phone',
        'who does this job',
        'hand over or delegate work',
      ],
      roles: LOGINS,
      answer:
        'Open the job, tap “Me — tap to send to crew” and choose the person. On the job’s form it’s “Who’s doing this?”. It’s on their phone within about 30 seconds, if that has signal.',
    },
    {
      id: 'CREW-006',
      title: 'Do my changes to a job reach the crew?',
      aliases: [
        'changed the time',
        'will he see it',
        'edit updates crew phone',
        'job moved tell crew',
        'crew has old details',
      ],
      roles: LOGINS,
      answer:
        'Yes. Save the job, and the crew phone shows the new time, address or notes by itself. The job’s screen says “✓ On their phone” once it has arrived, and “Phone not linked” if they have left the crew: they need a new code.',
    },
    {
      id: 'CREW-007',
      title: 'Who can add or remove crew members?',
      aliases: [
        'supervisor get rid of crew',
        'supervisor add crew',
        'who may change the crew',
        'allowed to add workers',
      ],
      roles: LOGINS,
      answer:
        'The owner and the office. Supervisors send jobs and messages to the crew, but can’t add or remove anybody or replace a phone.',
    },
    {
      id: 'CREW-008',
      title: 'Where do I see what the crew is doing today?',
      aliases: [
        'has he started yet',
        'crew today',
        'is the job finished yet',
        'who is on the tools',
        'what workers are up to',
        'is he at the job',
      ],
      roles: LOGINS,
      answer:
        'Tap “Crew” at the top of your Schedule. It shows who is on the way, who has started and what’s next, as they’ve tapped it on their phones. “Check now” asks for the latest.',
    },
    {
      id: 'CREW-009',
      title: 'Does Kestravon track where the crew is?',
      aliases: [
        'boss track me',
        'tracking my location',
        'gps on crew phone',
        'can he see me',
        'boss spying on me',
      ],
      roles: EVERYBODY,
      answer:
        'No. Neither the boss nor the app sees where a phone is. The boss knows only what the crew taps: on my way, started, done, and the trips they send in.',
    },
    {
      id: 'CREW-010',
      title: 'How does the crew send in expenses?',
      aliases: [
        'send receipt to boss',
        'worker paid for petrol',
        'claim what I bought',
        'paid for parking or fuel',
        'money back from boss',
        'reimburse',
      ],
      roles: EVERYBODY,
      answer:
        'On the crew phone open the job, tap “+ Expense”, snap the receipt and tap “Send to your boss”. The owner and the office see it at the top of their Schedule until they open and save it. Saving it is what charges the customer.',
    },
    {
      id: 'CREW-011',
      title: 'How do the boss and the crew message each other?',
      aliases: [
        'message my boss',
        'send message to crew',
        'chat with my crew',
        'text one of the boys',
        'crew messages',
      ],
      roles: EVERYBODY,
      answer:
        'On a crew phone use the “Messages” tab. In the office tap “Crew” at the top of the Schedule, then “Message” beside the name. Only the business and that person read it.',
    },
    {
      id: 'CREW-012',
      title: 'How do I move a crew member to a new phone?',
      aliases: [
        'replace phone',
        'broken phone for an employee',
        'guy lost his phone',
        'dropped phone got another',
        'apprentice got a new phone',
      ],
      roles: FULL_ACCESS,
      answer:
        'Tap “Settings → Team → Manage crew”, then “Replace phone” beside the name, and read out the new code. The old phone stops at once; jobs, hours, trips and messages that it hadn’t collected move across. If its timer still runs, you’re asked when the work ended.',
    },
    {
      id: 'CREW-013',
      title: 'How do I remove a crew member?',
      aliases: [
        'delete employee who left',
        'take him off the app',
        'sacked or fired someone',
        'remove a crew member',
        'kick someone off the crew',
      ],
      roles: FULL_ACCESS,
      answer:
        'Tap “Settings → Team → Manage crew”, then “Remove” beside the name. Their phone stops at once, and if its timer still runs you’re asked when the work ended. What they’ve done stays with your business. Give their open jobs to somebody else.',
    },
    {
      id: 'CREW-014',
      title: 'Does Help use AI on a crew phone?',
      aliases: ['crew ask ai', 'ai for workers', 'crew help assistant', 'can crew use ai'],
      roles: EVERYBODY,
      answer:
        'No. On a crew phone Help has the crew guide that’s stored on the phone, and nothing else. The assistant is for the owner, the office and supervisors.',
    },
  ]),
  ...inCategory('Office and supervisors', [
    {
      id: 'TEAM-001',
      title: 'How do I invite office staff or a supervisor?',
      aliases: [
        'give wife or missus login',
        'add a supervisor',
        'partner or bookkeeper own login',
        'invite someone',
        'second user account',
        'use the same login',
      ],
      roles: OWNER,
      answer:
        'In “Settings → Team” under “People” choose “Supervisor” or “Office”, type their email and tap “Invite”. They open Kestravon with a login of their own for that address and accept.',
    },
    {
      id: 'TEAM-002',
      title: 'What can an office login do?',
      aliases: [
        'office access',
        'what office person sees',
        'can office see the money',
        'office lady permissions',
      ],
      roles: LOGINS,
      answer:
        'All of the daily work, the money and the settings, bank details included. Only inviting people and the automatic backups stay with the owner. Every change carries the name of who made it.',
    },
    {
      id: 'TEAM-003',
      title: 'What can a supervisor do?',
      aliases: [
        'supervisor access',
        'supervisor can’t see income',
        'supervisor send invoices',
        'supervisor permissions',
        'not allowed to see',
      ],
      roles: LOGINS,
      answer:
        'Jobs, clients, quotes, invoices and messages to the crew. A supervisor sees no Income totals, expenses, To-Dos or business settings, can’t add crew, and uses saved items, subbies and addresses as they are.',
    },
    {
      id: 'TEAM-004',
      title: 'Who can send team invitations?',
      aliases: [
        'can office invite people',
        'who may invite others',
        'allowed to invite',
        'office add a login',
      ],
      roles: FULL_ACCESS,
      answer:
        'Only the owner of the business. The office can add crew phones, but not other office or supervisor logins.',
    },
    {
      id: 'TEAM-005',
      title: 'How do I change the role of a team member?',
      aliases: [
        'supervisor to office',
        'make supervisor an office person',
        'change role in team',
        'promote someone',
      ],
      roles: OWNER,
      answer:
        'Remove them and invite them again: in “Settings → Team” tap “Remove” beside the name, then send a new invitation with the other role. What they’ve done stays.',
    },
    {
      id: 'TEAM-006',
      title: 'How do I remove an office or supervisor login?',
      aliases: [
        'cut off access',
        'bookkeeper left',
        'take away login',
        'block a user',
        'remove supervisor or office manager',
      ],
      roles: OWNER,
      answer:
        'In “Settings → Team” under “People” tap “Remove” beside the name. Their access ends immediately, and what they’ve done stays with your business.',
    },
    {
      id: 'TEAM-007',
      title: 'Whose AI allowance does the team use?',
      aliases: [
        'who pays for ai',
        'office uses up my ai',
        'ai limit reached',
        'monthly ai allowance',
      ],
      roles: LOGINS,
      answer:
        'Their own. Every login has an AI allowance for the month, which starts again on the 1st. So an office login or a supervisor doesn’t use up the owner’s.',
    },
  ]),
  ...inCategory('Product boundaries', [
    {
      id: 'BND-001',
      title: 'Does Kestravon do payroll?',
      aliases: [
        'pay wages',
        'pay my staff superannuation',
        'payslips and timesheets',
        'staff pay rates',
        'do pays for my workers',
        'weekly pay for my apprentice',
      ],
      roles: EVERYBODY,
      answer:
        'No. There are no wages, super, payslips or timesheets in it. The job timer only tells how long a job took. Use a payroll program or your accountant for pay.',
    },
    {
      id: 'BND-002',
      title: 'Does Kestravon keep track of stock?',
      aliases: ['inventory', 'stock in the van', 'track materials on hand', 'warehouse'],
      roles: LOGINS,
      answer:
        'No. It doesn’t count what you have in the van or in the shed. Saved items are a price list for quotes and invoices, and nothing is taken off them when you use one.',
    },
    {
      id: 'BND-003',
      title: 'Can Kestravon lodge my BAS or tax return?',
      aliases: ['lodge with the ato', 'do my tax return', 'submit bas', 'send to tax office'],
      roles: FULL_ACCESS,
      answer:
        'No, it sends nothing to the tax office. It gives you reports and exports for that: see “TAX TIME” in the “Income” tab. You, your accountant or your tax agent lodge.',
    },
    {
      id: 'BND-004',
      title: 'Can Kestravon tell me what to claim on tax?',
      aliases: [
        'tax deductible',
        'tax advice',
        'write off on tax',
        'claim boots tools or clothes',
        'deduct',
      ],
      roles: EVERYBODY,
      answer:
        'No. It keeps your records in order but gives no tax, accounting or legal advice. Ask a registered tax agent or your accountant what you can claim.',
    },
    {
      id: 'BND-005',
      title: 'Can Help do things for me?',
      aliases: ['book it for me', 'help send it for me', 'do it for me', 'can you do it'],
      roles: EVERYBODY,
      answer:
        'No. Help explains, and for some answers takes you to the right screen. It never books, changes or sends anything: that stays in your hands.',
    },
    {
      id: 'BND-006',
      title: 'Do my customers get a login?',
      aliases: [
        'customer portal',
        'customers log in',
        'customers need an account',
        'clients see invoices online',
      ],
      roles: LOGINS,
      answer:
        'No, they don’t need one. The links in your emails are enough for them to approve a quote, pay an invoice and look at the photos of the job.',
    },
    {
      id: 'BND-007',
      title: 'Can I see everybody on a live map?',
      aliases: [
        'live tracking',
        'track my vans',
        'gps map of the team',
        'everyone on a map',
        'where my guys are now',
      ],
      roles: EVERYBODY,
      answer:
        'No. Kestravon has no live map and no tracking in the background, for crew, office or customers. To let somebody know you’re coming, text them from the job’s card.',
    },
  ]),
];
