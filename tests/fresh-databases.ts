/** Else every worker would make the first databases of a new checkout for itself, all at once. */
import { prepareDatabase } from '../backend/database/database';
import railTables from '../rail/rail-tables.sql?raw';

export async function setup(): Promise<void> {
  await prepareDatabase();
  await prepareDatabase({ name: 'rail', sql: railTables });
}
