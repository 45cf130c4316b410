import { Client } from 'pg';

declare module 'vitest' {
  interface ProvidedContext {
    /** The address of the tests' PostgreSQL server, without a database's name. */
    postgresServer: string;
  }
}

/** The database with all tables that each test gets a copy of. */
export const MADE = 'made';

export async function createDatabase(
  server: string,
  name: string,
  of = 'template1',
): Promise<void> {
  const client = new Client(`${server}postgres`);
  await client.connect();
  await client.query(`create database ${name} template ${of}`);
  await client.end();
}
