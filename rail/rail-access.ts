import { readAccessToken } from '../backend/auth/access-tokens';
import { businessOf } from '../backend/auth/businesses';
import { tokenHash } from '../backend/auth/secret-tokens';
import { signedIn } from '../backend/auth/sessions';
import { textOf } from '../backend/json-body';
import { Refusal } from '../backend/refusal';
import type { Rail, RailRequest } from './rail';

/** Who may do what: an end of a connection proves itself by its token, a person by their session. */

/** The business's end of a connection, or the one that accepted its invite. */
export type End = 'owner' | 'peer';

export interface Connection {
  id: string;
  business: string;
  kind: 'pm' | 'employee';
  slot: number | null;
  owner_name: string;
  peer_name: string;
  owner_token: string;
  peer_token: string;
  last_seq: number;
  owner_read: number;
  peer_read: number;
  revoked_at: Date | null;
}

/** Ends a request with a word that the app knows. */
export function refusal(status: number, reason: string, error = reason): Refusal {
  return new Refusal(status, { ok: false, reason, error });
}

/** The connection that a request names, and which end its token belongs to; also a revoked one. */
export async function connectionOf({
  rail,
  body,
}: RailRequest): Promise<{ connection: Connection; end: End }> {
  const [connection] = await rail.database.query<Connection>(
    'select * from connections where id = $1',
    [textOf(body.connection_id)],
  );
  const token = tokenHash(textOf(body.token));
  // Whoever guesses isn't told which of the two was wrong.
  if (token !== connection?.owner_token && token !== connection?.peer_token) {
    throw refusal(401, 'bad_token');
  }
  return { connection, end: token === connection.owner_token ? 'owner' : 'peer' };
}

/** The same for everything that only a live connection may do. */
export async function liveConnectionOf(
  request: RailRequest,
): Promise<{ connection: Connection; end: End }> {
  const found = await connectionOf(request);
  if (found.connection.revoked_at) throw refusal(403, 'revoked');
  if (found.end === 'peer') await noteKnown(request.rail, found.connection);
  return found;
}

async function noteKnown({ database }: Rail, { id }: Connection): Promise<void> {
  await database.query(
    'update connections set peer_known = true where id = $1 and not peer_known',
    [id],
  );
}

/**
 * The business that the person of an access token may add and remove people for. Supervisors' devices
 * hold its connections' tokens, so those alone don't tell.
 */
export async function managedBusiness({ backend }: Rail, accessToken: unknown): Promise<string> {
  const { query } = backend.database;
  const person = await readAccessToken(backend, textOf(accessToken))
    .then((claims) => signedIn(query, claims))
    .catch((failure: unknown) => {
      if (failure instanceof Refusal && failure.status < 500) {
        throw refusal(401, 'session_invalid');
      }
      throw failure;
    });
  const business = await businessOf(query, person.id, ['office']);
  if (!business) throw refusal(403, 'supervisor_refused', 'Only the owner or office can do this');
  return business;
}
