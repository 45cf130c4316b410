import { sbRefreshToken } from '#data/backend-client';
import { SB_SESSION } from '#data/session';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { railCall, type RailAnswer } from './rail-call';
import {
  _railIsEmpConn,
  railConnById,
  railPmConn,
  railRemoveConn,
  type RailLink,
} from './rail-connections';
import { cancelInvite, railPending } from './rail-invites';
import { railPullConn } from './rail-pull';
import { railFlushOutbox } from './rail-push';

/** Ending connections: nothing that the other end had sent by then is lost. */

const STILL_LINKED =
  "Couldn't remove them — they are still connected. Try again when you have signal.";
const REFUSALS = new Map([
  ['supervisor_refused', 'Only the business owner or office can remove crew'],
  ['not_live_office', 'Only the business owner or office can remove crew'],
]);

/**
 * Ends a connection on the rail and then here. False when it goes on, which the message bar tells, and
 * for one that this device doesn't hold.
 */
export async function railRevokeConn(id: string): Promise<boolean> {
  const link = railConnById(id);
  if (!link) return false;
  // Afterwards nobody can read what is still on its way.
  if (!_railIsEmpConn(id)) {
    const { ended } = await railPullConn(link);
    if (ended === 'broken') return refuse(STILL_LINKED);
  }
  const answer = await revokeAsPerson(link).catch(() => null);
  if (answer?.status !== 200 || !answer.body?.ok) {
    return refuse(REFUSALS.get(answer?.body?.reason ?? '') ?? STILL_LINKED);
  }
  // What was sent in the last moment can still be read; without signal the next sweep does it.
  const isRead = _railIsEmpConn(id) || (await railPullConn(link)).ended !== 'broken';
  if (isRead || link.kind === 'pm') railRemoveConn(id);
  return true;
}

function refuse(message: string): false {
  toast(message);
  return false;
}

/** Tells the rail who asks: a supervisor's device holds the token, too. */
export async function revokeAsPerson(
  link: Pick<RailLink, 'connection_id' | 'token'>,
): Promise<RailAnswer> {
  const revoke = () =>
    railCall('revoke-connection', {
      connection_id: link.connection_id,
      token: link.token,
      ...(SB_SESSION && { access_token: SB_SESSION.access_token }),
    });
  const answer = await revoke();
  if (answer.body?.reason !== 'session_invalid') return answer;
  await sbRefreshToken();
  return revoke().catch(() => answer);
}

/** Ends the link to the property manager, who hears of it with the next work order. */
export async function railUnlink(): Promise<void> {
  const question = 'Unlink from your PM? Jobs already received stay on your schedule.';
  if (!(await ask(question))) return;
  // An invoice may still wait for them.
  await railFlushOutbox();
  const link = railPmConn();
  if (link && !(await railRevokeConn(link.connection_id))) return;
  const invite = railPending();
  if (invite) cancelInvite(invite.jti);
  toast('Unlinked from your PM');
}
