/**
 * Requests that take effect outside and must do so once: mails, drafts for the accounting service. When a
 * connection breaks nobody knows whether the backend has got them, and the browser may repeat them by itself.
 * So each has an id, by which the backend knows a repeat. It's kept on the device until an answer has come, and
 * whoever sends the same thing again before that sends it under the same id.
 *
 * A paper's id follows from what it says: a colleague who sends the same one without having heard of it repeats
 * it, too.
 */
import { DAY_MS } from '#core/days';
import { freshId } from '#core/records';
import { hashOf, parseList } from '#core/text';
import { wait } from '#core/waits';
import { HUNG_MS } from './patient-request';
import { sbUser, uidKey } from './session';
import { readText, writeText } from './storage';

interface Unanswered {
  readonly id: string;
  /** The short form of what it says. */
  readonly as: number;
  readonly at: number;
}

interface Answer {
  readonly ok: boolean;
  readonly status: number;
  readonly reply: unknown;
}

/** Signal that has gone is often back within seconds. */
const PAUSES_MS = [1000, 4000, 10_000];
/** The backend keeps the ids for as long. */
const KEPT_MS = DAY_MS;
/** Nobody can tell what has become of it: whoever tries again wants it sent. */
const UNKNOWN = 504;
/** Whoever is turned back at the door hears nothing of an earlier try. */
const TURNED_BACK = [401, 503];

/**
 * Sends what says this, and answers what the backend has. 'No connection': it surely hasn't left the device.
 * 'Cut off': it may have arrived, and sending it again is safe.
 */
export async function sendOnce(
  says: readonly unknown[],
  send: (id: string, signal: AbortSignal) => Promise<Response>,
  /** The document that it brings. */
  paper = '',
): Promise<Answer | 'No connection' | 'Cut off'> {
  const person = sbUser();
  const { id, isRepeat, keep } = keepId(hashOf(JSON.stringify(says)), paper);
  let mayHaveArrived = isRepeat;
  for (const pause of [...PAUSES_MS, 0]) {
    const isOffline = globalThis.navigator?.onLine === false;
    try {
      const response = await send(id, AbortSignal.timeout(HUNG_MS));
      const { ok, status } = response;
      // The answer may be cut off in the middle, or be the sign-in page of a public network.
      const reply: unknown = await response.json();
      if (!mayHaveArrived || !TURNED_BACK.includes(status)) {
        keep(paper && status === UNKNOWN ? freshId('send_') : '');
        return { ok, status, reply };
      }
    } catch (failure) {
      if (isOffline && !mayHaveArrived) {
        keep('');
        return 'No connection';
      }
      mayHaveArrived = true;
      if (failure instanceof Error && failure.name === 'TimeoutError') break;
    }
    if (pause) await wait(pause);
    // Whoever signs in meanwhile must not send what the person before them asked for.
    if (sbUser() !== person) break;
  }
  return 'Cut off';
}

/**
 * The id under which this was sent before without an answer, or a new one; and how to keep another one in its
 * place, or none.
 */
function keepId(
  as: number,
  paper: string,
): { id: string; isRepeat: boolean; keep: (next: string) => void } {
  const key = uidKey('quorvel_unanswered');
  const unanswered = () =>
    parseList<Unanswered>(readText(key)).filter(({ at }) => at > Date.now() - KEPT_MS);
  const earlier = unanswered().find((sent) => sent.as === as);
  const id = earlier?.id ?? (paper ? `${paper}_${as}` : freshId('send_'));
  const keep = (next: string) => {
    const others = unanswered().filter((sent) => sent.as !== as);
    const kept = next ? [...others, { id: next, as, at: Date.now() }] : others;
    writeText(key, JSON.stringify(kept));
  };
  if (!earlier) keep(id);
  return { id, isRepeat: earlier !== undefined, keep };
}
