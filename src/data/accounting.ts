import type { Doc } from '#core/types';

export function acctMethod(): 'cash' | 'accruals' {
  return 'cash';
}

export function periodSales(doc: Doc, start: string, end: string): number {
  void [doc, start, end];
  return 0;
}

export function periodGst(doc: Doc, start: string, end: string): number {
  void [doc, start, end];
  return 0;
}

export function receivedInPeriod(start: string, end: string): number {
  void [start, end];
  return 0;
}

export function docInFY(doc: Doc, yearStart: string, yearEnd: string): boolean {
  void [doc, yearStart, yearEnd];
  return false;
}
