import { notBuilt } from '#core/not-built';

export function viewJob(id: string): void {
  notBuilt('viewJob');
  void id;
}
