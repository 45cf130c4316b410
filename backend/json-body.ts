import { parseObject } from '#core/text';

/** What devices send is a few levels deep. Thousands would end the work of whoever walks through them. */
const DEEPEST = 100;

/** The JSON object of a request; null when it holds none, or one that is nested too deep. */
export function readObject(text: string): Record<string, unknown> | null {
  const object = parseObject(text);
  return isTooDeep(object) ? null : object;
}

export function isTooDeep(value: unknown, levels = DEEPEST): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((part) => isTooDeep(part, levels - 1));
}

/** A field that should hold text: anything else counts as none. */
export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
