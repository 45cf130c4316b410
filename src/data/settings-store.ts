import type { BusinessSettings, Coordinates, StoredRecord } from '#core/types';

export type SettingsPatch = Partial<BusinessSettings> & {
  homeAddr?: string;
  homeCoords?: Coordinates | null;
  [field: string]: unknown;
};

export interface SettingsGroup extends StoredRecord {
  [field: string]: unknown;
}

/** Calls that go up: filled in src/app. */
export const settingsHooks = {
  /** The coach marks that this person has seen on this device. */
  coachSeen: (): Record<string, unknown> => ({}),
  /** Repaint the "changed by" lines of an open settings screen. */
  changed: (): void => {},
};

/** The only writer of business settings. */
export function setSetting(patch: SettingsPatch): void {
  void patch;
}

export function loadSettings(): void {}

export function _settingsFlat(): Record<string, unknown> {
  return {};
}

export function settingsAfterPull(sawGroups: boolean): void {
  void sawGroups;
}
