/*
 * Paints the panel for the link to a property manager in one of three states: connected, waiting
 * for them to open the link, or not linked. `managerBox` gives only the frame with an empty
 * `rail-settings`, so it has to be on the page before `railRenderSettings` fills it. Which state
 * is shown is worked out anew with each painting, from the stored credentials and the pending
 * invitation; `isCreating` is the only state kept here.
 */
import { counted } from '#core/text';
import { lists } from '#data/lists';
import { SETTINGS } from '#platform/build-settings';
import { busyWhile } from '#ui/busy';
import { element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { railCreds, type RailLink } from './rail-connections';
import { railPending } from './rail-invites';
import { railCancelLink, railCopyLink, railLinkUrl, railStartLink } from './rail-links';
import { railPull } from './rail-pull';
import { railUnlink } from './rail-revoke';

/** The link to the property manager, in the Team section of the settings. */

let isCreating = false;

export function managerBox(): TemplateResult {
  return html`<section>
    <div class="section-head" id="rail-head"><h2>Property manager</h2></div>
    <div id="rail-settings"></div>
  </section>`;
}

export function railRenderSettings(): void {
  const isOn = SETTINGS.RAIL_PM_LINKING_ENABLED;
  // The heading lies outside the painted element, so it's hidden separately. With linking turned
  // off, painting `nothing` also clears a panel that was there before.
  element('rail-head').hidden = !isOn;
  paint('rail-settings', isOn ? state() : nothing);
}

function state(): TemplateResult {
  // Credentials come first: once connected, an invitation that is still pending no longer matters.
  const link = railCreds();
  if (link) return linked(link);
  return railPending() ? waitingForManager() : unlinked();
}

function linked({ name }: RailLink): TemplateResult {
  // Counts the jobs now in the list that carry a `railRepairId`, whichever manager sent them: of
  // five jobs with two such, it shows two.
  const count = lists.jobs.filter(({ railRepairId }) => railRepairId).length;
  const checkNow = ({ currentTarget }: Event) => busyWhile(currentTarget, railPull);
  return html`<div class="panel team-box">
    <div>
      <strong>Connected${name && ` to ${name}`}</strong>
      <p class="soft">${counted(count, 'work order')} received</p>
    </div>
    <div class="row">
      <button type="button" class="btn" @click=${checkNow}>Check now</button>
      <button type="button" class="btn danger" @click=${() => void railUnlink()}>Unlink</button>
    </div>
  </div>`;
}

function waitingForManager(): TemplateResult {
  return html`<div class="panel team-box">
    <div>
      <strong>Waiting for your PM…</strong>
      <p>
        Send this link to your property manager. When they open it, you'll be connected
        automatically.
      </p>
    </div>
    <p class="rail-link">${railLinkUrl()}</p>
    <div class="row">
      <button type="button" class="btn gold" @click=${() => void railCopyLink()}>Send link</button>
      <button type="button" class="btn" @click=${() => railCancelLink()}>Cancel</button>
    </div>
  </div>`;
}

function unlinked(): TemplateResult {
  return html`<div class="panel team-box">
    <p>
      Link with a property manager to get their work orders straight on your schedule, and send job
      updates back automatically.
    </p>
    <button type="button" class="btn gold wide ${isCreating ? 'busy' : ''}" @click=${startLink}>
      ${isCreating ? 'Creating link…' : 'Link with PM'}
    </button>
  </div>`;
}

async function startLink(): Promise<void> {
  // Set before the first painting, so that the button shows its busy state while the link is made.
  // The `finally` resets it on failure, too, and paints again: the waiting panel if an invitation
  // is pending by then, otherwise the button as it was.
  isCreating = true;
  railRenderSettings();
  try {
    await railStartLink('pm');
  } finally {
    isCreating = false;
    railRenderSettings();
  }
}
