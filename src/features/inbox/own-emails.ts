import { folded } from '#core/text';
import { BIZ } from '#data/business';
import { SB_SESSION } from '#data/session';

/** The addresses of the person and the business: mail that carries them came through here. */
export function _myOwnEmails(): string[] {
  const forwarding = Array.isArray(BIZ.fwdEmails) ? BIZ.fwdEmails : [];
  return [SB_SESSION?.user?.email, BIZ.email, ...forwarding]
    .map(folded)
    .filter((address) => address.indexOf('@') > 0);
}
