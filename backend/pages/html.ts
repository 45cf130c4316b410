import { esc } from '#core/text';

/** Markup that is safe to send as it is. */
export class Html {
  constructor(readonly text: string) {}
}

/** Markup from a template: every value is shown as text, except markup made the same way. */
export function html(
  parts: TemplateStringsArray,
  ...values: (string | number | Html | Html[])[]
): Html {
  return new Html(
    parts.reduce((text, part, index) => text + markup(values[index - 1] ?? '') + part),
  );
}

function markup(value: string | number | Html | Html[]): string {
  if (Array.isArray(value)) return value.map(markup).join('');
  return value instanceof Html ? value.text : esc(String(value));
}
