import { BIZ } from '#data/business';

/**
 * Where customers transfer money to, row by row; empty while the business has set none of it. What it
 * hasn't set leaves no label behind.
 */
export function bankAccount(): [label: string, text: string][] {
  const { bank, accName, bsb, acc } = BIZ;
  const rows: [string, string][] = [
    ['Bank', bank],
    ['Name', accName],
    ['BSB', bsb],
    ['AC#', acc],
  ];
  return rows.filter(([, text]) => text);
}
