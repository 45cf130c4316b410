import { notBuilt } from '#core/not-built';

export function swipeDone(id: string): void {
  notBuilt('swipeDone');
  void id;
}
