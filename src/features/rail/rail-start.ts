import { guarded } from '#core/guard';
import { railConns } from './rail-connections';
import { railWatched } from './rail-invites';
import { railPollLink } from './rail-links';
import { railPull } from './rail-pull';

const RAIL_POLL_MS = 30_000;

/** Links that were sent before the app was last closed still complete, and events go on arriving. */
export function railInit(): void {
  if (railWatched().length) guarded('rail invites', railPollLink);
  if (railConns().length) guarded('rail', railPull);
  // Connections may arrive with the first pull, and outgoing events wait for it as well.
  setInterval(() => {
    if (document.visibilityState === 'visible') guarded('rail', railPull);
  }, RAIL_POLL_MS);
}
