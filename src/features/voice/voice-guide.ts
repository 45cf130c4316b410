/*
 * Shows a help page of things to say by voice, built from one table of categories and entries.
 * Opening the screen paints the page: entries that wouldn't be allowed are left out, then
 * categories with nothing left, and each remaining entry becomes a panel. The table is only text
 * for reading; no command is recognised by it, so a changed command needs its entry here changed
 * by hand.
 */
import { guarded } from '#core/guard';
import { maySave } from '#data/roles';
import { logEvent } from '#data/usage-events';
import { markCoachSeen } from '#features/coach/coach-marks';
import { kmLogged } from '#features/travel/trips';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { openScreen } from '#ui/screens';

/**
 * One panel of the guide. Only the heading is required: an entry may have examples, a tip, both or
 * neither. One without a condition is shown to everybody.
 */
interface GuideItem {
  can: string;
  /**
   * Written without quotation marks, since guideItem puts them around each example.
   */
  say?: readonly string[];
  tip?: string;
  /** False where it would be refused. */
  when?: () => boolean;
}

/**
 * Categories and entries appear in the order they have here. The conditions are handed over as
 * functions and not called: they are asked each time the page is painted, so a changed role or
 * setting shows at the next opening. A result worked out here would stay as it was when the app
 * loaded. mayNote can be named before its place further down because function declarations are
 * hoisted.
 */
const GUIDE: readonly [category: string, items: readonly GuideItem[]][] = [
  [
    'Jobs',
    [
      {
        can: 'Book in a job',
        say: [
          'Book Sarah Mitchell in for a blocked drain, tomorrow at nine',
          'New job for Dave in Paddington, fit it in some time this week',
        ],
      },
      {
        can: 'Book a repeating job',
        say: ['Mow the lawns for Karen Doyle every fortnight, starting Monday at eight'],
        tip: 'Jobs repeat on weekdays, weekly, fortnightly, every three or four weeks, or monthly. A daily round means Monday to Friday, never weekends.',
      },
      { can: 'Mark a job done', say: ['The Mitchell job’s finished', 'Mark the ten o’clock done'] },
    ],
  ],
  [
    'Quotes & invoices',
    [
      {
        can: 'Write a quote',
        say: ['Quote Mary Walsh for twelve metres of gutter at sixty a metre'],
      },
      { can: 'Invoice a job', say: ['Invoice the Paddington job', 'Bill Dave’s job and send it'] },
      { can: 'Invoice the whole day at once', say: ['Invoice all of today’s jobs'] },
      {
        can: 'Send or resend a document',
        say: ['Send Mary her quote', 'Send that invoice to Karen again'],
      },
    ],
  ],
  [
    'Your day',
    [
      { can: 'What’s on', say: ['What’s on today?', 'What have I got on tomorrow?'] },
      { can: 'What’s left — end of day', say: ['Am I done for the day?', 'Anything left?'] },
    ],
  ],
  [
    'Getting there & letting them know',
    [
      { can: 'Directions to a job', say: ['Take me to the next job', 'Directions to Sarah’s'] },
      {
        can: 'Text them you’re on the way',
        say: ['Let Dave know I’m on my way'],
        tip: 'Your messages app opens with the text ready. You still press send.',
      },
      {
        can: 'Email a client',
        say: ['Email Karen that the parts have come in'],
        tip: 'Say email for a plain email, text or message for a text, and quote or invoice for the document itself.',
      },
    ],
  ],
  [
    'First, next, last',
    [
      {
        can: 'Point at a job by where it sits in your day',
        say: ['Directions to the first job', 'Text the last job that I’m on my way'],
        tip: 'First is the earliest today, next is the next one still to come, last is the final one. It works with directions, texts, emails and invoicing. Jobs already done are skipped.',
      },
    ],
  ],
  [
    'Changing something you already have',
    [
      {
        can: 'Mark an invoice paid',
        say: ['Mary’s paid her invoice', 'Dave paid two hundred in cash'],
        tip: 'Without an amount it’s the full balance. The invoice is read back before anything is recorded.',
      },
      {
        can: 'Add a line to a job, quote or invoice',
        say: ['Add two power points at ninety each to Sarah’s job'],
        tip: 'The record is named back to you first and needs a yes. A paid or voided invoice can’t be changed.',
      },
      {
        can: 'Move a job',
        say: ['Move Karen to Thursday at two'],
        tip: 'On a repeating job only that one visit moves.',
      },
    ],
  ],
  [
    'Finding the right one',
    [
      {
        can: 'Use the client and the suburb, not the number',
        say: ['The Walsh quote in Ashgrove'],
        tip: 'Near enough is good enough.',
      },
      {
        can: 'When more than one matches',
        tip: 'Every match is listed. The first few are read out, the rest are shown, and a tap picks the one you mean.',
      },
    ],
  ],
  [
    'Vehicle & kilometres',
    [
      {
        can: 'Log your starting odometer',
        say: ['Odometer is eighty-four thousand two hundred'],
        when: kmLogged,
      },
      {
        can: 'Log a trip',
        say: ['Log a return trip to the Bunya Street site'],
        when: kmLogged,
      },
    ],
  ],
  [
    'Reminders & to-dos',
    [
      {
        can: 'Set a reminder',
        say: ['Remind me to ring the supplier tomorrow at seven'],
        when: mayNote,
      },
      { can: 'Add a to-do', say: ['Add a to-do, order downpipes'], when: mayNote },
    ],
  ],
  [
    'Good to know',
    [
      { can: 'Say it your way.', tip: 'There are no magic words.' },
      {
        can: 'One thing at a time.',
        tip: 'Ask for two at once, and Kestravon does the first and tells you to say the other one afterwards.',
      },
      {
        can: 'Answer with a plain yes or no.',
        tip: 'With more in it than that, Kestravon asks again. The radio and the sat-nav answer nothing.',
      },
      { can: 'Say numbers plainly.', tip: 'Twelve at sixty, not a dozen at sixty bucks a pop.' },
      {
        can: 'Money and documents always get checked with you.',
        tip: 'You hear them back, and nothing goes out until you say so.',
      },
      {
        can: 'Quick actions just happen.',
        tip: 'Timers, trips, reminders and your odometer are saved straight away.',
        when: mayNote,
      },
      { can: 'Names don’t have to be perfect.', tip: 'Kestravon finds the closest client.' },
      { can: 'Two of the same name?', tip: 'Add the suburb, or pick from the list.' },
    ],
  ],
];

