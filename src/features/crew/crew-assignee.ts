/** Who does a job: chosen on the job's screen at once, on its form when that is saved. */
import { isToDo } from '#core/job-statuses';
import { counted } from '#core/text';
import type { CrewMember, Job } from '#core/types';
import { find } from '#data/records';
import { jobDraft } from '#features/jobs/job-draft';
import { railConnById } from '#features/rail/rail-connections';
import {
  _rpNorm,
  _rpSyncBtn,
  openRecordPicker,
  type PickerRow,
} from '#features/records/record-picker';
import { vehById, vehLabel } from '#features/travel/vehicles';
import { detailRow } from '#ui/details';
import { control, element, html, nothing, type Paintable } from '#ui/paint';
import { CLOSED, phoneHas } from './crew-catch-up';
import { jobAssignTo } from './crew-dispatch';
import {
  crewById,
  crewGateVisible,
  crewLabel,
  crewList,
  hasPhone,
  jobsOfMember,
  NO_PHONE,
} from './crew-roster';

/**
 * How long a sent job may stay uncollected before its row shows a warning.
 */
const COLLECTED_WITHIN_MS = 2 * 60_000;

/**
 * Shared by the job's screen and its form, which differ in what `onPick` does. An empty `current`
 * means that nobody is assigned.
 */
function pickAssignee(what: string, current: string, onPick: (crewId: string) => void): void {
  openRecordPicker({
    title: "Who's doing this?",
    what,
    searchPlaceholder: 'Search your crew…',
    groups: [{ label: 'Your crew', items: crewList().map(pickerRow) }],
    noneLabel: 'Me (nobody assigned)',
    current,
    emptyText: 'Nobody on the crew yet — add someone in Settings.',
    onPick,
  });
}

/** Also without a phone: work can be lined up before a new one is linked. */
function pickerRow(member: CrewMember): PickerRow {
  const { id, name, vehicleId } = member;
  const vehicle = vehById(vehicleId);
  const drives = vehicle ? vehLabel(vehicle) : '';
  // Counts only work that is still to do: of five jobs with three finished, two show.
  const jobs = jobsOfMember(id).filter((job) => isToDo(job)).length;
  return {
    id,
    title: crewLabel(id),
    sub: hasPhone(member) ? drives : NO_PHONE,
    meta: jobs ? `${counted(jobs, 'job')} on` : 'Nothing on',
    accent: 'gold',
    search: _rpNorm(`${name ?? ''} ${id}`),
  };
}

function openJobAssignPicker(jobId: string): void {
  // Looked up at the tap, as the job may be gone since the row was painted; then no picker opens.
  const job = find('jobs', jobId);
  if (!job) return;
  pickAssignee(job.type ?? '', job.assignedTo ?? '', (crewId) => void jobAssignTo(jobId, crewId));
}

export function openJobFormAssignPicker(): void {
  // Takes the type from the field as it stands, so the picker names what has been typed but not
  // yet saved.
  pickAssignee(control('j-type').value.trim(), jobDraft._jobFormWho, jobFormSetWho);
}

/** The form's row stands only where there is somebody to choose. */
export function jobFormWhoInit(crewId: string): void {
  element('j-who-row').hidden = !crewGateVisible();
  // Also set while the row is hidden, so that the draft doesn't keep the choice from an earlier
  // form.
  jobFormSetWho(crewId);
}

/** Nothing is sent before the form is saved. */
export function jobFormSetWho(crewId: string): void {
  jobDraft._jobFormWho = crewId;
  syncJobWhoBtn();
}

function syncJobWhoBtn(): void {
  const { _jobFormWho: crewId } = jobDraft;
  let hint = 'Nobody on the crew — it stays on your schedule';
  const member = crewById(crewId);
  // Comes before the question of a phone: whoever has left is named as such, linked or not. An id
  // that matches no member ends up with the hint about a missing connection.
  if (member?.removedAt) hint = hasLeft(crewId);
  else if (crewId) {
    hint =
      member && hasPhone(member)
        ? 'It goes to their phone the moment you save'
        : 'Their phone isn’t connected yet — it’ll send when it is';
  }
  const name = crewId ? crewLabel(crewId) : 'Me';
  _rpSyncBtn('j-who-btn', 'j-who-main', 'j-who-sub', name, hint, crewId !== '');
}

function hasLeft(crewId: string): string {
  return `${crewLabel(crewId)} has left the crew — pick somebody else`;
}

/** The row of the job's screen; an account without crew has none. */
export function jobWhoRow(job: Job): Paintable {
  if (!crewGateVisible()) return nothing;
  const { id, assignedTo } = job;
  // Worked out anew with each painting, because it depends on the time since sending.
  const chip = _jobDeliveryChip(job);
  return detailRow(
    'Who',
    html`<button type="button" class="link job-who" @click=${() => openJobAssignPicker(id)}>
        ${assignedTo ? crewLabel(assignedTo) : 'Me — tap to send to crew'}
      </button>
      ${chip ? html`<span class="hint">${chip}</span>` : nothing}`,
  );
}

/** Whether the phone has collected the job, as far as the rail has said, and whether there is one. */
function _jobDeliveryChip(job: Job): string {
  const { assignedTo, railSentSeq, railSentAt = 0 } = job;
  const member = crewById(assignedTo);
  // Only work still to do needs somebody who can receive it; a finished job skips these warnings.
  if (member && isToDo(job)) {
    if (member.removedAt) return hasLeft(member.id);
    if (!hasPhone(member)) return NO_PHONE;
  }
  const link = railConnById(member?.connectionId);
  // Silent where there is nothing to report: no link, nothing sent yet, or a job that is closed
  // for this phone.
  if (!link || !railSentSeq || phoneHas(job, link.connection_id) === CLOSED) return '';
  // The phone reports the highest number it has reached. A job sent as 12 counts as collected from
  // 12 upwards; at 11, or with no report, it is still under way.
  if ((link.peerSeq ?? 0) >= railSentSeq) return '✓ On their phone';
  const waited = Date.now() - railSentAt;
  if (waited < COLLECTED_WITHIN_MS) {
    return 'Sent — their phone picks it up within about 30 seconds';
  }
  // Rounded to whole minutes: 2 min 20 s reads as 2, and 2 min 40 s as 3. Less than 2 can't
  // appear, as the branch above takes those.
  return `⚠ Sent ${Math.round(waited / 60_000)} min ago and their phone hasn't collected it — is their app installed and this the right crew member?`;
}
