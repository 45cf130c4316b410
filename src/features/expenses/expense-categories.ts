import { EXP_GROUPS } from '#core/expense-groups';

/** Only older records carry it: the form no longer offers it. */
const NO_LONGER = 'Vehicle Maintenance';

/** What the form offers, by report group. */
export function categoriesByGroup(): Map<string, string[]> {
  const groups = new Map<string, string[]>();
  for (const [category, group] of Object.entries(EXP_GROUPS)) {
    if (category === NO_LONGER) continue;
    groups.set(group, [...(groups.get(group) ?? []), category]);
  }
  return groups;
}

/** Here the receipt has to say whether GST was paid: many of these come without. */
const WITH_OR_WITHOUT_GST = [
  'Vehicle Registration',
  'Income Protection',
  'Subcontractors',
  'Licences & Certificates',
  'Other',
];

/** Whether what is bought in a category comes with GST as a rule. */
export function usuallyHoldsGst(category: string): boolean {
  return category in EXP_GROUPS && !WITH_OR_WITHOUT_GST.includes(category);
}
