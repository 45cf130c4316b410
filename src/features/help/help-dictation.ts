/** A question for Help can be said: the words go into its box and nowhere else. */
import { SB_SESSION } from '#data/session';
import {
  voiceCaptureText,
  voiceExternalCaptureActive,
  voiceFinishExternalCapture,
} from '#features/voice/voice-dictation';
import { toast } from '#ui/message-bar';
import { control, element } from '#ui/paint';
import { _helpSetStatus } from './help-answers';
import { helpOnInput } from './help-asking';
import { helpRole } from './help-search';

/** A crew phone has no login, and the assistant and dictation ask for one. */
function helpCanUseAI(): boolean {
  // A crew role rules it out even where a session exists, and any other role still needs a
  // session.
  return helpRole() !== 'crew' && SB_SESSION !== null;
}

export function helpCanDictate(): boolean {
  return helpCanUseAI();
}

/**
 * One button starts and ends a capture. The tap that ends it only asks for the finish; the text
 * comes through the callbacks handed over by the tap that began it.
 */
export async function helpMicTap(): Promise<void> {
  if (!helpCanDictate()) {
    toast('Dictation isn’t available in Crew Help');
  } else if (!navigator.onLine) {
    _helpSetStatus('No signal — Help dictation needs a connection. You can still type.');
  } else if (voiceExternalCaptureActive()) {
    _helpSetStatus('Finishing…');
    voiceFinishExternalCapture();
  } else {
    // Shown as busy until the first callback sets the button anew, since each of them calls
    // showMicrophone.
    showMicrophone({ busy: true });
    await voiceCaptureText(onText, onState, onError);
  }
}

function onText(text: string): void {
  control('help-question').value = text;
  control('help-question').focus();
  showMicrophone({});
  _helpSetStatus('Transcribed — check it, then tap Ask');
  // Setting a value from code fires no input event, so the suggestions have to be asked for here.
  helpOnInput();
}

function onState(state: string, message: string): void {
  showMicrophone({ live: state === 'listening' });
  _helpSetStatus(message);
}

function onError(message: string): void {
  showMicrophone({});
  _helpSetStatus(message || 'Dictation failed — type this one instead.');
}

/**
 * Both classes are written on each call, and a flag left out counts as off: an empty object puts
 * the button at rest.
 */
export function showMicrophone({ live = false, busy = false }): void {
  element('help-mic').classList.toggle('busy', busy);
  element('help-mic').classList.toggle('live', live);
}
