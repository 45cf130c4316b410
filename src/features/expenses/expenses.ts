import { notBuilt } from '#core/not-built';

export function renderExp(): void {
  notBuilt('renderExp');
}

export function loadRecurStop(): string[] {
  notBuilt('loadRecurStop');
  return [];
}

export function addExpenseFor(kind: 'job' | 'doc', id: string): void {
  notBuilt('addExpenseFor');
  void [kind, id];
}
