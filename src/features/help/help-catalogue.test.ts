/*
 * Holds the guide's data to its own rules, without opening a screen. The first test checks
 * lengths, counts and that ids used elsewhere exist; the second counts what each role gets to see;
 * the third reads the app's source files and looks there for every label that an answer puts in
 * curly quotes. The fixed counts have to be changed along with the guide.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { HELP_ACTIONS } from './help-actions';
import { HELP_FAQS, HELP_FIELD_ALIASES, HELP_POPULAR } from './help-catalogue';
import type { HelpRole } from './help-entry';
import { _helpAllowedEntries, helpLookup } from './help-search';

test('each entry is short enough to be read on a roof, and nothing names a missing one', () => {
  const ids = new Set(HELP_FAQS.map(({ id }) => id));
  // An id used twice would make the set one smaller, so this catches doubles as well as a changed
  // number of entries.
  expect(ids.size).toBe(128);
  const isBetween = (count: number, least: number, most: number) => count >= least && count <= most;
  const misfits = HELP_FAQS.filter(({ id, title, aliases, answer }) => {
    // The catalogue has added the field aliases to the entry's own. VOI-004 has two of them, so
    // seven aliases in all would mean five written.
    const written = aliases.length - (HELP_FIELD_ALIASES[id]?.length ?? 0);
    // Field aliases stand last, so the slice leaves them out: they may run past five words.
    return !(
      title.endsWith('?') &&
      isBetween(title.length, 19, 65) &&
      isBetween(answer.length, 69, 298) &&
      isBetween(written, 3, 6) &&
      aliases.slice(0, written).every((alias) => alias.split(' ').length <= 5)
    );
  });
  expect(misfits).toEqual([]);
  const named = [...HELP_POPULAR, ...Object.keys({ ...HELP_ACTIONS, ...HELP_FIELD_ALIASES })];
  expect(named.filter((id) => !ids.has(id))).toEqual([]);
});

test('everybody sees what is for them', () => {
  // Gives a pair: how many entries the role may see, and how many of the popular ones are among
  // them.
  const seen = (role: HelpRole) => {
    const ids = new Set(_helpAllowedEntries(role).map(({ id }) => id));
    return [ids.size, HELP_POPULAR.filter((id) => ids.has(id)).length];
  };
  expect([seen('owner'), seen('office'), seen('supervisor'), seen('crew')]).toEqual([
    [128, 8],
    [125, 8],
    [80, 5],
    [23, 1],
  ]);
  expect(helpLookup('How do I restore a backup?', 'crew').best?.entry.id).not.toBe('ACC-004');
});

/** All that the app's own files say, as it's shown: also what stands around a value. */
function shownTexts(): string {
  const source = fileURLToPath(new URL('../..', import.meta.url));
  // The files with the answers are left out, or each label would be found in the very answer that
  // names it.
  const texts = readdirSync(source, { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.ts') && !/help-about|\.test\./.test(file))
    .map((file) => readFileSync(`${source}/${file}`, 'utf8'))
    .join('\n')
    .replaceAll('&amp;', '&')
    .replace(/\s+/g, ' ');
  // The second copy blanks out inserted values, so text around a value can match; the first still
  // holds labels written inside one.
  return texts + texts.replace(/\$\{[^{}]*\}/g, ' ');
}

test('answers call screens, tabs and buttons what they’re called', () => {
  const shown = shownTexts();
  const labels = HELP_FAQS.flatMap(({ id, answer }) =>
    [...answer.matchAll(/“(.+?)”/g)].flatMap(([, path]) =>
      path!.split(' → ').map((label) => ({ id, label })),
    ),
  );
  // Without this, a change of quotation marks would leave no labels, and the next check would pass
  // on an empty list.
  expect(labels.length).toBeGreaterThan(200);
  expect(labels.filter(({ label }) => !shown.includes(label))).toEqual([]);
});
