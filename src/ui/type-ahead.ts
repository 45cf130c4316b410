import type { Paintable } from './paint';

export interface TypeAheadOptions<T> {
  items: () => readonly T[];
  label?: (item: T) => string;
  row?: (item: T) => Paintable;
  onPick?: (item: T) => void;
}

export function setupAutocomplete<T>(
  inputId: string,
  dropId: string,
  options: TypeAheadOptions<T>,
): void {
  void [inputId, dropId, options];
}
