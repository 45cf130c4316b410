/*
 * Supplies the help questions and answers on booking, carrying out and billing jobs, as plain data
 * built once when the module loads. Each entry pairs one question with other wordings of it, the
 * roles it is meant for and a single answer text. The whole list passes through one inCategory
 * call, which ties the entries to the heading "Schedule and jobs", so no entry names its category
 * itself. Nothing here changes state or depends on call order; what varies from entry to entry is
 * the wording and the role constant, and these two have to agree.
 */
import { EVERYBODY, FULL_ACCESS, FULL_ACCESS_AND_CREW, inCategory, LOGINS } from './help-entry';

/**
 * There is one category, so the result of inCategory is exported directly, with no outer array to
 * spread it into. Ids run from JOB-001 to JOB-016 without repeats; a new entry needs its own.
 * Roles follow what the answer asks of the reader: JOB-011 includes crew because they run the
 * timer, while JOB-012 is FULL_ACCESS because its answer lies in Settings. Where office and crew
 * screens differ, as in JOB-007 and JOB-008, one answer covers both. Button names recur, so
 * renaming “Start timer” means editing JOB-011 and JOB-012. Apostrophes are curly because a
 * straight one would end the single-quoted string.
 */
export const ABOUT_JOBS = inCategory('Schedule and jobs', [
  {
    id: 'JOB-001',
    title: 'How do I book a job?',
    aliases: [
      'book someone in',
      'make a new job',
      'put someone in for Tuesday',
      'add booking to the calendar',
      'reschedule or cancel a job',
      'book Monday Wednesday Thursday Friday',
    ],
    roles: LOGINS,
    answer:
      'Tap “New → New Job”. Choose the customer or type a name, pick a day and time, say what the work is and tap “Save Job”. It’s on your Schedule straight away. To move or delete it, open it and tap “Edit”.',
  },
  {
    id: 'JOB-002',
    title: 'How do I find an open time for a job?',
    aliases: [
      'when am I next free',
      'find a gap this week',
      'spare slot on Friday',
      'two hour half day opening',
      'next available free time',
      'Monday Tuesday Wednesday Thursday availability',
    ],
    roles: LOGINS,
    answer:
      'On the job’s form tap “Pick a slot”. Choose the length under “How long?” and tap one of the free times: they stand between your bookings, the best ones first. “Only days that fit” hides the full days.',
  },
  {
    id: 'JOB-003',
    title: 'Can I type the date and time of a job myself?',
    aliases: [
      'enter time by hand',
      'know the time already',
      'type it in manually',
      'set exact date and time',
      'move job to another day',
      'change job to next week',
    ],
    roles: LOGINS,
    answer:
      'Yes. On the job’s form tap “type it in instead” and fill in “Date” and “Time”. The button above tells you when it overlaps with something else. To move a job that’s booked, open it and tap “Edit” first.',
  },
  {
    id: 'JOB-004',
    title: 'How do I book work that runs over several days?',
    aliases: [
      'ongoing job',
      'no end date',
      'multi day job',
      'big reno for weeks',
      'goes over several days',
      'house build for a month',
    ],
    roles: LOGINS,
    answer:
      'Switch on “Ongoing job” under the day and time on the job’s form. It shows on your Schedule every day until you mark it done.',
  },
  {
    id: 'JOB-005',
    title: 'How do I set up a job that repeats?',
    aliases: [
      'recurring job',
      'regular weekly clean',
      'repeat every fortnight or month',
      'monthly lawn mowing maintenance',
      'cancel a repeating series',
      'same place every Monday',
    ],
    roles: LOGINS,
    answer:
      'Switch on “Recurring job” at the end of the job’s form and choose how often. The next visit appears each time you finish one. To stop it, open the job and tap “Del Series”.',
  },
  {
    id: 'JOB-006',
    title: 'What does it mean to confirm a job?',
    aliases: [
      'confirmed or booked difference',
      'mark job confirmed',
      'customer agreed to the time',
      'pending status meaning',
    ],
    roles: LOGINS,
    answer:
      'It’s a note for yourself that the customer agreed to the time. Open the job and tap “Confirm”: its status changes from “Booked” to “Confirmed”. No email goes out.',
  },
  {
    id: 'JOB-007',
    title: 'How do I mark a job as done?',
    aliases: [
      'finished the job',
      'say work is complete',
      'tick job off list',
      'swipe job done',
      'completed the work',
    ],
    roles: EVERYBODY,
    answer:
      'Swipe its card on the Schedule to the right, or open the job and tap “Done”. In the office the invoice is then ready to check and send. From a crew phone the boss is told that the work is finished.',
  },
  {
    id: 'JOB-008',
    title: 'How do I reopen a job I marked done?',
    aliases: [
      'marked done by mistake',
      'undo a done job',
      'bring finished job back',
      're-open a job',
      'tapped done too early',
      'accidentally swiped the wrong job',
    ],
    roles: EVERYBODY,
    answer:
      'Open the job and tap “Re-open”. You find finished jobs in the Jobs tab under “Done”. It stays open until somebody marks it done again. If its drive was logged, you can remove that. On a crew phone the button is there until you leave the job’s screen; after that, ask the boss.',
  },
  {
    id: 'JOB-009',
    title: 'Where do I write notes for a job?',
    aliases: [
      'gate code alarm code',
      'access instructions key lockbox',
      'leave a note on job',
      'dog in the yard',
      'write something down',
    ],
    roles: LOGINS,
    answer:
      'Open the job and tap “+ Add note”, or tap the note that’s there to change it. Whoever of your crew does the job sees it too, so it’s the place for gate codes and dogs.',
  },
  {
    id: 'JOB-010',
    title: 'How do I add photos to a job?',
    aliases: [
      'before and after photos',
      'put pictures on a job',
      'upload job photos or pics',
      'take a photo on site',
      'camera gallery images',
    ],
    roles: LOGINS,
    answer:
      'Open the job and tap “Before”, “After” or “General” under “Job Photos”, then take a photo or choose some. Your customer can open them from the invoice email.',
  },
  {
    id: 'JOB-011',
    title: 'How do I time a job?',
    aliases: [
      'start or stop timer',
      'clock on to a job',
      'track my hours on site',
      'forgot to stop the clock',
      'time spent on job',
      'how long did it take',
    ],
    roles: FULL_ACCESS_AND_CREW,
    answer:
      'Open the job and tap “Start timer”, and “Stop timer” when you’re finished. Left it running? The owner or the office taps the time on the job’s screen and puts it right, also for the crew, or taps “End timer” in “Crew” on the Schedule.',
  },
  {
    id: 'JOB-012',
    title: 'Why can’t I see the job timer?',
    aliases: [
      'turn on job timer',
      'enable timer in settings',
      'no start timer button',
      'timer is missing',
      'can’t see timer',
    ],
    roles: FULL_ACCESS,
    answer:
      'It has to be switched on once for the business: “Settings → Business → Time my jobs”. From then on each job’s screen has “Start timer”.',
  },
  {
    id: 'JOB-013',
    title: 'How do I get directions to a job?',
    aliases: [
      'navigate there',
      'open address in google maps',
      'drive to the site',
      'find the site route',
      'gps navigation to next job',
    ],
    roles: EVERYBODY,
    answer:
      'Tap the arrow on the job’s card in your Schedule, or open the job and tap “Navigate - Google Maps”. Your phone’s maps open with the job’s address as the destination.',
  },
  {
    id: 'JOB-014',
    title: 'How do I send an “on my way” text?',
    aliases: [
      'text on my way',
      'running late',
      'let them know nearly there',
      'sms the customer or tenant',
      'arriving soon message eta',
    ],
    roles: EVERYBODY,
    answer:
      'Tap the speech bubble on the job’s card in your Schedule. Your messages app opens with the text written, and you press send. It needs the mobile number of the customer or the site contact on the job.',
  },
  {
    id: 'JOB-015',
    title: 'What is the job Diary?',
    aliases: [
      'history of a job',
      'everything that happened',
      'who changed or moved it',
      'job timeline and log',
      'when was it changed',
    ],
    roles: LOGINS,
    answer:
      'Everything that happened on a job, day by day: changes and who made them, photos, quotes, emails, expenses, invoices and payments. Open the job and tap “Diary”.',
  },
  {
    id: 'JOB-016',
    title: 'How do I quote or invoice from a job?',
    aliases: [
      'turn job into an invoice',
      'quote for booked job',
      'bill a finished job',
      'create document from job',
      'bill only part of it',
    ],
    roles: LOGINS,
    answer:
      'Open the job and tap “Quote” or “Invoice”. Customer, address and work are filled in. To bill a part, tap “Edit First”, or “Finish & send” if there’s no email. Then lower the price or take lines off: the rest is asked for later. So is a price that went up since, and a quote that nobody approved.',
  },
]);
