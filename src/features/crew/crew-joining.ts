/** How somebody gets onto the crew: a code that is read out, and what follows when their phone joins. */
import { crewFormatCode } from '#core/join-codes';
import type { RailInvite } from '#core/types';
import { wait } from '#core/waits';
import { change, find, seed } from '#data/records';
import type { RailLink } from '#features/rail/rail-connections';
import { railAskAbout, railCloseCode, railStartLink } from '#features/rail/rail-links';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { _screenStack, closeScreen, openScreen } from '#ui/screens';
import { _crewRekey, crewMoved } from './crew-leaving';
import { crewCanAdd, slotNumber } from './crew-roster';
import { openCrewSetup } from './crew-setup';

const STEPS = [
  html`Get them to <strong>download Kestravon</strong> on their own phone.`,
  'On the first screen they tap “Joining a crew?”.',
  'Read them these six numbers.',
];
/** Whoever works on something else isn't interrupted: the new member waits in My crew. */
const MAY_GIVE_WAY = ['m-crewadd', 'm-crew', 'm-set-team', 'm-settings'];
const ASK_AGAIN_MS = 2000;

/** The invite whose code is on show. */
let shown: RailInvite | null = null;
/** Counts the openings of the screen: a code may come after it was closed. */
let opening = 0;

export function addCrewScreen(): TemplateResult {
  return screen({
    id: 'm-crewadd',
    title: 'Add a crew member',
    body: html`<ol class="crew-steps">
        ${STEPS.map((step) => html`<li>${step}</li>`)}
      </ol>
      <div class="crew-code" id="crew-code" role="status"></div>
      <div class="crew-note" id="crew-code-note"></div>`,
    footer: html`<button type="button" class="btn" @click=${() => closeScreen('m-crewadd')}>
      Cancel
    </button>`,
    onClosed: crewCancelInvite,
  });
}

/** Asks for a code and shows it; with `replaces`, for the new phone of that member. */
export async function openAddEmployee(replaces?: string): Promise<void> {
  if (!crewCanAdd()) return;
  const own = ++opening;
  shown = null;
  paint('crew-code', html`<span class="soft">Getting a code…</span>`);
  paint('crew-code-note', nothing);
  openScreen('m-crewadd');
  const answer = await railStartLink('employee', replaces ? { replaces } : {});
  const invite = answer && 'jti' in answer ? answer : null;
  if (own !== opening) {
    if (invite) railCloseCode(invite.jti);
    return;
  }
  if (!invite?.code) {
    const reason = answer && 'reason' in answer ? ` (${answer.reason})` : '';
    paint(
      'crew-code',
      html`<p>Couldn't get a code${reason}.</p>
        <p class="soft">Check your signal and try again.</p>`,
    );
    return;
  }
  shown = invite;
  paint('crew-code', html`<strong>${crewFormatCode(invite.code)}</strong>`);
  paint(
    'crew-code-note',
    html`<p>Good for 15 minutes, and once only.</p>
      ${
        invite.employeeId
          ? html`<p class="soft">Crew slot ${slotNumber(invite.employeeId)}</p>`
          : nothing
      }`,
  );
  void watch(invite.jti);
}

/** Two people stand there and wait for it. */
async function watch(jti: string): Promise<void> {
  await wait(ASK_AGAIN_MS);
  if (shown?.jti !== jti) return;
  await railAskAbout(jti);
  void watch(jti);
}

/** The code on show dies with its screen, unless somebody has followed it. */
function crewCancelInvite(): void {
  opening++;
  if (shown?.jti) railCloseCode(shown.jti);
  shown = null;
}

/** Another device may have seen first that the phone has joined. */
export function refreshAddCrew(): void {
  if (shown && !find('railInvites', shown.id)) closeAdding();
}

function closeAdding(): void {
  shown = null;
  closeScreen('m-crewadd');
}

/** A phone has joined: as a new member, or as the new phone of one. */
export function crewOnLinked(link: RailLink, invite: RailInvite): void {
  const { kind, employeeId, connection_id: connectionId } = link;
  // A supervisor's device can't write all that follows: one of the owner's or the office's does it.
  if (kind !== 'employee' || !crewCanAdd()) return;
  const id = employeeId || connectionId;
  const isMoved = Boolean(employeeId) && _crewRekey(invite.replaces, id);
  // From the seed on, nothing that other devices write to the record meanwhile gets lost.
  seed('crew', { id, name: '', phone: '', vehicleId: '', joinedAt: Date.now() });
  change('crew', id, { connectionId, removedAt: null });
  const mayOpen = _screenStack.every((open) => MAY_GIVE_WAY.includes(open));
  if (shown?.jti === invite.jti) closeAdding();
  if (isMoved) crewMoved(id);
  else if (mayOpen) openCrewSetup(id, true);
}
