/** The crew as the business keeps it: in short in the settings, and whole on a screen of its own. */
import { counted, streetOf } from '#core/text';
import type { CrewMember } from '#core/types';
import { coachTeamRoster } from '#features/coach/coach-triggers';
import { vehById, vehLabel } from '#features/travel/vehicles';
import { guarded } from '#core/guard';
import { ICO } from '#ui/icons';
import { drawRecord } from '#ui/odd-records';
import {
  element,
  html,
  nothing,
  paint,
  type Paintable,
  repeat,
  type TemplateResult,
} from '#ui/paint';
import { emptyState, screen } from '#ui/parts';
import { openScreen } from '#ui/screens';
import { openAddEmployee } from './crew-joining';
import { crewPurge, crewPurgeVisible, crewRemove, crewReplacePhone } from './crew-leaving';
import { messageButton } from './crew-messages';
import {
  _crewAgo,
  _crewInitial,
  _crewJoined,
  crewCanAdd,
  crewLabel,
  crewList,
  crewPast,
  hasPhone,
} from './crew-roster';
import { openCrewSetup } from './crew-setup';

export function crewBox(): TemplateResult {
  return html`<section>
    <div class="section-head" id="crew-head"><h2>My crew</h2></div>
    <div id="crew-settings"></div>
  </section>`;
}

/** The crew in short, in the Team section of the settings. */
export function renderMyCrew(): void {
  const members = crewList();
  const isShown = members.length > 0 || crewCanAdd();
  element('crew-head').hidden = !isShown;
  paint('crew-settings', isShown ? summary(members) : nothing);
}

function summary(members: readonly CrewMember[]): TemplateResult {
  const count = members.length;
  return html`<div class="panel team-box">
    <strong> ${count ? counted(count, 'crew member') : 'Nobody on the crew yet'} </strong>
    <p class="soft">
      ${
        members.map(({ id }) => crewLabel(id)).join(' · ') ||
        'Add someone and they scan one code — they type nothing.'
      }
    </p>
    <div class="row">
      ${
        count
          ? html`<button type="button" class="btn" @click=${openMyCrew}>Manage crew</button>`
          : nothing
      }
      ${crewCanAdd() ? addButton(count ? '' : 'gold') : nothing}
    </div>
  </div>`;
}

function addButton(look: string): TemplateResult {
  return html`<button type="button" class="btn ${look}" @click=${() => void openAddEmployee()}>
    Add a crew member
  </button>`;
}

export function myCrewScreen(): TemplateResult {
  return screen({
    id: 'm-crew',
    title: 'My crew',
    body: html`<div id="crew-roster"></div>`,
    footer: html`<div id="crew-add">${addButton('gold')}</div>`,
  });
}

function openMyCrew(): void {
  renderCrewRoster();
  openScreen('m-crew');
  guarded('hint of the crew', coachTeamRoster);
}

export function renderCrewRoster(): void {
  const [members, past] = [crewList(), crewPast()];
  element('crew-add').parentElement!.hidden = !crewCanAdd();
  paint(
    'crew-roster',
    html`${
      members.length
        ? rows(members)
        : emptyState(
            'users',
            'Nobody on the crew yet.',
            '',
            html`<p>Tap <strong>Add a crew member</strong> and have them scan the code.</p>`,
          )
    }
    ${
      past.length
        ? html`<div class="section-head"><h2>Past crew</h2></div>
            <p class="soft crew-intro">
              Their jobs, trips and hours stay with your business. Their slot is never reused.
            </p>
            ${rows(past)}`
        : nothing
    }`,
  );
}

function rows(members: readonly CrewMember[]): TemplateResult {
  return html`<div class="cards crew-rows">
    ${repeat(
      members,
      ({ id }) => id,
      (member) => drawRecord(member, row),
    )}
  </div>`;
}

function row(member: CrewMember): TemplateResult {
  const { id, removedAt } = member;
  return html`<div class="card crew-row ${removedAt ? 'past' : ''}">
    <span class="crew-mark" aria-hidden="true">${_crewInitial(member)}</span>
    <span class="crew-who">
      <button type="button" class="cover card-title" @click=${() => openCrewSetup(id)}>
        ${crewLabel(id)}
      </button>
      <span class="card-line">${details(member).join(' · ') || 'Not set up yet'}</span>
    </span>
    ${removedAt ? nothing : ICO.next}
    <span class="crew-acts">${removedAt ? pastActions(id) : actions(member)}</span>
  </div>`;
}

function details(member: CrewMember): string[] {
  const { vehicleId, homeAddr, removedAt, lastSeen } = member;
  const vehicle = vehById(vehicleId);
  let phone = lastSeen ? _crewAgo(lastSeen) : '';
  if (!hasPhone(member)) phone = 'phone not connected';
  if (removedAt) phone = `left ${_crewJoined(removedAt)}`;
  return [vehicle ? vehLabel(vehicle) : '', streetOf(homeAddr), phone].filter(Boolean);
}

function actions(member: CrewMember): Paintable {
  const { id } = member;
  const name = crewLabel(id);
  return html`${messageButton(member)}
  ${
    crewCanAdd()
      ? html`<button
            type="button"
            class="btn small"
            aria-label="Replace phone of ${name}"
            @click=${() => void crewReplacePhone(id)}
          >
            Replace phone
          </button>
          <button
            type="button"
            class="btn small danger"
            aria-label="Remove ${name}"
            @click=${() => void crewRemove(id)}
          >
            Remove
          </button>`
      : nothing
  }`;
}

function pastActions(id: string): Paintable {
  if (!crewPurgeVisible()) return nothing;
  return html`<button type="button" class="btn small danger" @click=${() => void crewPurge(id)}>
    Purge
  </button>`;
}
