const WINDOW_MS = 10 * 60_000;
const MOST_OF_ONE_CALLER = 10;
/** Whoever guesses may have many addresses, and six digits are soon found from enough of them. */
const MOST_OF_ALL = 100;
/** Made-up accounts must not fill the memory. */
const MOST_KEPT = 10_000;

interface Try {
  /** What was guessed at: an account's address, or the codes. */
  what: string;
  caller: string;
  time: number;
}

/**
 * Slows down whoever guesses passwords, without keeping out those who know them. Every account's
 * address counts, also one without an account: the refusal must not tell them apart.
 */
export class PasswordGuesses {
  /** Oldest first. */
  private tries: Try[] = [];

  /** Counts a try; false when there were too many of late. */
  mayTry(what: string, caller: string): boolean {
    const now = Date.now();
    const recent = this.tries.findIndex(({ time }) => time > now - WINDOW_MS);
    this.tries.splice(0, recent < 0 ? this.tries.length : recent);
    const all = this.tries.filter((each) => each.what === what);
    const own = all.filter((each) => each.caller === caller);
    if (own.length >= MOST_OF_ONE_CALLER || all.length >= MOST_OF_ALL) return false;
    if (this.tries.push({ what, caller, time: now }) > MOST_KEPT) this.tries.shift();
    return true;
  }

  /** Takes back one try that was right: the wrong ones before it go on counting. */
  pardon(what: string, caller: string): void {
    const last = this.tries.findLastIndex((each) => each.what === what && each.caller === caller);
    if (last >= 0) this.tries.splice(last, 1);
  }

  forget(what: string): void {
    this.tries = this.tries.filter((each) => each.what !== what);
  }
}
