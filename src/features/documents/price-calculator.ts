import { notBuilt } from '#core/not-built';

export function closeCalc(): void {
  notBuilt('closeCalc');
}
