import { notBuilt } from '#core/not-built';

export function openDocDiary(docId: string): void {
  notBuilt('openDocDiary');
  void docId;
}
