import { FULL_ACCESS, inCategory, LOGINS } from './help-entry';

/** Quotes, invoices and the money that comes in on them. */
export const ABOUT_DOCUMENTS = [
  ...inCategory('Quotes and invoices', [
    {
      id: 'DOC-001',
      title: 'How do I write a quote?',
      aliases: [
        'new quote',
        'price up a job',
        'do an estimate',
        'write quotes for work',
        'create quote for someone',
        'quote a bathroom or kitchen',
      ],
      roles: LOGINS,
      answer:
        'Tap “New → New Quote”. Choose the customer, add a line with a price for each part of the work, then tap “Save & Send”. “Save & preview” lets you look at it first, and so does “Save & Send” until your business has a name.',
    },
    {
      id: 'DOC-002',
      title: 'How do I make an invoice?',
      aliases: [
        'new invoice',
        'bill someone for yesterday',
        'invoice a customer',
        'create invoice',
        'write up a bill',
        'charge for cash work',
      ],
      roles: LOGINS,
      answer:
        'When you mark a job done, its invoice is offered to you. Or open the job and tap “Invoice”. For work that isn’t on your Schedule, tap “New → New Invoice”.',
    },
    {
      id: 'DOC-003',
      title: 'Can I show one price instead of every line?',
      aliases: [
        'hide line prices',
        'scope with one total',
        'lump sum quote',
        'fixed price total only',
        'describe the work only',
        'don’t show individual costs',
      ],
      roles: LOGINS,
      answer:
        'Yes. On the form set “Client sees” to “Scope + one price” and describe the work. Your customer reads that text and the total; the prices of the lines stay with you.',
    },
    {
      id: 'DOC-004',
      title: 'How do I add saved items to a quote?',
      aliases: [
        'reuse the same items',
        'pick an item from list',
        'type same lines every time',
        'remember common line items',
        'insert saved lines',
      ],
      roles: LOGINS,
      answer:
        'Under the lines of a quote or an invoice tap “Saved Items”, then “Add” beside each one you need. The list itself is in “Saved → Items & Prices”.',
    },
    {
      id: 'DOC-005',
      title: 'Can AI write the scope of work for me?',
      aliases: [
        'ai description of work',
        'generate scope',
        'reword a line',
        'tidy up my wording',
        'write description for me',
        'make it sound professional',
      ],
      roles: LOGINS,
      answer:
        'Yes, from your lines. Set “Client sees” to “Scope + one price” and tap “Generate scope from items”. “Reword” tidies up a single line. Read it through before you send it.',
    },
    {
      id: 'DOC-006',
      title: 'How do I book a site visit before quoting?',
      aliases: [
        'look before I quote',
        'measure up visit',
        'inspect the site first',
        'visit to price work',
        'go and have a look',
        'book site visit',
      ],
      roles: LOGINS,
      answer:
        'Tap “New → Site Visit”, choose the customer, pick a slot and tap “Add to Schedule”. Once you’ve been there, open the visit on your Schedule and tap “Price this quote”.',
    },
    {
      id: 'DOC-007',
      title: 'How do I ask for a deposit?',
      aliases: [
        'half up front',
        'money before I start',
        'fifty percent deposit',
        'upfront payment for materials',
        'put or take a deposit',
        'twenty thirty percent deposit',
      ],
      roles: LOGINS,
      answer:
        'On the quote switch on “Require 50% deposit to start work”. The customer sees the amount and your bank details with the quote. It’s always half of the total. For another amount, invoice that part of the work: the rest is asked for later.',
    },
    {
      id: 'DOC-008',
      title: 'How does a customer approve my quote?',
      aliases: [
        'accept quote online',
        'customer said yes to quote',
        'approval link button',
        'client approves quote',
        'sign off a quote',
        'accept the price',
      ],
      roles: LOGINS,
      answer:
        'The email with the quote has an “Approve Quote” button. One tap on the page behind it, and the quote turns approved in your app, ready to be scheduled. They need no account.',
    },
    {
      id: 'DOC-009',
      title: 'How do I mark a quote approved myself?',
      aliases: [
        'approved over the phone',
        'said go ahead verbally',
        'client said yes by text',
        'approve by hand',
        'quote accepted in person',
      ],
      roles: LOGINS,
      answer:
        'Open the quote and tap “Approved”. If it’s still a draft, tap “Mark Sent” first. The app then offers to book the work.',
    },
    {
      id: 'DOC-010',
      title: 'How do I schedule an approved quote?',
      aliases: [
        'book in accepted quote',
        'approved quote into calendar',
        'quote got approved',
        'needs scheduling',
        'start date for accepted work',
      ],
      roles: LOGINS,
      answer:
        'It waits at the top of your Schedule: tap “Schedule” on its card, or “Schedule Job” on the quote. Pick a slot and save the job. Customer, address and work come from the quote. If the work is done and an invoice has billed all there is, tap “That’s all”.',
    },
    {
      id: 'DOC-011',
      title: 'How do I turn a quote into an invoice?',
      aliases: [
        'quote into an invoice',
        'invoice from a quote',
        'convert quote',
        'bill an approved quote',
        'change quote into bill',
      ],
      roles: LOGINS,
      answer:
        'Open the quote and tap “Invoice”: the customer and the lines come across. An approved quote is billed from its job, so book the work first, then open the job and tap “Invoice”.',
    },
    {
      id: 'DOC-012',
      title: 'Can I save a quote or invoice without sending it?',
      aliases: [
        'keep as a draft',
        'send it later',
        'save for later',
        'email it another day',
        'not ready to send',
      ],
      roles: LOGINS,
      answer:
        'Yes. Tap “Save & preview” in place of the gold button. It stays a draft in the Quotes tab, and nobody gets it until you send it.',
    },
    {
      id: 'DOC-013',
      title: 'How do I preview what the customer will see?',
      aliases: [
        'show me the pdf',
        'look before it goes out',
        'check invoice before sending',
        'print or share pdf',
        'preview invoice',
      ],
      roles: LOGINS,
      answer:
        'Open the quote or invoice and tap “Preview”. You see the email as your customer will get it. From there you can open the PDF too, to share, save or print it. Once your customer has it, tap “Mark Sent”.',
    },
    {
      id: 'DOC-014',
      title: 'How do I copy a quote or invoice?',
      aliases: [
        'duplicate an invoice',
        'same quote for another customer',
        'reuse old quote',
        'quote for the neighbour',
        'copy last month invoice',
        'clone',
      ],
      roles: LOGINS,
      answer:
        'Open it and tap “Duplicate”. The copy has a number of its own and nothing paid. Change the customer, the lines or whatever differs, and save it.',
    },
    {
      id: 'DOC-015',
      title: 'How do I send a quote or invoice?',
      aliases: [
        'email the quote',
        'email an invoice',
        'get it to the customer',
        'send the bill',
        'resend a quote or invoice',
        'send again',
      ],
      roles: LOGINS,
      answer:
        'Open it and tap “Email Quote” or “Email Invoice”. Your customer gets an email with the PDF. Without an email address you can share or print the PDF, or add the address. If the connection breaks, send it again: it won’t arrive twice.',
    },
    {
      id: 'DOC-016',
      title: 'When was a quote or invoice sent, approved or paid?',
      aliases: [
        'opened what I sent',
        'history of an invoice',
        'activity log',
        'when did I send it',
        'open or looked at quote',
        'customer viewed it yet',
      ],
      roles: LOGINS,
      answer:
        'Open it and scroll to “Activity Log”; “Diary” has every change. They tell when it was sent, approved and paid. Whether somebody has opened your email can’t be seen.',
    },
  ]),
  ...inCategory('Getting paid', [
    {
      id: 'PAY-001',
      title: 'How do I record a part payment?',
      aliases: [
        'only paid half',
        'paying off bit by bit',
        'customer paid some of it',
        'record instalment',
        'progress payment of hundred dollars',
        'partly paid fifty dollars',
      ],
      roles: LOGINS,
      answer:
        'Open the invoice and tap “Record payment”. Type the amount you got, choose how it was paid and tap “Record”. The invoice keeps asking for the balance. If it hasn’t been sent yet, it stays a draft, and the Schedule reminds you to send it.',
    },
    {
      id: 'PAY-002',
      title: 'How do I mark an invoice as fully paid?',
      aliases: [
        'invoice has been paid',
        'paid the lot',
        'mark his invoice paid',
        'paid in full',
        'tick invoice off',
        'customer paid his bill',
      ],
      roles: LOGINS,
      answer:
        'Open the invoice and tap “Mark Paid”: that records all that’s still owing. To note how it was paid, tap “Record payment” and then “Pay full balance”.',
    },
    {
      id: 'PAY-003',
      title: 'Which payment methods can I record?',
      aliases: [
        'paid cash',
        'paid by cheque or chq',
        'cash or card or transfer',
        'how it was paid',
        'put a cash payment',
      ],
      roles: LOGINS,
      answer:
        'Cash, bank transfer, card (tap) and other: choose it under “Method” when you tap “Record payment” on the invoice. A cheque is “Other”. Payments by card on the pay page are recorded for you.',
    },
    {
      id: 'PAY-004',
      title: 'Why does the customer only pay the balance?',
      aliases: [
        'full amount again after deposit',
        'pay link amount',
        'what is left owing',
        'charged twice',
        'remaining balance',
      ],
      roles: LOGINS,
      answer:
        'The invoice’s pay page asks for what’s still owing: the total less the payments recorded. So record deposits and part payments on the invoice, and nobody is charged twice.',
    },
    {
      id: 'PAY-005',
      title: 'Can customers pay my invoices by card?',
      aliases: [
        'credit card payments online',
        'pay now button',
        'accept cards',
        'visa mastercard amex debit',
        'pay by card link',
      ],
      roles: FULL_ACCESS,
      answer:
        'Yes, once card payments are set up in “Settings → Money”. The invoice email has a “Pay Now” button, and a card payment is recorded on the invoice by itself.',
    },
    {
      id: 'PAY-006',
      title: 'How do I take a card with Tap to Pay?',
      aliases: [
        'tap their card on phone',
        'eftpos machine on site',
        'tap payment',
        'card reader terminal',
        'take card in person',
      ],
      roles: LOGINS,
      answer:
        'On an Android phone open the unpaid invoice and tap “Tap to Pay”, check the amount, then hold the card to the back of the phone. Card payments must be set up first. iPhones and computers don’t have it.',
    },
    {
      id: 'PAY-007',
      title: 'How do customers pay by bank transfer?',
      aliases: [
        'direct deposit',
        'bank transfer',
        'eft into my account',
        'customer find my bsb details',
      ],
      roles: LOGINS,
      answer:
        'Every invoice shows your bank details, with its number as the reference. The app can’t see your bank account: when the money is there, open the invoice and tap “Record payment”.',
    },
    {
      id: 'PAY-008',
      title: 'Can Kestravon chase overdue invoices for me?',
      aliases: [
        'nag late payers',
        'people who owe money',
        'customer hasn’t paid yet',
        'remind customers to pay',
        'chase money owed automatically',
        'overdue invoice emails',
      ],
      roles: FULL_ACCESS,
      answer:
        'Yes. Tick “Settings → Money → Chase overdue invoices”, and customers who are late get an email once a week, for four weeks. Record bank transfers as they come in, or somebody who has paid is chased too.',
    },
    {
      id: 'PAY-009',
      title: 'How do I connect Stripe for card payments?',
      aliases: [
        'set up card payments',
        'connect my stripe account',
        'hook up stripe',
        'finish stripe setup',
      ],
      roles: FULL_ACCESS,
      answer:
        'Tap “Settings → Money → Set Up Card Payments” and answer Stripe’s questions: it takes about five minutes. The money from cards goes straight to your bank account.',
    },
    {
      id: 'PAY-010',
      title: 'How do I send an invoice to Xero?',
      aliases: [
        'xero sync',
        'invoices into xero',
        'push to accounting',
        'connect xero',
        'accountant uses xero',
      ],
      roles: LOGINS,
      answer:
        'Open the invoice and tap “Send to Xero”: it arrives there as a draft. The owner or the office connects Xero first, once, with “Settings → Money → Connect Xero”.',
    },
  ]),
];
