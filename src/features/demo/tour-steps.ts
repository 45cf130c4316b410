/*
 * Holds the guided tour as plain data: an ordered list of steps, each with its words and, where
 * needed, what the page has to do for them. The tour keeps only a position in this list, and Back
 * and Next move it by one. When a step is drawn, its tab is opened first, then its card is
 * painted, then `about` is scrolled into view, and `focus` and `gesture` follow after a short
 * delay. `action` waits until Next is pressed on that step.
 */
import type { TabId } from '#ui/tabs';
import { showDemoApproval, showDemoGallery } from './demo-previews';

/**
 * Only the title and the text are required. A step without `nav` leaves the open tab and the
 * filters as they are.
 */
export interface TourStep {
  title: string;
  /**
   * Shown where swiping works, and to everybody when the step has no `mouseDesc`.
   */
  desc: string;
  /** The text for whoever has a mouse, where that works otherwise than a finger. */
  mouseDesc?: string;
  /** The tab that the step is about. */
  nav?: TabId;
  /** What Next does besides going on. */
  action?: 'settings' | 'end';
  /**
   * Puts the demo's ongoing job back if it was finished meanwhile, then moves to its card after a
   * delay, unless another step has been drawn by then.
   */
  focus?: 'ongoing';
  /**
   * A press runs this and nothing more: the tour stays at its step until Next.
   */
  btn?: { label: string; run: () => void };
  /**
   * Skipped on devices where `canSwipe()` says no.
   */
  gesture?: 'swipe';
  /** What the text speaks of, to be brought into view: the page's part, and a word in it. */
  about?: [selector: string, word?: string];
}

/**
 * Neighbours depend on each other. The step after the one with 'settings' has neither `nav` nor
 * `about`, so the menu that Next has just opened isn't closed again. Selectors and words such as
 * 'dj0' and 'QT-003' have to match the demo's records and the page: where nothing is found,
 * nothing scrolls and no error tells of it.
 */
export const _tourSteps: readonly TourStep[] = [
  {
    title: '👋 Welcome to Kestravon',
    desc: 'This is a demo on a made-up trade business. Tap anything: nothing here is real, and nothing is sent to anybody. The walk through it takes about two minutes.',
  },
  {
    title: '📅 Your Schedule',
    desc: 'One list of the days around today, with today in gold. Tap the date to jump to a day. Swipe a job to the right when it’s done, and tap its arrow for the way to the site.',
    mouseDesc:
      'One list of the days around today, with today in gold. Click the date to jump to a day. Tick the circle of a job when it’s done (on a phone you swipe it to the right), and click its arrow for the way to the site.',
    about: ['#tl-list .tlr'],
    gesture: 'swipe',
  },
  {
    title: '👆 Open a job',
    desc: 'Tap the job with the dashed gold border at the top of the Schedule. You see its address, who is on site, your notes, and what you can do next.',
    nav: 'week',
    focus: 'ongoing',
  },
  {
    title: '🔁 Ongoing jobs',
    desc: 'Work that takes more than a day is booked as ongoing. It keeps its gold border and stands on your Schedule every day until it’s done, and the kilometres are logged for each day on site.',
    about: ['#tl-list [data-id="dj0"]'],
  },
  {
    title: '📷 Before and after photos',
    desc: 'Open a job and tap Before, After or General to add photos, from the camera or your gallery. Your customer gets a link to them with the invoice email.',
    about: ['#m-jobd .photo-buttons'],
  },
  {
    title: '📄 Quotes and invoices',
    desc: 'They live in the Quotes tab. Active shows only what still needs you: invoices that aren’t paid, with the days left, and quotes that aren’t work yet.',
    nav: 'docs',
  },
  {
    title: '🧰 Scope of work',
    desc: 'No need to write it yourself. The AI writes the scope of work from the lines of your quote, and you change what you like.',
  },
  {
    title: '✍️ Approved with one tap',
    desc: 'QT-003 is with the customer. See what they get, approve it for them, and watch the quote change.',
    nav: 'docs',
    btn: { label: '👁 Open Approval Page', run: showDemoApproval },
    about: ['#doc-list .card', 'QT-003'],
  },
  {
    title: '🧾 Scan your receipts',
    desc: 'Tap New, then Scan receipt. From a photo of the docket the AI reads the total, the GST, the date and the store, and fills in the expense.',
    about: ['#quick-add-btn'],
  },
  {
    title: '🖼 A gallery for your customer',
    desc: 'Yesterday’s pressure wash has a photo from before and one from after. This is the gallery that goes out with every invoice.',
    nav: 'week',
    btn: { label: '🖼 Open Customer Gallery', run: showDemoGallery },
    about: ['#needs-invoicing-section'],
  },
  {
    title: '💰 Needs invoicing',
    desc: 'Finished jobs without an invoice show up on your Schedule every day, until you send it with one tap.',
    nav: 'week',
    about: ['#needs-invoicing-section'],
  },
  {
    title: '🚗 Expenses and kilometres',
    desc: 'Expenses come with the GST that’s usual for them, work trips with their distance. Summary compares the ways to claim your vehicle.',
    nav: 'exp',
    about: ['#et-sum'],
  },
  {
    title: '📊 Income and BAS',
    desc: 'What you’ve earned and the GST you’ve collected. Each quarter’s BAS has its 1A and 1B figures ready, and Tax Time makes the reports for your accountant.',
    nav: 'income',
  },
  {
    title: '⚙️ Make it yours',
    desc: 'Settings are behind the gear at the top right. Choose your trade there, and the job suggestions fit your work.',
    action: 'settings',
    about: ['#tb-settings'],
  },
  {
    title: '🚀 Ready when you are',
    desc: 'Sign up to start with your own business. Your data is backed up to the cloud.',
    action: 'end',
  },
];
