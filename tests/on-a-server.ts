/** Gives every backend and rail that a test starts a database of its own on the PostgreSQL server. */
import { randomUUID } from 'node:crypto';
import { inject, vi } from 'vitest';
import { createDatabase, MADE } from './server-databases';

vi.mock('../backend/database/database', async (importOriginal) => {
  const original = await importOriginal<typeof import('../backend/database/database')>();
  const { openServerDatabase } = await import('../backend/database/server-database');
  return {
    ...original,
    async openDatabase(folder: string | null, made = original.BUSINESS) {
      if (folder !== null) return original.openDatabase(folder, made);
      const name = `t${randomUUID().replaceAll('-', '')}`;
      await createDatabase(inject('postgresServer'), name, MADE);
      return openServerDatabase(inject('postgresServer') + name, made);
    },
  };
});
