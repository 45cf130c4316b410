import { guarded } from '#core/guard';
import { spaced } from '#core/text';
import { wait } from '#core/waits';
import type { Listener, SpeechRecogniser } from '#platform/phone-plugins';
import { micAcquire, micRelease } from './microphone-lease';
import { _voiceWordsOf } from './voice-answers';
import { _dbg } from './voice-log';
import { _srPlugin, _srStopSafe, _voiceEnsureSrPerm } from './voice-recogniser';
import { endOfTake } from './voice-session';
import { _voiceTtsStop } from './voice-speech';

/**
 * Hears a short spoken answer. Phones' recognisers stop by themselves, come up deaf or not at all:
 * they are started again until somebody has answered or the time is up.
 */

const DEFAULT_WINDOW_MS = 10_000;
const START_GRACE_MS = 4200;
const SILENT_MS = 2500;
const PROBE_MS = 600;
const RETRY_MS = 400;
/** Second thoughts come sooner: "yeah … nah". */
const PAUSE_MS = 700;
/** The last words can come right after the stop. */
const LAST_WORDS_MS = 60;
/** A start right after a stop can come up deaf. */
const RESTART_MS = 500;
const ANDROID_SETTLE_MS = 180;
const MOST_REBUILDS = 4;

interface ListenOptions<Verdict> {
  /** The microphone is live. */
  onLive?: () => void;
  /** Gets what has been heard, whenever there is more of it. */
  onHeard?: (heard: string) => void;
  /** What no later word could turn. Any other verdict waits a moment: “yeah … nah”. */
  final?: Verdict;
}

export interface Answer<Verdict> {
  /** Null when nothing was said that `judge` takes. */
  verdict: Verdict | null;
  heard: string;
}

/**
 * Gets what the recogniser has heard since it was last started, and all since the question: of two
 * words one may come before a stop, but noise before it belongs to no answer.
 */
type Judge<Verdict> = (heard: string, all: string) => Verdict | null | undefined | false;

let current: { end: () => void; ended: Promise<unknown> } | null = null;

/**
 * Listens for a short answer until `judge` takes it or the time is up; never fails. A plain false
 * doesn't end it: wrap a "no". It also ends with the take and with `stopListening`.
 */
export async function _voiceListenMatch<Verdict>(
  timeoutMs: number,
  judge: Judge<Verdict>,
  options: ListenOptions<Verdict> = {},
): Promise<Answer<Verdict>> {
  const end = endOfTake();
  // There is one microphone, and the phone lets go of it late.
  while (current) await stopListening();
  const recogniser = _srPlugin();
  if (!recogniser || end.aborted) return { verdict: null, heard: '' };

  const listening = new Listening(recogniser, timeoutMs || DEFAULT_WINDOW_MS, judge, options);
  const mine = { end: () => listening.finish(null), ended: listening.ended };
  current = mine;
  end.addEventListener('abort', mine.end);
  const answer = await listening.ended;
  end.removeEventListener('abort', mine.end);
  if (current === mine) current = null;
  return answer;
}

/** Ends the listening under way, and answers when the microphone is free. */
export async function stopListening(): Promise<void> {
  const listening = current;
  listening?.end();
  await listening?.ended;
  if (current === listening) current = null;
}

class Listening<Verdict> {
  readonly ended: Promise<Answer<Verdict>>;
  private resolve!: (answer: Answer<Verdict>) => void;
  private readonly owner = `listen-${Date.now()}`;
  private readonly microphone: Promise<unknown>;

  /** What the present session of the recogniser has heard so far, and the ended ones. */
  private heard = '';
  private before = '';

  private isFinished = false;
  private isLive = false;
  private sessions = 0;
  private rebuilds = 0;
  private isUp = false;
  private startedAt = 0;
  private lastEventAt = 0;
  private isProbing = false;
  private isRebuilding = false;

