/*
 * Tests the search by the questions it has to answer. A large table lists everyday questions, many
 * with a slip in them, under the entry each should find, and a second one holds questions where
 * common words pull towards the wrong entry. Both go through helpSpelling and then helpSearch, as
 * a question from the box does. The remaining tests take the steps one at a time: normalising,
 * picking out the words that matter, scoring and correcting. A change of weights, synonyms or
 * entries can move any of these results, so the tables show what else it has touched.
 */
import { expect, test, vi } from 'vitest';
import { HELP_FAQS } from './help-catalogue';
import { helpLookup, helpNormalise, helpSearch, helpTokens } from './help-search';
import { helpSpelling } from './help-spelling';

// Nearly every lookup below names its role. The one for "?!" doesn't, and this settles that it's
// made on a device that isn't an employee's.
vi.mock('#data/roles', () => ({ isEmployeeDevice: () => false }));

/** What people ask, in their own words: typed, spoken, or with a word misspelt. */
const ASKED: Record<string, string[]> = {
  'NAV-001': [
    'what are all these tabs down the bottom for',
    'I can’t see the Income tab where’s it gone',
    'what are the difernt tabs',
  ],
  'NAV-002': [
    'I did a job for a lady in Bardon last year, where is it',
    'can’t find an old invoise from March',
    'um where do I look up some customer from ages ago',
  ],
  'NAV-003': ['what’s the plus button up the top do', 'what can I make with the gold New buton'],
  'NAV-004': ['just signed up, where do I start', 'what do I need to set up first'],
  'ACC-001': [
    'I’ve got a new email and want to log in with that one',
    'change the emial I sign in with',
  ],
  'ACC-002': ['I want a different password', 'how do I change my pasword to log in'],
  'ACC-003': [
    'is my stuff backed up if the phone goes in the pool',
    'save a copy of everythng to my computer',
    'hey can I download all my data',
  ],
  'ACC-004': [
    'I wiped a heap of jobs by accident, get them back from yesterday’s backup',
    'put an old bakup file back in',
  ],
  'ACC-005': [
    'no reception out here will it still work',
    'does it save when I’m out of rage with no signal',
    'can I use it offline',
  ],
  'ACC-007': [
    'can you see my customers when I ask you something',
    'is this Help thing reading my bank detials',
  ],
  'SET-001': [
    'my ABN is wrong on the invoice',
    'I changed my busines name',
    'put my new phone number on my quotes',
  ],
  'SET-002': [
    'get my logo on the invoices',
    'how do I put my own piture up the top of a quote, my logo',
  ],
  'SET-003': [
    'where does my plumbing licence number go',
    'add my electrical lisence to the paperwork',
  ],
  'SET-004': [
    'customers need my BSB and account number',
    'I’ve changed banks, where do I put the new acount',
  ],
  'SET-005': [
    'I’m not registered for GST, turn it off',
    'why is it adding ten percent gst to everthing',
    'how do I change the accounting method to acruals',
  ],
  'SET-006': [
    'give customers fourteen days to pay',
    'put the same note at the bottom of every invoce',
    'change my payment terms',
  ],
  'SET-007': [
    'I changed something in settings and it went back to the old one',
    'my setings won’t save',
  ],
  'JOB-001': [
    'put Mrs Walsh in for Tuesday',
    'how do I book someone in',
    'I need to make a new jobb',
  ],
  'JOB-002': [
    'when am I next free for a two hour job',
    'find me a gap this week',
    'is there a spare slot on Thrusday',
  ],
  'JOB-003': [
    'can I move a job to next week',
    'I already know the time, let me just type it in',
    'enter the date and tme by hand',
  ],
  'JOB-004': [
    'this reno runs for three weeks, how do I book it',
    'a job that goes over sevral days',
    'job with no end date yet',
  ],
  'JOB-005': [
    'I mow this lawn every fortnight',
    'repeat a job every mnth',
    'set up a regular weekly clean',
  ],
  'JOB-006': [
    'the customer said yes to the time, how do I mark it confirmed',
    'what’s the difference between booked and confrmed',
  ],
  'JOB-007': [
    'I’ve finished the job, now what',
    'tick a job off as compleet',
    'how do I swipe a job done',
  ],
  'JOB-008': [
    'I marked a job done by mistake',
    'bring a finished job back, I tapped done too early',
    'undo a job I finshed',
  ],
  'JOB-009': ['where do I write the gate code for a job', 'leave a noat on the job about the dog'],
  'JOB-010': ['add before and after photos to a job', 'put some pitures on the job'],
  'JOB-011': [
    'how do I clock on to a job',
    'track my hours on site',
    'stop the tmer, I forgot about it',
  ],
  'JOB-012': ['I can’t see the start timer button anywhere', 'turn the job timer on in setings'],
  'JOB-013': [
    'get me directions to the next job',
    'open the adress in maps',
    'how do I navigate there',
  ],
  'JOB-014': ['text the customer I’m on my way', 'let her know I’m runing late and coming now'],
  'JOB-015': [
    'see everything that’s happened on a job',
    'what’s the job dairy',
    'who changed this job and when',
  ],
  'JOB-016': ['turn a job into an invoice', 'quote a job that’s alredy booked'],
  'DOC-001': [
    'I want to price up a job for someone',
    'write a new qoute',
    'how do I do an estimate',
  ],
  'DOC-002': ['how do I bill someone', 'make a new invoce', 'do up a bill for cash work'],
  'DOC-003': [
    'just one lump sum, no line prices',
    'describe the work and put one total pric at the end',
  ],
  'DOC-004': [
    'I type the same items every time, can it remember them',
    'pick an item from my price lits',
  ],
  'DOC-005': [
    'can it write the description of the work for me',
    'get the AI to tidy up my scop wording',
  ],
  'DOC-006': ['I need to go and have a look before I quote', 'book a site vist to measure up'],
  'DOC-007': [
    'ask for half up front',
    'charge a depsit before I start',
    'I want twenty percent deposit',
  ],
  'DOC-008': ['how does the customer say yes to my quote', 'can they accpt the quote online'],
  'DOC-009': [
    'he rang and said go ahead with the quote',
    'customer aproved it over the phone, mark it approved',
  ],
  'DOC-010': [
    'they accepted the quote, now book the work in',
    'put an approved quote in the calender',
  ],
  'DOC-011': ['turn the quote into an invoice', 'convrt a quote to a bill'],
  'DOC-012': ['save the quote now and send it later', 'keep it as a daft, don’t email it yet'],
  'DOC-013': [
    'what will the customer actually see, show me the PDF',
    'look at the invoice befor it goes out',
  ],
  'DOC-014': ['same quote again for the neighbour, can I copy it', 'duplcate an invoice'],
  'DOC-015': [
    'email the quote to the customer',
    'how do I get this invoice to them, send it',
    'email teh invoice to the customer',
  ],
  'DOC-016': ['did they open my quote', 'when did I send that invoice, is there a histry'],
  'PAY-001': [
    'she gave me two hundred off the bill in cash',
    'customer onyl paid half',
    'he’s paying it off bit by bit',
  ],
  'PAY-002': [
    'the invoice has been paid, how do I mark it',
    'he’s paid the lot, tick the invoce off',
  ],
  'PAY-003': ['paid cash, where do I put that', 'can I say they paid by chque or card'],
  'PAY-004': [
    'does the pay link ask for the full amount again after a deposit',
    'why is the customer only charged what’s left owng',
  ],
  'PAY-005': ['can people pay me by credit card', 'put a pay now buton on my invoices'],
  'PAY-006': ['let them tap their card on my phone', 'take a tap paymnt on site'],
  'PAY-007': ['how do they pay by bank transfer', 'customer wants to do a bank tranfer'],
  'PAY-008': [
    'customer hasnt paid me yet can it nag them',
    'nag people who haven’t paid',
    'chase an overdu invoice automatically',
    'does it remind late payers',
  ],
  'PAY-009': ['connect Stripe', 'hook up my stipe account to take cards'],
  'PAY-010': ['send this invoice to Xero', 'get my invoces into Xero for the bookkeeper'],
  'SAV-001': ['add a new customer', 'save a new cleint’s number'],
  'SAV-002': [
    'Mrs Walsh has a new phone number, change it',
    'customer moved house, fix the adress on their card',
  ],
  'SAV-003': ['bring my customers over from my old app', 'import a spredsheet of clients'],
  'SAV-004': [
    'save the depot address so I don’t have to type it',
    'where are my saved adresses',
    'set my home address',
  ],
  'SAV-005': ['put my hourly rate in so I can reuse it', 'change the price of a saved itm'],
  'SAV-006': ['add a subbie', 'where do I keep my subcontracter’s details'],
  'INB-001': [
    'the real estate emails me jobs, can they go straight in',
    'get emaled work orders into the app',
  ],
  'INB-002': ['what’s my forwarding address', 'copy the job email adress to give the agent'],
  'INB-003': [
    'I’ve got a PDF work order, can it read it',
    'scan a work odrer from the property manager',
  ],
  'INB-004': [
    'turn an email in the inbox into a job',
    'make a quote from this work ordr in my inbox',
  ],
  'INB-005': ['send a quick email to a client', 'mesage a customer that I’m late by email'],
  'INB-006': ['did my email actually go', 'whre are the emails I sent'],
  'INB-007': [
    'what did the agent’s original email say',
    'see the orignal work order email for this job',
  ],
  'EXP-001': [
    'I bought some timber, where do I put it',
    'add an expence',
    'log what I spent at the hardware shop',
  ],
  'EXP-002': ['take a photo of a receipt', 'scan my reciept from the servo', 'snap this docket'],
  'EXP-003': ['where are all my receipt photos', 'show me the recipts I’ve scanned'],
  'EXP-004': [
    'charge the customer for the materials I bought',
    'put this expense on thier invoice',
  ],
  'EXP-005': ['my insurance comes out every month', 'set up a repeating expnse for the phone bill'],
  'KM-001': [
    'log a drive to the wholesaler',
    'put in my kays for today',
    'recrod a trip I did in the ute',
  ],
  'KM-002': ['does it work out the kilometres for me', 'how are the kays calcuated'],
  'KM-003': ['count the drive there and back', 'was a retun trip, double the kms'],
  'KM-004': ['I drove to the beach with the kids, that’s not work', 'mark a trip as persnal'],
  'KM-005': ['plan a drive for next week', 'book a trip ahed of time'],
  'KM-006': ['I’ve got two utes', 'log a trip in the other vehcle', 'which car did I drive'],
  'KM-007': ['stop it logging my kilometres', 'I don’t claim kms, turn that of'],
  'FIN-001': [
    'where do I see who still owes me',
    'how much have I made this year',
    'what’s still owd to me',
    'where do I see my income',
  ],
  'FIN-002': ['get a report for my accountant', 'profit and loss for the financal year'],
  'FIN-003': [
    'export everything to a spreadsheet for the bookkeeper',
    'download a CSV for MYOB or Xro',
  ],
  'FIN-004': ['print my logbook for tax', 'ATO travel log bok'],
  'FIN-005': ['how much have I paid my subbies this year', 'subcontractor paymnts report'],
  'FIN-006': ['can I use the GST figure for my BAS', 'is the BAS numbr right'],
  'REM-001': ['remind me to order tiles', 'make a to do list', 'add a remnder to call Dave back'],
  'REM-002': ['tie a to-do to a job', 'put a remindr on this particular job'],
  'REM-003': [
    'it buzzes too much, change what it notifies me about',
    'switch some notifcations off',
  ],
  'REM-004': ['my phone never buzzed for the job', 'why didn’t I get a remindr this morning'],
  'REM-005': ['do I get reminders on the computer', 'reminders in the web broser'],
  'REM-006': [
    'does a reminder go to me or to the customer',
    'difference between my reminders and chasing overdue invoces',
  ],
  'VOI-001': [
    'what can I say to it',
    'can I just talk to it to book a job',
    'list of voice comands',
  ],
  'VOI-002': [
    'will voice send something without asking me',
    'does it save as soon as I talk, what if it herd me wrong',
  ],
  'VOI-003': ['make it listen when I say Hey Kestravon', 'hands fre in the ute'],
  'VOI-004': ['does the mic in here book jobs', 'is the help microphone the same as the othr one'],
  'VOI-005': ['why can’t I dictate a question without signal', 'help microfone says no signal'],
  'CREW-001': [
    'put my apprentice on the app',
    'I hired a new bloke, get him on his phon',
    'add a worker',
  ],
  'CREW-003': ['can my workers see my prices', 'what does the crew see on thier phone'],
  'CREW-004': ['what can the boys do on their phones', 'what is a crew phone alowed to do'],
  'CREW-005': [
    'give this job to Dave',
    'send a job to my aprentice’s phone',
    'assign work to the crew',
  ],
  'CREW-006': [
    'I changed the time, will he see it',
    'does an edit to a job updte on the crew phone',
  ],
  'CREW-007': [
    'can the supervisor get rid of a crew member',
    'who is alowed to add or remove crew',
  ],
  'CREW-008': ['has he started the job yet', 'where do I see what the crew is doing todya'],
  'CREW-009': ['does the boss track me', 'can he see my loction'],
  'CREW-010': ['my worker paid for petrol, how does he claim it', 'crew recepts and expenses'],
  'CREW-011': [
    'send a message to one of the boys',
    'mesage the boss through the app',
    'chat with my crew',
  ],
  'CREW-012': [
    'Dave dropped his phone in the toilet and has a new one',
    'move a crew member to a replacment phone',
  ],
  'CREW-013': ['he quit, take him off the app', 'remove a crew member who’s lft'],
  'CREW-014': ['can my crew ask the AI questions', 'does Help use AI on a crew phne'],
  'TEAM-001': [
    'my wife does the books, give her a login',
    'invite someone in the ofice',
    'add a supervisor',
  ],
  'TEAM-002': ['what can my office lady get into', 'can the ofice login see the money'],
  'TEAM-003': ['what is a supervisor not allowed to see', 'can a supervisr send invoices'],
  'TEAM-004': ['can the office invite other people', 'who’s alowed to send team invitations'],
  'TEAM-005': ['make my supervisor an office person instead', 'change somebody’s rol in the team'],
  'TEAM-006': ['my bookkeeper left, cut off her login', 'take away acess from an office person'],
  'TEAM-007': [
    'does my office use up my AI',
    'who pays for the AI alowance when my supervisor uses it',
  ],
  'BND-001': [
    'does it do the pays for my workers',
    'can I pay wages through this',
    'does it do payrol and super',
  ],
  'BND-002': ['can it keep track of what stock I’ve got in the van', 'does it do invntory'],
  'BND-003': ['will it lodge my BAS with the ATO', 'can I do my tax retrn in here'],
  'BND-004': ['is this ute tax deductible', 'what can I cliam on tax'],
  'BND-005': ['can you book it for me', 'can you just do it for me plese'],
  'BND-006': ['can my customers log in and see their jobs', 'is there a custmer portal'],
  'BND-007': ['show me a map of where everyone is right now', 'does it have live trakcing'],
};

