import { notBuilt } from '#core/not-built';

export function timerTick(): void {
  notBuilt('timerTick');
}

export function timerTickStart(): void {
  notBuilt('timerTickStart');
}

export function checkTimerOverrun(): void {
  notBuilt('checkTimerOverrun');
}

export function timerStopForJob(jobId: string): void {
  notBuilt('timerStopForJob');
  void jobId;
}
