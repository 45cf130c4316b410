/**
 * Markup written as text, for mails and the server's pages. What the app's own screens show is
 * painted through `#ui/paint`.
 */

/** Markup that can be sent as it is. */
export class Markup {
  constructor(readonly text: string) {}
}

/** What a template takes; nothing is written for `undefined`, `null`, `false` and ''. */
export type MarkupValue =
  | string
  | number
  | Markup
  | undefined
  | null
  | false
  | readonly MarkupValue[];

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

/** Every value of the template is shown as text, except markup made the same way. */
export function markup(parts: TemplateStringsArray, ...values: readonly MarkupValue[]): Markup {
  return new Markup(parts.reduce((text, part, index) => text + written(values[index - 1]) + part));
}

/** The values that say something, one after the other with `between` between them. */
export function joined(values: readonly MarkupValue[], between: string | Markup): Markup {
  const parts = values.map(written).filter((part) => part !== '');
  return new Markup(parts.join(written(between)));
}

/** A text as somebody typed it: its line breaks stay. */
export function typedText(text: string | undefined): Markup {
  return new Markup(written(text).replaceAll('\n', '<br>'));
}

function written(value: MarkupValue): string {
  if (value === undefined || value === null || value === false) return '';
  if (value instanceof Markup) return value.text;
  if (typeof value === 'object') return value.map(written).join('');
  return String(value).replace(/[&<>"']/g, (character) => ENTITIES[character]!);
}