// Being first isn't enough here: the right entry also has to lead. That is stricter than the table
// further down, which asks only for the first place.
test('a question in somebody’s own words finds its answer first', () => {
  // Collects the misses of the whole table instead of stopping at the first, so that after a
  // change of weights one run shows everything that went wrong.
  const missed = Object.entries(ASKED).flatMap(([id, questions]) =>
    questions.flatMap((question) => {
      // The owner may see all 128 entries, so each question competes against the full guide and no
      // id in the table is out of reach. Another role would have fewer rivals and make the test
      // easier.
      const [first, second] = helpSearch(helpSpelling(question), 'owner');
      // A tie counts as a miss: 0.6 against 0.6 fails, 0.6 against 0.55 passes. Equal scores are
      // put in order of id, so without this an entry could come first by its id alone. Where
      // there's no second hit, anything above zero will do.
      const isSure = first?.entry.id === id && first.score > (second?.score ?? 0);
      // A miss carries the id that came first instead, which tells whose words are too strong.
      // It's undefined when nothing was found at all.
      return isSure ? [] : { question, id, found: first?.entry.id };
    }),
  );
  // Compared with an empty list and not by its length, so that a failure prints the questions
  // themselves.
  expect(missed).toEqual([]);
  // Every entry needs questions of its own, in the order of the guide. A new entry without any
  // fails here, and so does a question filed under an id that has gone. It works because an object
  // keeps keys like these in the order in which they were written.
  expect(Object.keys(ASKED)).toEqual(HELP_FAQS.map(({ id }) => id));
});

