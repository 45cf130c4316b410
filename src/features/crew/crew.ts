import { notBuilt } from '#core/not-built';
import type { Job, PhotoLabel } from '#core/types';
import type { PhotoQueueItem } from '#features/photos/photo-database';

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

export function renderCrewTodayBar(): void {
  notBuilt('renderCrewTodayBar');
}

export function renderCrewExpBanner(): void {
  notBuilt('renderCrewExpBanner');
}

export async function empSetState(jobId: string, state: string): Promise<void> {
  notBuilt('empSetState');
  void [jobId, state];
}

export function empRender(): void {
  notBuilt('empRender');
}

/** Sends what a change of assignee calls for; a job that stays with its crew member goes out again. */
export function crewDispatchAssign(previous: string, job: Job): void {
  notBuilt('crewDispatchAssign');
  void [previous, job];
}

/** The sequence number of the event, `true` when it landed without one, `false` when it didn't. */
export async function crewSendJob(
  crewId: string,
  type: string,
  payload: object,
  eventId: string,
): Promise<number | boolean> {
  notBuilt('crewSendJob');
  void [crewId, type, payload, eventId];
  return false;
}

/** What of a job may cross to a crew phone. */
export function crewJobPayload(job: Job): object {
  notBuilt('crewJobPayload');
  void job;
  return {};
}

export function crewOccurrenceId(kind: string, jobId: string, crewId: string): string {
  notBuilt('crewOccurrenceId');
  void [kind, jobId, crewId];
  return '';
}

export function openJobFormAssignPicker(): void {
  notBuilt('openJobFormAssignPicker');
}

export function empPhotoUploaded(item: PhotoQueueItem, url: string, publicId?: string): void {
  notBuilt('empPhotoUploaded');
  void [item, url, publicId];
}
