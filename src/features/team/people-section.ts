/** The owner's list of the people who work in the business from logins of their own. */
import { sbPullAll } from '#data/sync';
import { renderSettingsBy } from '#features/settings/settings-section';
import { ask } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import {
  control,
  element,
  html,
  nothing,
  paint,
  type Paintable,
  repeat,
  type TemplateResult,
} from '#ui/paint';
import { callMembers, refusal } from './members-service';
import { peopleCanManage, peopleRefresh, storedRoster, type TeamMember } from './roster';

type Role = 'office' | 'supervisor';

const ROLES: readonly (readonly [Role, string])[] = [
  ['supervisor', 'Supervisor'],
  ['office', 'Office'],
];

const BLURBS: Readonly<Record<Role, string>> = {
  office:
    'Office: everything you can do, including Settings and bank details. Their name goes on every change and you can remove them in one tap.',
  supervisor:
    'Supervisor: quotes, invoices, clients, jobs and crew messages. No Settings, no Income totals, cannot add crew.',
};

/** What the next invitation is for: the narrower role until somebody picks the other. */
let _peopleInviteRole: Role = 'supervisor';
let isInviting = false;
/** The last time that the list was asked for in vain; it's told only where there is none. */
let hasFailed = false;

export function peopleBox(): TemplateResult {
  return html`<section>
    <div class="section-head" id="people-head"><h2>People</h2></div>
    <div id="people-settings"></div>
  </section>`;
}

export function renderPeople(): void {
  const canManage = peopleCanManage();
  element('people-head').hidden = !canManage;
  paint('people-settings', canManage ? html`${people()} ${inviteForm()}` : nothing);
}

function people(): Paintable {
  const roster = storedRoster();
  if (!roster) {
    return html`<p class="soft" role="status">
      ${hasFailed ? 'Couldn’t load who has access — check your signal' : 'Checking…'}
    </p>`;
  }
  if (!roster.length) {
    return html`<p class="soft">
      Nobody else has access. Invite a supervisor and they can quote and invoice for the business
      from their own login — no Income totals, no expenses, no settings.
    </p>`;
  }
  return html`<div class="cards team-rows">
    ${repeat(roster, (member) => member.member_uid, memberRow)}
  </div>`;
}

function memberRow({ member_uid, email, display_name, role, status }: TeamMember): TemplateResult {
  const name = display_name || email || member_uid;
  const access = status === 'live' ? 'Has access' : 'Invited — waiting for them to accept';
  return html`<div class="card">
    <span class="card-title">
      ${name} <span class="badge">${role === 'office' ? 'Office' : 'Supervisor'}</span>
    </span>
    <span class="card-line">${display_name && email ? `${email} · ` : ''}${access}</span>
    <span class="card-side">
      <button
        type="button"
        class="btn small danger"
        aria-label="Remove ${name}"
        @click=${() => void peopleRemove(member_uid)}
      >
        Remove
      </button>
    </span>
  </div>`;
}

function inviteForm(): TemplateResult {
  return html`<form class="panel team-box" novalidate @submit=${submitInvite}>
    <p>Invite someone to work in your business from their own login.</p>
    <div class="segments" role="group" aria-label="Role">
      ${ROLES.map(
        ([role, label]) =>
          html`<button
            type="button"
            class=${role === _peopleInviteRole ? 'active' : ''}
            aria-pressed=${role === _peopleInviteRole}
            @click=${() => peopleSetInviteRole(role)}
          >
            ${label}
          </button>`,
      )}
    </div>
    <p class="hint">${_peopleRoleBlurb()}</p>
    <label class="field">
      <span class="label">Name</span>
      <input
        id="people-invite-name"
        autocomplete="off"
        placeholder="Their name (optional) — Priya"
      />
    </label>
    <label class="field">
      <span class="label">Email</span>
      <input
        id="people-invite-email"
        type="email"
        inputmode="email"
        autocomplete="off"
        placeholder="priya@example.com"
      />
    </label>
    <button type="submit" class="btn gold ${isInviting ? 'busy' : ''}" id="people-invite-btn">
      ${isInviting ? 'Inviting…' : 'Invite'}
    </button>
    <p class="hint">To change someone’s role, remove them and invite them again.</p>
  </form>`;
}

function _peopleRoleBlurb(): string {
  return BLURBS[_peopleInviteRole];
}

function peopleSetInviteRole(role: string): void {
  _peopleInviteRole = role === 'office' ? 'office' : 'supervisor';
  renderPeople();
}

/** The names of the list stand on the settings, too. */
export function rosterAnswered(hasCome: boolean): void {
  hasFailed = !hasCome;
  renderSettingsBy();
  renderPeople();
}

function submitInvite(event: Event): void {
  event.preventDefault();
  void peopleInvite();
}

async function peopleInvite(): Promise<void> {
  if (isInviting) return;
  const email = control('people-invite-email').value.trim();
  if (email.indexOf('@') < 1) {
    toast('Enter their email address');
    flashField('people-invite-email');
    return;
  }
  const display_name = control('people-invite-name').value.trim();
  isInviting = true;
  renderPeople();
  const answer = await callMembers({
    action: 'invite',
    email,
    role: _peopleInviteRole,
    display_name,
  });
  isInviting = false;
  renderPeople();
  if (!answer?.invited) {
    toast(refusal(answer, 'Couldn’t send the invite — try again', 'invite not sent'));
    return;
  }
  control('people-invite-email').value = '';
  control('people-invite-name').value = '';
  toast('Invited ✓ They accept inside their own Kestravon app');
  await peopleRefresh();
}

async function peopleRemove(memberId: string): Promise<void> {
  const question = 'Remove their access? This takes effect immediately.';
  if (!(await ask(question, { yes: 'Remove', danger: true }))) return;
  const answer = await callMembers({ action: 'revoke', member_uid: memberId });
  if (!answer?.ok) {
    toast(refusal(answer, 'Couldn’t remove — try again', 'nothing changed'));
    return;
  }
  toast('Access removed ✓');
  // The business's tokens for the rail have changed.
  sbPullAll();
  await peopleRefresh();
}