/** What is asked about counts for more than words like put, add and send, which many entries share. */
test.each([
  ['where do i put my abn', 'SET-001'],
  ['my wife does the books how does she log in', 'TEAM-001'],
  ['how far did i drive for work this year', 'FIN-004'],
  ['send the same quote to another customer', 'DOC-014'],
  ['link my xero', 'PAY-010'],
  ['how can i get my logo on the quote', 'SET-002'],
  ['my bsb is wrong on the invoice', 'SET-004'],
  ['i ticked off the wrong job', 'JOB-008'],
  ['add fotos to a job', 'JOB-010'],
  ['how do i know if they said yes to the quote', 'DOC-008'],
  ['save my usual prices', 'SAV-005'],
  ['put in fuel receipt', 'EXP-001'],
  ['see what my guys are doing', 'CREW-008'],
  ['the gst is wrong on my quote', 'SET-005'],
  ['put my mobile on the invoice', 'SET-001'],
  ['can my apprentice see what i charge', 'CREW-003'],
  ['how do i get paid by card', 'PAY-005'],
  ['he paid half in cash', 'PAY-001'],
  ['put up my hourly rate', 'SAV-005'],
  ['text him that i am running late', 'JOB-014'],
  ['log my drive to the tip', 'KM-001'],
  ['put a deposit on a quote', 'DOC-007'],
  ['send an invoice for a finished job', 'JOB-016'],
  ['why did my phone not remind me', 'REM-004'],
  ['take a worker off the app', 'CREW-013'],
  ['my apprentice got a new phone', 'CREW-012'],
  ['does it work without internet', 'ACC-005'],
  ['add up my hours on a job', 'JOB-011'],
  ['send my accountant a spreadsheet', 'FIN-003'],
  ['how do i put gst on', 'SET-005'],
  ['customer wants to pay half now half later', 'PAY-001'],
  ['how many ks did i do last week', 'FIN-004'],
  ['where do i find the customers fone number', 'NAV-002'],
  ['i drove to the tip', 'KM-001'],
  ['bloke wants a copy of his invoice again', 'DOC-014'],
  ['make the quote into a bill', 'DOC-011'],
  ['put a pic of the switchboard on the job', 'JOB-010'],
  ['got a new ute', 'KM-006'],
  ['me phone got nicked have i lost everything', 'ACC-003'],
  ['send him the pdf', 'DOC-013'],
  ['phone keeps dinging', 'REM-003'],
  ['how do I back up', 'ACC-003'],
])('"%s" is answered by %s', (question, id) => {
  // Only the first place is checked, so a close second is allowed. In "the gst is wrong on my
  // quote" the word quote stands in many entries, yet the one about GST has to win; "put up my
  // hourly rate" must reach the saved rate although put could belong to nearly anything.
  expect(helpSearch(helpSpelling(question), 'owner')[0]?.entry.id).toBe(id);
});

