import { notBuilt } from '#core/not-built';
import type { Licence } from '#core/types';

export function licLabelFor(licence: Licence | undefined): string {
  notBuilt('licLabelFor');
  return licence?.label ?? '';
}
