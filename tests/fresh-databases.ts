/** Else every worker would make the first databases of a new checkout for itself, all at once. */
import { prepareDatabase } from '../backend/database/database';
import { RAIL } from '../rail/rail-server';

export async function setup(): Promise<void> {
  await prepareDatabase();
  await prepareDatabase(RAIL);
}