// Normalising comes before all matching, and the cache of assistant answers uses it for its key. A
// change to it therefore changes both what is found and which questions count as the same.
test('only the words count', () => {
  // Each pair holds a text and what has to become of it. Case and punctuation go, and words with
  // one meaning become one word: bill turns into invoice, estimates into quote, kays into km. The
  // apostrophe in bill’s splits off an s, and the last letter of café is dropped because it isn't
  // a plain one. In my_bill the underscore becomes a space but bill stays bill, so a synonym is
  // replaced only where it stood apart from the start.
  for (const [text, normal] of [
    ['HOW, do I: bill!!', 'how do i invoice'],
    ['The bill’s estimates (payment)', 'the invoice s quote paid'],
    ['kays / Kilometers _ regos', 'km km rego'],
    ['my_bill café', 'my bill caf'],
    ['…?!', ''],
    [undefined, ''],
  ] as const) {
    // The last pair passes undefined, which has to give an empty string like a text of mere
    // punctuation, and not throw.
    expect(helpNormalise(text)).toBe(normal);
  }
  // Tokens are what is left of the normalised text without filler: the, please, and, to all go.
  // Bill has already become invoice by then, so three mentions make one token, and the order is
  // that of first appearance.
  expect(helpTokens('Invoice the invoice, please, and the BILL to Dave')).toEqual([
    'invoice',
    'dave',
  ]);
});

