import { settled } from '#core/waits';

/** The tone that says "I'm listening". It's made on the spot: no file has to load first. */

const _WAKE_CHIME = 'descend';
/** On top of a tone's length, for devices that never say that it has ended. */
const SAFETY_MS = 250;

interface Chime {
  /** In seconds. */
  dur: number;
  /** Schedules the tone from `t0` on, and answers the oscillator that ends last. */
  build(context: BaseAudioContext, output: AudioNode, t0: number): OscillatorNode;
}

interface Note {
  wave?: OscillatorType;
  from: number;
  /** Where the pitch glides to, and when it's there. */
  to?: number;
  glide?: number;
  peak: number;
  /** When the peak is reached and when the sound has faded; without them it's even. */
  rise?: number;
  fade?: number;
  stop: number;
}

/** Plays the tone, and answers whether it could, once it has ended; never fails. */
export async function _wakeAck(): Promise<boolean> {
  let context: AudioContext | undefined;
  try {
    context = new AudioContext();
    // Nothing has been tapped yet: the browser may let it wait for good.
    if (context.state === 'suspended') await settled(context.resume(), SAFETY_MS);
    await new Promise<void>((resolve) => _wakeChimePlay(context!, _WAKE_CHIME, resolve));
    console.log(`[WAKE] chime played (${_WAKE_CHIME})`);
    return true;
  } catch {
    return false;
  } finally {
    context?.close().catch(() => {});
  }
}

function _wakeChimePlay(context: AudioContext, name: string, onDone: () => void): void {
  const chimes = _wakeChimeSpecs();
  const { dur, build } = chimes[name] ?? chimes['pop']!;
  const t0 = context.currentTime;
  const last = build(context, limitedOutput(context, t0), t0);
  let isDone = false;
  const finish = () => {
    if (isDone) return;
    isDone = true;
    clearTimeout(safety);
    onDone();
  };
  const safety = setTimeout(finish, dur * 1000 + SAFETY_MS);
  last.addEventListener('ended', finish);
}

function _wakeChimeSpecs(): Record<string, Chime> {
  return {
    descend: {
      dur: 0.34,
      build(context, output, t0) {
        const note = { peak: 1.9, rise: 0.008 };
        play(context, output, t0, { ...note, from: 784, fade: 0.14, stop: 0.16 });
        return play(context, output, t0 + 0.16, { ...note, from: 587, fade: 0.16, stop: 0.18 });
      },
    },
    pop: chime(0.2, [
      { from: 520, to: 300, glide: 0.12, peak: 1, rise: 0.006, fade: 0.19, stop: 0.22 },
    ]),
    marimba: chime(
      0.4,
      [1, 0.32, 0.12].map((peak, index) => ({
        from: 523.25 * (index + 1),
        peak,
        rise: 0.004,
        fade: 0.38,
        stop: 0.42,
      })),
    ),
    ding: chime(0.42, [
      { from: 660, peak: 1, rise: 0.006, fade: 0.4, stop: 0.44 },
      { from: 990, peak: 0.4, rise: 0.006, fade: 0.4, stop: 0.44 },
    ]),
    current: chime(0.24, [
      { wave: 'triangle', from: 1320, to: 1760, glide: 0.15, peak: 0.5, stop: 0.26 },
      { from: 660, to: 880, glide: 0.15, peak: 0.9, stop: 0.26 },
    ]),
  };
}

function chime(dur: number, notes: readonly Note[]): Chime {
  return {
    dur,
    build: (context, output, t0) => notes.map((note) => play(context, output, t0, note)).at(-1)!,
  };
}

function play(
  context: BaseAudioContext,
  output: AudioNode,
  t0: number,
  note: Note,
): OscillatorNode {
  const oscillator = context.createOscillator();
  const gain = context.createGain();
  oscillator.type = note.wave ?? 'sine';
  oscillator.frequency.setValueAtTime(note.from, t0);
  if (note.to && note.glide) {
    oscillator.frequency.exponentialRampToValueAtTime(note.to, t0 + note.glide);
  }
  if (note.rise && note.fade) {
    // An exponential ramp can't start or end at nothing.
    gain.gain.setValueAtTime(0.0001, t0);
    gain.gain.exponentialRampToValueAtTime(note.peak, t0 + note.rise);
    gain.gain.exponentialRampToValueAtTime(0.0001, t0 + note.fade);
  } else {
    gain.gain.setValueAtTime(note.peak, t0);
  }
  oscillator.connect(gain).connect(output);
  oscillator.start(t0);
  oscillator.stop(t0 + note.stop);
  return oscillator;
}

/** Loud outdoors, and never distorted: the limiter takes what is over full scale. */
function limitedOutput(context: AudioContext, t0: number): AudioNode {
  const limiter = context.createDynamicsCompressor();
  const master = context.createGain();
  limiter.threshold.setValueAtTime(-3, t0);
  limiter.knee.setValueAtTime(0, t0);
  limiter.ratio.setValueAtTime(20, t0);
  limiter.attack.setValueAtTime(0.002, t0);
  limiter.release.setValueAtTime(0.12, t0);
  master.gain.setValueAtTime(0.95, t0);
  limiter.connect(master).connect(context.destination);
  return limiter;
}
