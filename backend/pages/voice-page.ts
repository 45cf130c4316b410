import { markup } from '#core/markup';
import type { Backend } from '../backend';
import { nextTexts } from '../functions/voice-stt';
import { RECORDINGS } from '../outside/known-recordings';
import { SAMPLE_UTTERANCES } from '../outside/sample-utterances';
import { seeOther, sitePage } from './site-page';

/** Says what the next spoken take counts as, where no speech service is set up. */
export function voicePage(backend: Backend): Response {
  const waiting = nextTexts(backend);
  return sitePage(
    'Speech to text',
    markup`<p class="notice gold">
        This page stands in for the speech service on your own machine. Whatever is said next in the
        app counts as the text that you hand over here.
      </p>
      <form method="post" action="/voice">
        <label>
          Next text
          <input name="text" required maxlength="600" autofocus />
        </label>
        <button>Hand it over</button>
      </form>
      ${
        waiting.length === 0
          ? ''
          : markup`<h2>Waiting</h2>
              <ol>${waiting.map((text) => markup`<li>${text}</li>`)}</ol>`
      }
      <h2>Recordings that are known without it</h2>
      <ul>${Object.values(RECORDINGS).map(({ text }) => markup`<li>${text}</li>`)}</ul>
      <h2>Requests that are understood without an AI service</h2>
      <p>Short ones such as “What’s on tomorrow?” are read by the app itself.</p>
      <ul>${SAMPLE_UTTERANCES.map((text) => markup`<li>${text}</li>`)}</ul>`,
  );
}

export async function handOverText(backend: Backend, request: Request): Promise<Response> {
  const text = new URLSearchParams(await request.text()).get('text')?.trim();
  if (text) nextTexts(backend).push(text);
  return seeOther('/voice');
}
