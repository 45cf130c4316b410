import { notBuilt } from '#core/not-built';
import { guarded } from '#core/guard';
import { nothing, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { webVoiceNote } from './web-voice-note';

/** Nothing opens it yet: it has no content. */
export function voiceScreens(): TemplateResult {
  return screen({
    id: 'm-voice',
    title: 'Voice',
    body: nothing,
    onOpened: () => {
      guarded('voice note', webVoiceNote);
      voiceRenderTtsPicker();
    },
    onClosed: _voiceAllowSleep,
  });
}

export function voiceRenderTtsPicker(): void {
  notBuilt('voiceRenderTtsPicker');
}

export function _voiceAllowSleep(): void {
  notBuilt('_voiceAllowSleep');
}