// Goes from no words at all, through filler only, to a whole phrase. What matters is the direct
// flag: helpAsk opens an entry at once only when it's set, and otherwise offers a choice or asks
// further.
test('hits are scored by how much of the question they hold', () => {
  // Text without a single word is a normal case and gives an empty result. An equality check like
  // this one treats an undefined property as absent, so it doesn't matter whether best is there.
  expect(helpLookup('?!')).toEqual({ direct: false, best: undefined, choices: [] });
  // Nothing but filler: whatever begins like it scores the same.
  const filler = helpSearch('how do I', 'owner');
  // One value in the set means that all hits tie, and the set can't be empty either, so something
  // must be found. At 0.16 such a hit stays below the 0.22 needed for a suggestion and the 0.48
  // needed for a choice, though above the 0.1 that makes a passage for the assistant.
  expect(new Set(filler.map(({ score }) => score))).toEqual(new Set([0.16]));
  // Since all of them tie, this shows what settles a tie: the id, in plain string order. Without a
  // fixed rule the same question could list its answers differently after entries were moved about
  // in the guide.
  expect(filler.map(({ entry }) => entry.id)).toEqual(
    filler.map(({ entry }) => entry.id).toSorted(),
  );

  // This is a field alias of CREW-012 in other capitals and with an exclamation mark. It shows
  // that aliases from site talk are searched like those written in the entry, and that a phrase is
  // compared after normalising.
  const exact = helpLookup('MY BLOKE got a new phone!', 'owner');
  // A whole phrase scores 10, far above the fractions that hits on single words get in this test,
  // so no sum of loose words should be expected to overtake it. Scores are thus not limited to 1,
  // and a threshold must not assume so.
  expect(exact).toMatchObject({ direct: true, best: { score: 10, entry: { id: 'CREW-012' } } });
  // The very same words, asked by a supervisor, are not direct. The role weighs in the result as
  // well as the words, so a perfect phrase can't open an entry for somebody it isn't meant for.
  expect(helpLookup('my bloke got a new phone', 'supervisor')).toMatchObject({ direct: false });
  // No full question is needed for a direct hit: three words are enough, and the hyphen in back-up
  // does no harm. The score is left out on purpose of the check, since only the entry and its
  // being direct are relied upon.
  expect(helpLookup('restore a back-up', 'owner')).toMatchObject({
    direct: true,
    best: { entry: { id: 'ACC-004' } },
  });
  // Two entries have it all: sure enough to offer, not to show.
  expect(helpLookup('invoice customer', 'owner')).toMatchObject({ direct: false });
  // Its words stand in an entry, but in no phrase of it.
  expect(helpLookup('Can I use it on my phone?', 'owner')).toMatchObject({ direct: false });
});

// Correction has to help with slips without touching words that are right but unknown to the
// guide. The first three pairs show what is mended, and the other three what has to come through
// unharmed.
test('one slip in a word is forgiven, and names stay names', () => {
  // A slip is a letter left out, as in invntory, two letters swapped, as in trakcing, or one too
  // many, as in payyroll. Each word has its own allowance, so two wrong words in one question are
  // both mended. The risky cases follow: a first name that is one letter from save, and paving,
  // which is one letter from paying. Turning either into the other word would send the question to
  // the wrong entry.
  for (const [typed, meant] of [
    ['invntory', 'inventory'],
    ['trakcing pasword', 'tracking password'],
    ['payyroll', 'payroll'],
    ['Dave owes Karen', 'dave owes karen'],
    ['close the books, I’m stuck', 'close the books i m stuck'],
    ['a leaking tap, a spade and new paving', 'a leaking tap a spade and new paving'],
  ]) {
    expect(helpSpelling(typed!)).toBe(meant);
  }
});
