import { voice } from '#features/voice/voice-session';
import { html, nothing, type Paintable } from '#ui/paint';

/** The two words that send, to be read at arm's length; nothing while there are none. */
export function tokenBlock(caption: string, otherwise = ''): Paintable {
  if (!voice._voiceToken) return nothing;
  return html`<div class="voice-question">
    <p>${caption}</p>
    <p id="voice-token">${tokenWords()}</p>
    ${otherwise ? html`<p>${otherwise}</p>` : nothing}
  </div>`;
}

export function tokenWords(): string {
  return voice._voiceToken ? `${voice._voiceToken.a} ${voice._voiceToken.b}` : '';
}
