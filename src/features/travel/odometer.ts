import { notBuilt } from '#core/not-built';

export const odometer = { /** When the page was last hidden, in milliseconds. */ _odoHiddenAt: 0 };

export function checkOdometerPrompt(): void {
  notBuilt('checkOdometerPrompt');
}

export function softDismissOdo(): void {
  notBuilt('softDismissOdo');
}
