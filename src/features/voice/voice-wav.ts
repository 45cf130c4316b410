/** Takes travel as plain WAV files: 16 kHz, mono, 16 bits. */

const HEADER = 44;

export function _wvFloatToWavB64(samples: Float32Array, rate: number): string {
  const size = samples.length * 2;
  const file = new DataView(new ArrayBuffer(HEADER + size));
  const text = (at: number, letters: string) => {
    for (const [index, letter] of [...letters].entries()) {
      file.setUint8(at + index, letter.charCodeAt(0));
    }
  };
  text(0, 'RIFF');
  // This size leaves out the first eight bytes, itself included: 44 - 8 = 36, plus the samples.
  file.setUint32(4, 36 + size, true);
  text(8, 'WAVE');
  text(12, 'fmt ');
  file.setUint32(16, 16, true);
  file.setUint16(20, 1, true);
  file.setUint16(22, 1, true);
  file.setUint32(24, rate, true);
  // One channel of two bytes gives `rate * 2` bytes a second. Another depth or channel count would
  // change this, the fields around it and `size` together.
  file.setUint32(28, rate * 2, true);
  file.setUint16(32, 2, true);
  file.setUint16(34, 16, true);
  text(36, 'data');
  file.setUint32(40, size, true);
  for (const [index, sample] of samples.entries()) {
    // Without the limits `setInt16` would wrap: 1.2 would come out as -26216. The two factors take
    // -1 to -32768 and 1 to 32767.
    const level = Math.max(-1, Math.min(1, sample));
    file.setInt16(HEADER + index * 2, level * (level < 0 ? 32_768 : 32_767), true);
  }
  return base64Of(new Uint8Array(file.buffer));
}

/** Makes such a file of audio in any format that the platform can play. */
export async function _wvToWavB64(bytes: ArrayBuffer): Promise<string> {
  const context = new AudioContext();
  const audio = await context.decodeAudioData(bytes).finally(() => context.close());
  if (!audio?.duration) throw new Error('audio decode produced nothing');
  const rate = 16_000;
  // Rendering mixes down to one channel and resamples: 0.5 s becomes 8000 frames. A length of zero
  // would throw.
  const offline = new OfflineAudioContext(1, Math.max(1, Math.ceil(audio.duration * rate)), rate);
  const source = offline.createBufferSource();
  source.buffer = audio;
  source.connect(offline.destination);
  source.start();
  return _wvFloatToWavB64((await offline.startRendering()).getChannelData(0), rate);
}

export function _b64ToArrBuf(text: string): ArrayBuffer {
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0)).buffer;
}

function base64Of(bytes: Uint8Array): string {
  const parts: string[] = [];
  // All at once would be more arguments than a call can have.
  for (let at = 0; at < bytes.length; at += 8192) {
    parts.push(String.fromCharCode(...bytes.subarray(at, at + 8192)));
  }
  // Joined before encoding: 8192 isn't a multiple of three, so parts encoded one by one would have
  // padding in the middle.
  return btoa(parts.join(''));
}
