import { notBuilt } from '#core/not-built';

export function advanceSeries(jobId: string): void {
  notBuilt('advanceSeries');
  void jobId;
}
