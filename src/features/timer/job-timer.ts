import { notBuilt } from '#core/not-built';
import { setSetting } from '#data/settings-store';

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

/** The switch of the Business settings; a session that runs goes on. */
export function onTimerEnabledToggle(timerEnabled: boolean): void {
  setSetting({ timerEnabled });
  timerTickStart();
}
