import { notBuilt } from '#core/not-built';

export function backupCloudMaybe(): void {
  notBuilt('backupCloudMaybe');
}
