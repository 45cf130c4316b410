import { notBuilt } from '#core/not-built';

export function pollApprovals(): void {
  notBuilt('pollApprovals');
}

export function flushPendingApprovals(): void {
  notBuilt('flushPendingApprovals');
}
