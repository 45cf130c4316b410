import { expect, test } from 'vitest';
import { joined, markup, typedText } from './markup';

test('a value never becomes markup, and markup is never escaped twice', () => {
  const name = `<img src=x onerror='alert(1)'> & "Sons"`;
  const shown = '&lt;img src=x onerror=&#39;alert(1)&#39;&gt; &amp; &quot;Sons&quot;';
  const link = markup`<a title="${name}">${name}</a>`;
  expect(link.text).toBe(`<a title="${shown}">${shown}</a>`);
  expect(markup`<p>${[link, ' ', 0]}${undefined}${false}</p>`.text).toBe(`<p>${link.text} 0</p>`);
  expect(joined([name, '', undefined, link], ' • ').text).toBe(`${shown} • ${link.text}`);
  expect(typedText('a\n<b>').text).toBe('a<br>&lt;b&gt;');
});
