/** What the sections of the business settings share. */
import { isObject } from '#core/text';
import { BIZ, HOME_ADDR, HOME_COORDS } from '#data/business';
import { _settingsArr, type SettingsPatch, setSetting } from '#data/settings-store';
import { byLineHTML } from '#features/team/attribution';
import { control, html, nothing, paint, type TemplateResult } from '#ui/paint';

/** What the business had set when the open section was filled. */
let opened: SettingsPatch = {};

export function rememberSettings(): void {
  opened = { ...BIZ, homeAddr: HOME_ADDR, homeCoords: HOME_COORDS };
}

/**
 * Stores what a section now says differently. What it only shows may have changed on another
 * device while it was open, and stays as it is there: also one weekday's hours among the others.
 */
export function saveChanges(fields: SettingsPatch): void {
  const settings: SettingsPatch = { ...BIZ };
  const changed = Object.entries(fields)
    .filter(([field, value]) => isChanged(field, value))
    .map(([field, value]) => [field, withOthers(value, opened[field], settings[field])]);
  setSetting(Object.fromEntries(changed));
}

/** A setting of several parts: those that were changed here, on top of what the others are by now. */
function withOthers(value: unknown, before: unknown, now: unknown): unknown {
  if (Array.isArray(value) && Array.isArray(before) && Array.isArray(now)) {
    const isIn = (list: readonly unknown[], entry: unknown) =>
      list.some((other) => inOrder(other) === inOrder(entry));
    return [
      ...value.filter((entry) => isIn(now, entry) || !isIn(before, entry)),
      ...now.filter((entry) => !isIn(before, entry) && !isIn(value, entry)),
    ];
  }
  if (!isObject(value) || !isObject(before) || !isObject(now)) return value;
  const changed = Object.entries(value).filter(
    ([part, said]) => inOrder(said) !== inOrder(before[part]),
  );
  return { ...now, ...Object.fromEntries(changed) };
}

/** Whether the open section says something else than when it was filled. */
export function isChanged(field: string, value: unknown): boolean {
  return inOrder(value) !== inOrder(opened[field]);
}

/** The value as text. The backend gives objects back with their keys in another order. */
function inOrder(value: unknown): string | undefined {
  return JSON.stringify(value, (_key, part: unknown) =>
    isObject(part) ? Object.fromEntries(Object.entries(part).toSorted()) : part,
  );
}

/** A heading, and under it who last changed the groups of settings that it stands for. */
export function settingsHead(title: string, ...groups: string[]): TemplateResult {
  return html`<div class="section-head"><h2>${title}</h2></div>
    <div class="soft" data-groups=${groups.join(',')}></div>`;
}

/** Paints all lines that tell who changed something. */
export function renderSettingsBy(): void {
  const records = _settingsArr();
  for (const slot of document.querySelectorAll<HTMLElement>('[data-groups]')) {
    const [newest] = (slot.dataset.groups ?? '')
      .split(',')
      .flatMap((id) => records.filter((record) => record.id === id && record._by))
      .toSorted((one, other) => (other._u ?? 0) - (one._u ?? 0));
    paint(slot, newest ? byLineHTML(newest) : nothing);
  }
}

/** A control's text without the blanks around it. */
export function _sv(id: string): string {
  return control(id).value.trim();
}

/** Whether a box is ticked. */
export function _sc(id: string): boolean {
  return control(id).checked;
}
