import { notBuilt } from '#core/not-built';
import type { PhotoLabel } from '#core/types';

export function crewInit(): void {
  notBuilt('crewInit');
}

export function empEnter(justJoined: boolean): void {
  notBuilt('empEnter');
  void justJoined;
}

export function openCrewScanner(): void {
  notBuilt('openCrewScanner');
}

export function crewSyncJobById(jobId: string): void {
  notBuilt('crewSyncJobById');
  void jobId;
}

export function crewLabel(id: string | undefined): string {
  notBuilt('crewLabel');
  void id;
  return '';
}

export function jobFormWhoInit(id: string): void {
  notBuilt('jobFormWhoInit');
  void id;
}

export function addEmpJobPhoto(input: HTMLInputElement, label: PhotoLabel, jobId: string): void {
  notBuilt('addEmpJobPhoto');
  void [input, label, jobId];
}
