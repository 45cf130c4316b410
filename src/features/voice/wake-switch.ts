import { readText, writeText } from '#data/storage';
import { toast } from '#ui/message-bar';
import { paint } from '#ui/paint';
import { _wakePause, _wakeStart } from './wake-capture';
import { _wakeNativeAvail, _wakeNativeSetEnabled } from './wake-plugin';
import { wakeWord } from './wake-word';

const SWITCH_KEY = 'vlm_voice_wake';

export function readWakeSwitch(): void {
  wakeWord._wakeEnabled = readText(SWITCH_KEY) !== 'off';
}

export function voiceToggleWake(): void {
  const isOn = !wakeWord._wakeEnabled;
  wakeWord._wakeEnabled = isOn;
  writeText(SWITCH_KEY, isOn ? 'on' : 'off');
  if (_wakeNativeAvail()) _wakeNativeSetEnabled(isOn);
  if (isOn) {
    void switchOn();
  } else {
    _wakePause();
    toast('Wake word off');
  }
  _wakeRenderChip();
}

async function switchOn(): Promise<void> {
  wakeWord._wakeSetupErr = '';
  await _wakeStart(true);
  toast(wakeWord._wakeSetupErr || '“Hey Kestravon” on');
}

export function _wakeRenderChip(): void {
  const chip = document.getElementById('voice-wake-chip');
  if (!chip) return;
  chip.classList.toggle('active', wakeWord._wakeEnabled);
  chip.setAttribute('aria-pressed', String(wakeWord._wakeEnabled));
  paint(chip, `“Hey Kestravon” ${wakeWord._wakeEnabled ? 'ON' : 'OFF'}`);
}
