/** The report group of each expense category, in the order in which the expense form offers them. */
export const EXP_GROUPS: Record<string, string> = {
  Fuel: 'Vehicle',
  'Vehicle Registration': 'Vehicle',
  'Vehicle Insurance': 'Vehicle',
  'Vehicle Servicing/Repairs': 'Vehicle',
  // Only older records carry this one: the form no longer offers it.
  'Vehicle Maintenance': 'Vehicle',
  'Parking & Tolls': 'Vehicle',
  'Tools & Equipment': 'Tools & Equipment',
  'Equipment Hire': 'Tools & Equipment',
  'Safety Equipment': 'Tools & Equipment',
  'Materials & Supplies': 'Materials & Supplies',
  'Work Clothing / PPE': 'Work Clothing',
  'Phone & Internet': 'Phone & Internet',
  Insurance: 'Insurance',
  'Public Liability': 'Insurance',
  'Income Protection': 'Insurance',
  Subcontractors: 'Subcontractors',
  Marketing: 'Advertising',
  'Website/Online': 'Advertising',
  'Licences & Certificates': 'Training',
  'Training & Courses': 'Training',
  Software: 'Office & Admin',
  'Accounting / Legal': 'Office & Admin',
  Stationery: 'Office & Admin',
  Other: 'Other',
};

export function expGroup(category: string | undefined): string {
  return EXP_GROUPS[category ?? ''] ?? 'Other';
}
