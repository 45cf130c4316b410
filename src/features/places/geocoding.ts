import { notBuilt } from '#core/not-built';

export function geoBackfill(): void {
  notBuilt('geoBackfill');
}

export function geoStampDoc(docId: string, done?: (stamped: boolean) => void): void {
  notBuilt('geoStampDoc');
  void [docId, done];
}

export function geoStampJob(jobId: string, done?: (stamped: boolean) => void): void {
  notBuilt('geoStampJob');
  void [jobId, done];
}
