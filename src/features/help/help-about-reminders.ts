import { FULL_ACCESS, inCategory, LOGINS } from './help-entry';

/** What the app tells by itself, and what it can be told by voice. */
export const ABOUT_REMINDERS = [
  ...inCategory('To-Dos, reminders and notifications', [
    {
      id: 'REM-001',
      title: 'How do I create a To-Do?',
      aliases: [
        'remind me to call back',
        'add or set a reminder',
        'make a to-do list',
        'reminder for tomorrow',
        'order materials list',
        'remember to buy something',
      ],
      roles: FULL_ACCESS,
      answer:
        'Tap the alarm clock at the top, then “+ ADD TO-DO”, type it and tap “Save To-Do”. Give it a date and a “Reminder time” if your device should remind you.',
    },
    {
      id: 'REM-002',
      title: 'Can I link a To-Do to a job?',
      aliases: [
        'to-do for a job',
        'put a reminder on job',
        'tie to-do to a job',
        'job checklist',
        'tasks on particular job',
      ],
      roles: FULL_ACCESS,
      answer:
        'Yes. On the To-Do tap “Link to job” and choose the job or site visit. Or open the job and tap the plus beside “To-Do”. It then stands on the job’s screen, to be ticked off there.',
    },
    {
      id: 'REM-003',
      title: 'Where do I choose which notifications I receive?',
      aliases: [
        'turn off notifications',
        'stop dinging buzzing at night',
        'buzzes too much',
        'notification settings',
        'change what reminds me',
        'switch reminders off',
      ],
      roles: FULL_ACCESS,
      answer:
        'In “Settings → Reminders”. Switch each kind on or off, say how many minutes before a job you want to know, and tap “Save Settings”.',
    },
    {
      id: 'REM-004',
      title: 'Why did no reminder appear?',
      aliases: [
        'phone never buzzed',
        'reminder didn’t come',
        'not getting any notifications',
        'missed it no alert',
        'reminders not working',
      ],
      roles: FULL_ACCESS,
      answer:
        'Reminders only come in the installed app. There, tap “Settings → Reminders → Send a test reminder”: if nothing shows, allow notifications for Kestravon in your device’s own settings. A To-Do needs a date and a time to remind you.',
    },
    {
      id: 'REM-005',
      title: 'Do reminders work in the web browser?',
      aliases: [
        'reminders on the computer',
        'browser notifications',
        'web app reminders',
        'desktop laptop alerts',
      ],
      roles: FULL_ACCESS,
      answer:
        'No. A browser tab can’t remind you of anything. Install the Kestravon app on your phone or your computer: reminders come on each device that has it.',
    },
    {
      id: 'REM-006',
      title: 'Do reminders go to me or to my customers?',
      aliases: [
        'reminders or chasing invoices',
        'difference reminder and chaser',
        'customer gets a reminder',
      ],
      roles: FULL_ACCESS,
      answer:
        'Reminders only ever come to you, also the one about an overdue invoice. Customers are emailed only if you have ticked “Settings → Money → Chase overdue invoices”.',
    },
  ]),
  ...inCategory('Normal Voice and Help dictation', [
    {
      id: 'VOI-001',
      title: 'What can I do by voice?',
      aliases: [
        'voice commands list',
        'talk to the app',
        'what can I say',
        'use voice to book job',
        'speak instead of typing',
      ],
      roles: LOGINS,
      answer:
        'Book jobs, write quotes and invoices, record payments, get directions, log trips and more. Tap the microphone at the top and say it your way, one thing at a time. “How do I use voice?” on that screen lists examples.',
    },
    {
      id: 'VOI-002',
      title: 'Does voice save or send anything without asking?',
      aliases: [
        'heard me wrong',
        'voice sent by mistake',
        'saves as soon as said',
        'check before it saves',
        'read back before sending',
      ],
      roles: LOGINS,
      answer:
        'Jobs, quotes, invoices, payments and emails are shown first, and nothing is saved or sent until you say yes or tap it. With more in your answer than a yes or a no, you are asked again. Say “save” to keep a new quote or invoice as a draft. Trips, timers, to-dos and the like are saved at once.',
    },
    {
      id: 'VOI-003',
      title: 'How do I turn “Hey Kestravon” on or off?',
      aliases: [
        'wake word',
        'hands free',
        'always listening',
        'hey kestravon doesn’t react',
        'say hey kestravon',
        'listen in the ute',
      ],
      roles: LOGINS,
      answer:
        'Tap the microphone at the top: the “Hey Kestravon” switch is at the bottom of that screen. It works on phones while the app is open. On a computer tap the microphone instead.',
    },
    {
      id: 'VOI-004',
      title: 'Is the Help microphone the same as normal Voice?',
      aliases: ['mic in here', 'help mic', 'dictate a question'],
      roles: LOGINS,
      answer:
        'No. The one in Help only turns what you say into a question, for you to check and ask. It never books, saves or sends. For that, use the microphone at the top of the app.',
    },
    {
      id: 'VOI-005',
      title: 'Why does Help dictation need a connection?',
      aliases: [
        'dictate without signal',
        'microphone says no signal',
        'dictation not working offline',
        'speech to text internet',
      ],
      roles: LOGINS,
      answer:
        'What you say is turned into text by a service on the internet. Without signal type your question instead: the guide’s answers are stored in the app.',
    },
  ]),
];
