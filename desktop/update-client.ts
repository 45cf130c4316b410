/**
 * The runtime's own updater. It takes only updates that are signed like the app itself, downloads
 * what it finds at once and installs it when the app quits.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { app, autoUpdater, type FeedURLOptions } from 'electron';

export type UpdateReport =
  | { what: 'checking' | 'none' }
  | { what: 'available' | 'downloaded'; version?: string }
  | { what: 'progress'; percent?: number }
  | { what: 'error'; failure?: unknown };

export interface UpdateClient {
  listen(follow: (report: UpdateReport) => void): void;
  /** May fail at once or later, and report the same failure as well. */
  check(): unknown;
  /** Quits, installs what has been downloaded, and starts the app again. */
  restart(): void;
}

/** Undefined when the app was packaged without an address to ask. */
export function systemUpdateClient(): UpdateClient | undefined {
  if (process.platform !== 'darwin' || !app.isPackaged) return undefined;
  const feed = readFeed();
  if (!feed) return undefined;
  return {
    listen(follow) {
      autoUpdater.on('checking-for-update', () => follow({ what: 'checking' }));
      autoUpdater.on('update-available', () => follow({ what: 'available' }));
      autoUpdater.on('update-not-available', () => follow({ what: 'none' }));
      autoUpdater.on('update-downloaded', (_event, _notes, version) => {
        follow({ what: 'downloaded', version });
      });
      autoUpdater.on('error', (failure) => follow({ what: 'error', failure }));
      // Last: an app without a signature is refused by an error, which would end the host unheard.
      autoUpdater.setFeedURL(feed);
    },
    check: () => autoUpdater.checkForUpdates(),
    restart: () => autoUpdater.quitAndInstall(),
  };
}

/** Packaging puts the feed's address beside the app. */
function readFeed(): FeedURLOptions | undefined {
  try {
    const text = readFileSync(join(process.resourcesPath, 'update-feed.json'), 'utf8');
    const feed = JSON.parse(text) as FeedURLOptions;
    return feed.url.startsWith('https:') ? feed : undefined;
  } catch {
    return undefined;
  }
}
