import { notBuilt } from '#core/not-built';
import type { Job } from '#core/types';

/** What a new job form may start with. */
export type JobPrefill = Partial<Job> & {
  senderEmail?: string;
  clientPhone?: string;
  description?: string;
};

export function newJob(date?: string, prefill?: JobPrefill): void {
  notBuilt('newJob');
  void [date, prefill];
}

export function editJob(id: string): void {
  notBuilt('editJob');
  void id;
}

export function saveJob(): void {
  notBuilt('saveJob');
}

export function jobStepCheck(): void {
  notBuilt('jobStepCheck');
}

export function unlockAllSteps(): void {
  notBuilt('unlockAllSteps');
}

export function resetJobWhen(): void {
  notBuilt('resetJobWhen');
}

export function resetOngoing(): void {
  notBuilt('resetOngoing');
}

export function autoOpenJobSlotPicker(delay = 420): void {
  notBuilt('autoOpenJobSlotPicker');
  void delay;
}