  private readonly listeners: Promise<Listener>[] = [];
  private readonly probe: ReturnType<typeof setInterval>;
  private deadline: ReturnType<typeof setTimeout>;
  private pause?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly recogniser: SpeechRecogniser,
    private readonly window: number,
    private readonly judge: Judge<Verdict>,
    private readonly options: ListenOptions<Verdict>,
  ) {
    log(`open window=${window}`);
    this.ended = new Promise((resolve) => (this.resolve = resolve));
    this.microphone = micAcquire(this.owner);
    this.deadline = this.endAfter(window + START_GRACE_MS);
    this.probe = setInterval(() => void this.look(), PROBE_MS);
    this.setUp().catch((failure: unknown) => {
      log(`set-up failed: ${String(failure)}`);
      this.finish(null);
    });
  }

  private endAfter(time: number): ReturnType<typeof setTimeout> {
    return setTimeout(() => {
      log('deadline');
      this.finish(this.judged());
    }, time);
  }

  private async setUp(): Promise<void> {
    this.listeners.push(
      this.recogniser.addListener('partialResults', ({ matches }) => this.hear(matches?.[0] ?? '')),
      this.recogniser.addListener('listeningState', ({ status }) => this.changeState(status)),
    );
    await Promise.all(this.listeners);
    await _voiceEnsureSrPerm();
    if (this.isFinished) return;
    _voiceTtsStop();
    if (globalThis.phoneBridge?.getPlatform?.() === 'android') await wait(ANDROID_SETTLE_MS);
    await this.start();
  }

  private async start(): Promise<void> {
    if (this.isFinished) return;
    const session = ++this.sessions;
    this.isUp = false;
    this.noteActivity();
    this.startedAt = Date.now();
    await this.microphone;
    if (this.isFinished) return;
    this.startedAt = Date.now();
    log(`start session ${session}`);
    try {
      await this.recogniser.start({
        language: 'en-AU',
        maxResults: 1,
        partialResults: true,
        popup: false,
      });
    } catch (failure) {
      log(`start failed: ${String(failure)}`);
      await wait(RETRY_MS);
      if (this.sessions === session) await this.start();
    }
  }

  private hear(text: string): void {
    if (this.isFinished) return;
    this.noteActivity();
    log(`partial "${text}"`);
    if (!text) return;
    // The recogniser says it once more when it has made up its mind.
    const isSame = wordsOf(text) === wordsOf(this.heard);
    this.heard = text;
    if (!isSame) this.weigh();
  }

  private weigh(): void {
    guarded('heard cue', () => this.options.onHeard?.(this.heard));
    clearTimeout(this.pause);
    const verdict = this.judged();
    if (verdict === null) return;
    if (verdict === this.options.final) this.finish(verdict);
    else this.pause = setTimeout(() => this.finish(verdict), PAUSE_MS);
  }

  private judged(): Verdict | null {
    const verdict =
      this.heard && guarded('judge the answer', () => this.judge(this.heard, this.all));
    return verdict || null;
  }

  private get all(): string {
    return spaced(this.before, this.heard);
  }

  private changeState(status: string | undefined): void {
    if (this.isFinished) return;
    this.noteActivity();
    log(`state ${status} after ${Date.now() - this.startedAt}ms`);
    if (status === 'started') this.comeUp();
    if (status === 'stopped') void this.goOn();
  }

  private comeUp(): void {
    if (!this.isUp && this.sessions === 1) {
      // The time to answer counts from when somebody can be heard.
      clearTimeout(this.deadline);
      this.deadline = this.endAfter(this.window);
    }
    this.isUp = true;
    if (this.isLive) return;
    this.isLive = true;
    guarded('live cue', () => this.options.onLive?.());
  }

  /** The recogniser has stopped by itself: on the tail of the read-back, or on noise. */
  private async goOn(): Promise<void> {
    const session = this.sessions;
    await wait(LAST_WORDS_MS);
    if (this.isFinished) return;
    const verdict = this.judged();
    if (verdict !== null) {
      this.finish(verdict);
      return;
    }
    this.before = this.all;
    this.heard = '';
    await wait(RESTART_MS);
    // Another start may have come first: there must never be two.
    if (this.sessions === session && !this.isRebuilding) await this.start();
  }

  private async look(): Promise<void> {
    if (this.isFinished || this.isProbing || this.isRebuilding) return;
    if (!this.recogniser.isListening) return;
    const now = Date.now();
    if (!this.isUp) {
      if (now - this.startedAt > START_GRACE_MS) await this.rebuild('never started');
      return;
    }
    if (now - this.lastEventAt <= SILENT_MS) return;
    this.isProbing = true;
    const answer = await this.recogniser.isListening().catch(() => null);
    this.isProbing = false;
    if (this.isFinished || !answer) return;
    if (answer.listening) {
      log('live but silent');
      this.noteActivity();
    } else {
      await this.rebuild('dead');
    }
  }

  private async rebuild(why: string): Promise<void> {
    log(`${why}, rebuilds so far ${this.rebuilds}`);
    if (this.rebuilds === MOST_REBUILDS) {
      this.finish(null);
      return;
    }
    this.rebuilds++;
    this.isRebuilding = true;
    await _srStopSafe();
    this.isRebuilding = false;
    await this.start();
  }

  private noteActivity(): void {
    this.lastEventAt = Date.now();
  }

  finish(verdict: Verdict | null): void {
    if (this.isFinished) return;
    this.isFinished = true;
    log(
      `finish verdict=${JSON.stringify(verdict)} heard="${this.all}" sessions=${this.sessions} rebuilds=${this.rebuilds}`,
    );
    clearTimeout(this.deadline);
    clearTimeout(this.pause);
    clearInterval(this.probe);
    void this.letGo().then(() => this.resolve({ verdict, heard: this.all }));
  }

  private async letGo(): Promise<void> {
    for (const listener of this.listeners) {
      listener.then((handle) => handle.remove()).catch(() => {});
    }
    await _srStopSafe();
    micRelease(this.owner);
  }
}

function wordsOf(text: string): string {
  return _voiceWordsOf(text).join(' ');
}

function log(message: string): void {
  _dbg('SR', message);
}
