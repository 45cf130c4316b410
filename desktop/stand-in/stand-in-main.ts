import { startHost } from '../host';
import { app } from './app';
import { claimInstance } from '../../scripts/single-instance.mjs';

async function start(): Promise<void> {
  const first = await claimInstance(app.getPath(), () => {
    app.emit('second-instance');
    return '';
  });
  app.isFirstInstance = typeof first !== 'string';
  // Without the process that started it, the app has no backend.
  for (const end of ['SIGINT', 'SIGTERM', 'SIGHUP', 'disconnect'])
    process.on(end, () => app.quit());
  startHost();
}

void start();
