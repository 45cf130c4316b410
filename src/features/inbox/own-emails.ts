import { folded } from '#core/text';
import { BIZ } from '#data/business';
import { SB_SESSION } from '#data/session';
import { teamAddresses } from '#features/team/team-addresses';

/** The addresses of the business and everybody in it: mail that carries them came through here. */
export function _myOwnEmails(): string[] {
  const forwarding = Array.isArray(BIZ.fwdEmails) ? BIZ.fwdEmails : [];
  return [SB_SESSION?.user?.email, BIZ.email, ...forwarding, ...teamAddresses()]
    .map(folded)
    .filter((address) => address.indexOf('@') > 0);
}
