import { notBuilt } from '#core/not-built';

export function openCompose(to: string, subject: string, jobId?: string, docId?: string): void {
  notBuilt('openCompose');
  void [to, subject, jobId, docId];
}
