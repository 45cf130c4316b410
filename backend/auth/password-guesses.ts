const MOST = 10;
const WINDOW_MS = 10 * 60_000;
/** Made-up addresses must not fill the memory. */
const MOST_ADDRESSES = 10_000;

/**
 * Slows down whoever guesses passwords. Every address counts, also one without an account: the
 * refusal must not tell them apart.
 */
export class PasswordGuesses {
  private readonly tries = new Map<string, number[]>();

  /** Counts a try; false when there were too many of late. Right ones are forgotten afterwards. */
  mayTry(address: string): boolean {
    const since = Date.now() - WINDOW_MS;
    const recent = (this.tries.get(address) ?? []).filter((time) => time > since);
    if (recent.length >= MOST) return false;
    // At the end again: the address that was quiet for longest goes first.
    this.tries.delete(address);
    this.tries.set(address, [...recent, Date.now()]);
    if (this.tries.size > MOST_ADDRESSES) this.tries.delete(this.tries.keys().next().value!);
    return true;
  }

  /** Takes back one try that was right: the wrong ones before it go on counting. */
  pardon(address: string): void {
    this.tries.get(address)?.pop();
  }

  forget(address: string): void {
    this.tries.delete(address);
  }
}
