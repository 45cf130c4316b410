/** The other side of an invitation: somebody is asked into another business, and answers. */
import { sbFetch, sbRefreshToken } from '#data/backend-client';
import { isEmployeeDevice } from '#data/roles';
import { sbUser } from '#data/session';
import { drainOutbox } from '#data/uploads';
import { SETTINGS } from '#platform/build-settings';
import { toast } from '#ui/message-bar';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, openM } from '#ui/screens';
import { callMembers, refusal } from './members-service';

const SEND_LIMIT_MS = 4000;

export interface Invitation {
  owner_uid: string;
  owner_email?: string;
  role?: string;
}

/** The owner whose invitation is on show. */
let _peoplePendingOwner: string | null = null;

export function invitationModal(): TemplateResult {
  // Closed in passing (a tap beside it, Back) it comes again; only its cross says no.
  const onClick = (event: Event) => {
    if ((event.target as Element).closest('[aria-label="Close"]')) peopleDecline();
  };
  return html`<div @click=${onClick}>
    ${modal({
      id: 'm-supinvite',
      title: 'Supervisor invite',
      body: html`<div id="supinvite-offer"></div>
        <p class="hint">Not expecting this? Decline — nothing happens and nobody is told.</p>`,
      footer: html`<button type="button" class="btn" @click=${peopleDecline}>Decline</button>
        <button type="button" class="btn gold" id="supinvite-accept" @click=${peopleAccept}>
          Accept
        </button>`,
    })}
  </div>`;
}

/** Looks for an invitation and shows it; false when it couldn't look. */
export async function peopleCheckInvite(): Promise<boolean> {
  const person = sbUser();
  if (!person || isEmployeeDevice()) return false;
  const memberships = await membershipsOf(person);
  if (!memberships || sbUser() !== person) return false;
  if (!memberships.some(({ status }) => status === 'pending')) return true;
  const [invitation] = await waitingInvitations();
  if (invitation && sbUser() === person) show(invitation);
  return true;
}

/** The one with which a business that this person had to leave lets them in again. */
export async function invitationFrom(owner: string): Promise<Invitation | undefined> {
  return (await waitingInvitations()).find(({ owner_uid }) => owner_uid === owner);
}

async function waitingInvitations(): Promise<Invitation[]> {
  const { pending } = (await callMembers({ action: 'pending' })) ?? {};
  return Array.isArray(pending) ? (pending as Invitation[]) : [];
}

async function membershipsOf(person: string): Promise<{ status?: string }[] | null> {
  const address =
    `${SETTINGS.SB_URL}/rest/v1/business_members?select=owner_uid,status` +
    `&member_uid=eq.${encodeURIComponent(person)}&status=in.(pending,live)`;
  try {
    const response = await sbFetch(address, { headers: { Accept: 'application/json' } });
    return response.ok ? ((await response.json()) as { status?: string }[]) : null;
  } catch {
    return null;
  }
}

function show({ owner_uid, owner_email, role }: Invitation): void {
  _peoplePendingOwner = owner_uid;
  paint(
    'supinvite-offer',
    html`<p><strong>${owner_email || 'A business'}</strong></p>
      <p>
        ${
          role === 'office'
            ? html`has invited you to work in their business as <strong>office</strong> — full
                access from this login, including settings and bank details. Every change you make
                carries your name.`
            : html`has invited you to be a <strong>supervisor</strong> for their business — quoting
                and invoicing on their behalf, from this login.`
        }
      </p>`,
  );
  showAccepting(false);
  openM('m-supinvite');
}

function showAccepting(isOn: boolean): void {
  paint('supinvite-accept', isOn ? 'Accepting…' : 'Accept');
  element('supinvite-accept').classList.toggle('busy', isOn);
}

async function peopleAccept(): Promise<void> {
  const owner = _peoplePendingOwner;
  if (!owner || element('supinvite-accept').classList.contains('busy')) return;
  showAccepting(true);
  // Afterwards this login can't send what still waits for the business that it leaves.
  await drainOutbox(SEND_LIMIT_MS);
  const isAccepted = await joinBusiness(owner);
  showAccepting(false);
  if (!isAccepted) return;
  _peoplePendingOwner = null;
  closeM('m-supinvite');
}

/** Accepts and changes over to the business, after `settle`; says why when it can't. */
export async function joinBusiness(owner: string, settle = (): void => {}): Promise<boolean> {
  const answer = await callMembers({ action: 'accept', owner_uid: owner });
  if (!answer?.live) {
    toast(refusal(answer, 'Couldn’t accept — try again', 'try again'));
    return false;
  }
  settle();
  // Only a new token says whose business it is; opening the app anew changes over to it.
  await sbRefreshToken();
  toast('Access accepted ✓');
  location.reload();
  return true;
}

/** Nothing waits for the answer: an invitation that nobody accepts gives no access. */
function peopleDecline(): void {
  if (_peoplePendingOwner) {
    void callMembers({ action: 'decline', owner_uid: _peoplePendingOwner });
  }
  _peoplePendingOwner = null;
  closeM('m-supinvite');
}
