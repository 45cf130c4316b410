import { mkdirSync } from 'node:fs';
import { app } from 'electron';
import { startHost } from './host';

// A checkout keeps its data beside the code, apart from an installed app's.
const folder = process.env.KESTRAVON_USER_DATA;
if (folder) {
  mkdirSync(folder, { recursive: true });
  app.setPath('userData', folder);
  app.setPath('sessionData', folder);
}
startHost();
