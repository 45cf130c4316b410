/** Controls that hold the texts of a record: `ids` says which control holds which field. */
import { checkField } from './field-checks';
import { control } from './paint';

type Ids = Readonly<Record<string, string>>;

export function fillTexts<T extends Ids>(ids: T, shown: { [field in keyof T]?: unknown }): void {
  for (const field in ids) {
    const filled = control(ids[field]!);
    filled.value = String(shown[field] ?? '');
    checkField(filled);
  }
}

/** What the controls say by now, without the blanks around it. */
export function readTexts<T extends Ids>(ids: T): Record<keyof T, string> {
  const texts = Object.entries(ids).map(([field, id]) => [field, control(id).value.trim()]);
  return Object.fromEntries(texts) as Record<keyof T, string>;
}