/**
 * Shared by three entries: reminders, to-dos and the tip on quick actions. When it is false,
 * “Reminders & to-dos” loses both of its entries and goes altogether, while “Good to know” keeps
 * seven of its eight.
 */
function mayNote(): boolean {
  return maySave('todos');
}

/**
 * Gives the screen with an empty container; the text comes in when it opens. The screen's id has
 * to stay the one that openVoiceGuide asks for, and the container's id the one that is painted
 * into.
 */
export function voiceGuideScreen(): TemplateResult {
  return screen({
    id: 'm-voicehelp',
    title: 'Voice Commands',
    body: html`<div id="voice-guide"></div>`,
    // Long, and seldom read: the start of the page doesn't carry it.
    onOpened: () => paint('voice-guide', guide()),
  });
}

function guide(): TemplateResult {
  // An entry without a condition gives undefined, which ?? turns into true; a false stays false.
  // Entries are sorted out before the categories are counted, or a heading could stand with
  // nothing below it. If kmLogged says no, both entries under “Vehicle & kilometres” go, its list
  // has length 0, and nine of the ten categories remain. Filtering makes new lists, so GUIDE
  // itself stays whole for the next opening.
  const offered = GUIDE.map(
    ([category, items]) => [category, items.filter(({ when }) => when?.() ?? true)] as const,
  ).filter(([, items]) => items.length);
  // The opening words and the closing hint stand outside the filtered list, so they appear
  // whatever the conditions say.
  return html`<p>
      There are two ways to start: say “Hey Kestravon” hands-free, or tap the mic. You don’t need
      the exact words below — Kestravon goes by what you mean.
    </p>
    ${offered.map(
      ([category, items]) =>
        html`<section>
          <h2>${category}</h2>
          ${items.map(guideItem)}
        </section>`,
    )}
    <p class="hint">
      Not waking up? Check that “Hey Kestravon” is on at the bottom of the Voice screen, and give it
      a few seconds after the app opens.
    </p>`;
}

/**
 * The empty default lets an entry without examples, such as “When more than one matches”, go
 * through the same map and give no lines.
 */
function guideItem({ can, say = [], tip }: GuideItem): TemplateResult {
  // A missing or empty tip leaves out the whole paragraph, so that no blank hint takes up room in
  // the panel.
  return html`<div class="panel">
    <h3>${can}</h3>
    ${say.map((example) => html`<p class="voice-example">“${example}”</p>`)}
    ${tip ? html`<p class="hint">${tip}</p>` : nothing}
  </div>`;
}

export function openVoiceGuide(): void {
  // Comes before the two notes below, so that the guide is already opening when they are made. The
  // painting isn't started here: it hangs on the screen's onOpened, and so also happens when the
  // screen is opened from elsewhere.
  openScreen('m-voicehelp');
  // Whoever has opened the guide needs no more pointing to it, so its hint counts as seen from
  // here on.
  guarded('voice hint', () => markCoachSeen('v1_voiceguide'));
  guarded('voice guide event', () => logEvent('voice_guide_open'));
}
