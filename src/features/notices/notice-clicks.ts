/** What a click on a reminder or notice opens. The system has brought the window forward by then. */
import { guarded } from '#core/guard';
import { isEmployeeDevice } from '#data/roles';
import { SB_SESSION } from '#data/session';
import { empOpenJob } from '#crew-phone/phone-job';
import { empShow } from '#crew-phone/phone-shell';
import { openCrewMsg } from '#features/crew/crew-messages';
import { viewDoc } from '#features/documents/doc-viewer';
import { viewVisit } from '#features/documents/visit-viewer';
import { viewJob } from '#features/jobs/job-detail';
import { openWrapup } from '#features/schedule/day-wrap-up';
import { openTodoJob } from '#features/todos/todo-link';
import type { ScreenId } from '#ui/screen-ids';
import { _screenStack, closeScreen } from '#ui/screens';
import { show } from '#ui/tabs';
import { openNotifs } from './bell';
import type { ClickTarget } from './reminder-parts';

/** For a record that is gone by now the viewers open nothing. */
const OPENERS: Readonly<Record<string, (target: Required<ClickTarget>) => void>> = {
  job: ({ id }) => viewJob(id),
  visit: ({ id }) => viewVisit(id),
  doc: ({ id }) => viewDoc(id),
  todo: ({ jobId }) => (jobId ? openTodoJob(jobId) : showSchedule()),
  kmhome: showSchedule,
  lookahead: showSchedule,
  schedule: showSchedule,
  dailysummary: openWrapup,
  notifs: openNotifs,
  crewmsg: ({ id }) => openCrewMsg(id),
  empjob: ({ id }) => openCrewJob(id),
};

export function openClicked({ kind, id = '', jobId = '' }: ClickTarget): void {
  // The system keeps notifications for longer than a login lasts.
  if (!SB_SESSION && !isEmployeeDevice()) return;
  if (Object.hasOwn(OPENERS, kind)) {
    guarded('notice click', () => OPENERS[kind]!({ kind, id, jobId }));
  }
}

/** Somebody may have left the crew since, and be signed in to a business of their own. */
function openCrewJob(id: string): void {
  if (!isEmployeeDevice()) return;
  empShow('today');
  empOpenJob(id);
}

/** Screens that hold nothing to lose. */
const ONLY_SHOWN: ReadonlySet<ScreenId | undefined> = new Set<ScreenId>([
  'm-docd',
  'm-jobd',
  'm-notifs',
  'm-pastjobs',
  'm-settings',
  'm-todos',
  'm-visitd',
  'm-wrapup',
]);

/** The tab lies under all screens: what covers it goes, unless somebody is writing there. */
function showSchedule(): void {
  show('week');
  if (document.activeElement?.matches('input, textarea')) return;
  while (ONLY_SHOWN.has(_screenStack.at(-1))) closeScreen(_screenStack.at(-1)!);
}
