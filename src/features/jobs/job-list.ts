import { notBuilt } from '#core/not-built';

export function renderJobs(): void {
  notBuilt('renderJobs');
}
