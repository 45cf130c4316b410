import { notBuilt } from '#core/not-built';

export function renderVisitTodos(docId: string): void {
  notBuilt('renderVisitTodos');
  void docId;
}
