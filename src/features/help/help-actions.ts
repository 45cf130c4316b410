/** The screens that answers lead to. */
import { closeSurfaces } from '#features/account/device-data';
import { newJob } from '#features/jobs/job-form';
import { showQuickAdd } from '#features/quick-add/quick-add';
import { openSearch } from '#features/search/search-screen';
import { openSetSection } from '#features/settings/settings-menu';
import { openTodos } from '#features/todos/todo-list';
import { toast } from '#ui/message-bar';
import { show } from '#ui/tabs';

type HelpAction = 'search' | 'new' | 'new-job' | 'inbox' | 'todos' | 'reminders';

/** By the entry whose answer offers it. */
export const HELP_ACTIONS: Partial<Record<string, HelpAction>> = {
  'NAV-002': 'search',
  'NAV-003': 'new',
  'JOB-001': 'new-job',
  'INB-001': 'inbox',
  'REM-001': 'todos',
  'REM-002': 'todos',
  'REM-003': 'reminders',
  'REM-004': 'reminders',
};

/**
 * Typed as a full Record, so an action added to HelpAction won't compile until it has an opener
 * here.
 */
const TARGETS: Record<HelpAction, () => void | Promise<void>> = {
  search: () => openSearch(),
  new: () => showQuickAdd(),
  'new-job': () => newJob(),
  inbox: () => show('inbox'),
  todos: () => openTodos(),
  reminders: () => openSetSection('m-set-reminders'),
};

/** Help has slid away by then. */
const OPEN_DELAY_MS = 80;

/**
 * Returns a function instead of opening at once, so the result also tells whether there is a way
 * at all. 'REM-003' maps to 'reminders' and gives a function; 'REM-005' isn't in the table and
 * gives undefined.
 */
export function wayTo(entry: string): (() => void) | undefined {
  const action = HELP_ACTIONS[entry];
  return action && (() => helpTakeMe(action));
}

function helpTakeMe(action: HelpAction): void {
  // The settings that Help was opened from would lie over a tab.
  closeSurfaces();
  // Nobody waits for the timer, so open has to deal with its own failures.
  setTimeout(() => void open(action), OPEN_DELAY_MS);
}

async function open(action: HelpAction): Promise<void> {
  try {
    // The await matters: without it a rejected promise from an opener would get past the catch,
    // and only a direct throw would end in the message.
    await TARGETS[action]();
  } catch (failure) {
    console.warn('[HELP] no way there', failure);
    toast('Couldn’t open that screen — use the main menu');
  }
}
