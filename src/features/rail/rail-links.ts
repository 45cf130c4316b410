import { guarded } from '#core/guard';
import type { RailInvite } from '#core/types';
import { sbRefreshToken } from '#data/backend-client';
import { amend, change } from '#data/records';
import { isEmployeeDevice } from '#data/roles';
import { SB_SESSION } from '#data/session';
import { _settingsFlat } from '#data/settings-store';
import { plugin } from '#platform/browser-adapter';
import { SETTINGS } from '#platform/build-settings';
import { copyText } from '#ui/copy-text';
import { toast } from '#ui/message-bar';
import { railCall, type RailAnswer } from './rail-call';
import {
  type LinkKind,
  railAddConn,
  railConnById,
  type RailLink,
  railRemoveConn,
} from './rail-connections';
import {
  cancelInvite,
  type Invite,
  isLongExpired,
  railAddPending,
  railPending,
  railPendingsAll,
  railRemovePending,
  railWatched,
} from './rail-invites';
import { railPull } from './rail-pull';
import { revokeAsPerson } from './rail-revoke';

/**
 * From an invite to a connection. The other side opens a link or types a code; this side learns of it
 * by asking, on whichever device of the business asks first.
 */

export const railLinkHooks = {
  /** An invite was accepted, and its connection stored. */
  linked: (link: RailLink, invite: RailInvite): void => void [link, invite],
};

interface IssuedLink {
  tok: string;
  jti: string;
  link_token: string;
  exp: number;
  employee_id: string;
  fulfiller_id: string;
  code: string;
  code_expires_at: string;
}

interface ResolvedLink {
  connection_id: string;
  kind: LinkKind;
  counterparty: { name?: string };
  employee_id: string;
  fulfiller_id: string;
}

const ASK_AGAIN_MS = 15_000;
const WATCH_MS = 60_000;

let timer: ReturnType<typeof setTimeout> | undefined;

/** Asks the rail for a link. Answers the stored invite, why it was refused, or null. */
export async function railStartLink(
  kind: LinkKind = 'pm',
  { replaces }: Pick<RailInvite, 'replaces'> = {},
): Promise<Invite | { reason: string } | null> {
  const isCrew = kind === 'employee';
  if (!SB_SESSION?.access_token) {
    toast(isCrew ? 'Log in first to add crew' : 'Log in first to link with a PM');
    return null;
  }
  let answer: RailAnswer<IssuedLink>;
  try {
    answer = await issueLink(kind);
    if (answer.body?.reason === 'session_invalid' && (await sbRefreshToken())) {
      answer = await issueLink(kind);
    }
  } catch {
    toast("Couldn't reach the rail — check your signal");
    return null;
  }
  const { status, body } = answer;
  if (status !== 200 || !body?.ok || !body.jti || !body.tok) {
    toast(body?.error || "Couldn't create the link");
    return { reason: body?.reason || `server_${status}` };
  }
  const invite: Invite = {
    id: body.jti,
    jti: body.jti,
    tok: body.tok,
    link_token: body.link_token,
    exp: body.exp,
    kind,
    employeeId: body.employee_id || body.fulfiller_id || '',
    code: body.code || '',
    codeExp: body.code_expires_at || '',
    ...(replaces && { replaces }),
  };
  railAddPending(invite);
  void railPollLink();
  return invite;
}

/** The business introduces itself: the other end shows who invites it. */
async function issueLink(kind: LinkKind): Promise<RailAnswer<IssuedLink>> {
  const { name, trade, handle, phone, email, homeAddr } = _settingsFlat();
  const profile = { name, trade, handle, phone, email, address: homeAddr };
  const texts = Object.entries(profile).map(([field, value]) => [field, value ?? '']);
  return railCall<IssuedLink>('issue-link', {
    access_token: SB_SESSION?.access_token ?? '',
    ...Object.fromEntries(texts),
    ...(kind === 'employee' && { kind }),
  });
}

/** Asks once about every invite. Answers how many have become connections. */
export async function railPollLink(): Promise<number> {
  // The invites that lie on a crew phone are of a business that it doesn't work for as its owner.
  if (isEmployeeDevice()) return 0;
  let linked = 0;
  for (const { jti } of railWatched()) if (await railAskAbout(jti)) linked++;
  keepAsking();
  return linked;
}

