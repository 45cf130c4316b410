import { notBuilt } from '#core/not-built';

export function openNewTrip(): void {
  notBuilt('openNewTrip');
}

export function logKmFromVisit(docId: string): void {
  notBuilt('logKmFromVisit');
  void docId;
}

export function isVisitKmTicked(docId: string, date: string): boolean {
  notBuilt('isVisitKmTicked');
  void [docId, date];
  return false;
}
