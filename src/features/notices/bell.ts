import { notBuilt } from '#core/not-built';

export function updateNotif(): void {
  notBuilt('updateNotif');
}
