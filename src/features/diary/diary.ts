import { notBuilt } from '#core/not-built';

export function openDocDiary(docId: string): void {
  notBuilt('openDocDiary');
  void docId;
}

export function viewSourceEmail(recordId: string): void {
  notBuilt('viewSourceEmail');
  void recordId;
}
