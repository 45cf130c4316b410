import { setTimeout as pause } from 'node:timers/promises';
import type { Backend } from '../backend';
import { Refusal } from '../refusal';
import { deliverMail } from './mail-delivery';
import type { Mail } from './mailbox';

const LOOK_AGAIN_MS = 250;

/** Longer than a mail server is waited for. After that the delivery has ended with the process that made it. */
const BUSY = '2 minutes';

/**
 * Delivers a mail once, however often a device asks under the same id because it has lost the answer: a
 * repeat waits for the delivery that is under way, and after a refusal it tries anew. Where nobody can tell
 * whether the mail has gone out, it's told so and not sent again.
 */
export async function mailOnce(
  backend: Backend,
  business: string,
  id: string,
  mail: Mail,
): Promise<void> {
  const { query } = backend.database;
  await query(
    `delete from vlm_sent_mails where user_id = $1 and begun_at < now() - interval '1 day'`,
    [business],
  );
  for (;;) {
    const begun = await query(
      `insert into vlm_sent_mails (user_id, mail_id, busy_until) values ($1, $2, now() + $3::interval)
       on conflict do nothing returning mail_id`,
      [business, id, BUSY],
    );
    if (begun.length > 0) break;
    const [earlier] = await query<{ isSent: boolean; isBusy: boolean }>(
      `select is_sent as "isSent", busy_until > now() as "isBusy"
       from vlm_sent_mails where user_id = $1 and mail_id = $2`,
      [business, id],
    );
    if (earlier?.isSent) return;
    if (earlier && !earlier.isBusy) {
      throw new Refusal(504, { error: 'Nobody can tell whether the mail has gone out.' });
    }
    await pause(LOOK_AGAIN_MS);
  }
  let end = 'update vlm_sent_mails set is_sent = true';
  try {
    await deliverMail(backend, mail);
  } catch (failure) {
    const isUnsure = failure instanceof Refusal && failure.status === 504;
    end = isUnsure ? 'update vlm_sent_mails set busy_until = now()' : 'delete from vlm_sent_mails';
    throw failure;
  } finally {
    // What has become of the mail is so whether or not it can be noted.
    await query(`${end} where user_id = $1 and mail_id = $2`, [business, id]).catch(
      (failure: unknown) => console.error('The end of a mail couldn’t be noted', failure),
    );
  }
}