/** Asks about one invite; true when it has just become a connection. */
export async function railAskAbout(jti: string): Promise<boolean> {
  const invite = railWatched().find((held) => held.jti === jti);
  if (!invite) return false;
  // Nobody can follow it after that, unless somebody already has.
  const question = { jti, token: invite.tok, ...(invite.closed && { take_back: true }) };
  // Without signal it's asked about with the next pass.
  const answer = await railCall<ResolvedLink>('resolve-connection', question).catch(() => null);
  if (!answer) return false;
  const { status, body } = answer;
  if (status === 200 && body?.ok && body.connection_id) return settle(invite, body);
  const isGone = status === 404 || status === 410;
  if (isGone && isLongExpired(invite)) railRemovePending(jti);
  // As it was when the rail was asked: a question from before the code was closed says nothing.
  if (status === 200 && body?.ok === false && invite.closed) {
    // Another device may have heard since that somebody has followed it.
    amend('railInvites', jti, { cancelled: true });
  }
  return false;
}

/** Makes the connection of an accepted invite, or ends it when the invite had been taken back. */
async function settle(invite: Invite, resolved: Partial<ResolvedLink>): Promise<boolean> {
  const { jti, tok: token, employeeId } = invite;
  const { connection_id = '', counterparty, employee_id, fulfiller_id } = resolved;
  // While the rail was asked, somebody may have cancelled it, or another device completed it.
  const current = railWatched().find((held) => held.jti === jti);
  if (!current) return false;
  if (current.cancelled) {
    const answer = await revokeAsPerson({ connection_id, token }).catch(() => null);
    if (answer?.status !== 200 || !answer.body?.ok) return false;
    // Another device may have taken it for a new connection meanwhile.
    railRemoveConn(connection_id);
    railRemovePending(jti);
    return false;
  }
  const kind = resolved.kind || invite.kind || 'pm';
  const name = counterparty?.name || '';
  const isNew = !railConnById(connection_id);
  // The invite tells which end of the connection this device is, so it goes afterwards.
  railAddConn({
    connection_id,
    token,
    kind,
    name,
    employeeId: employee_id || fulfiller_id || employeeId || '',
    linked_at: Date.now(),
    jti,
  });
  railRemovePending(jti);
  const link = railConnById(connection_id);
  if (!link || !isNew) return false;
  if (kind === 'pm') toast(`Linked with ${name || 'your PM'}`);
  else toast(name ? `${name} joined your crew` : 'Crew member joined');
  guarded('new connection', () => railLinkHooks.linked(link, invite));
  guarded('first events', railPull);
  return true;
}

/** While somebody may follow an invite; one that was taken back can wait longer. */
function keepAsking(): void {
  clearTimeout(timer);
  const pause = railPendingsAll().length ? ASK_AGAIN_MS : WATCH_MS;
  if (railWatched().length) timer = setTimeout(railPollLink, pause);
}

/** Takes the property manager's link back. */
export function railCancelLink(): void {
  const invite = railPending();
  if (invite) cancelInvite(invite.jti);
}

/** Takes a code back that isn't on show any more, unless somebody has followed it. */
export function railCloseCode(jti: string): void {
  change('railInvites', jti, { closed: true });
  void railAskAbout(jti);
}

/** Where the property manager opens the link; '' when none is waiting. */
export function railLinkUrl(): string {
  const token = railPending()?.link_token;
  return token ? `${SETTINGS.PM_SITE_URL}?link=${encodeURIComponent(token)}` : '';
}

/** Shares the property manager's link, or copies it where nothing can be shared. */
export async function railCopyLink(): Promise<void> {
  const url = railLinkUrl();
  if (!url) return;
  const share = plugin('Share');
  if (share) {
    const title = 'Link with my property manager';
    await share
      .share({ title, dialogTitle: title, text: 'Link with me on Kestravon:', url })
      .catch(() => {});
    return;
  }
  await copyText(url, 'Link copied — send it to your PM').catch(() =>
    toast('Copy the link from the box above'),
  );
}
