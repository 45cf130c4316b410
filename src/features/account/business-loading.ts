/** What empty lists say while this device doesn't know its business yet. */
import { lists } from '#data/lists';
import { _isDemoMode, _sbPulled } from '#data/mode';
import { dataOwner } from '#data/session';
import type { TemplateResult } from '#ui/paint';
import { emptyState, waiting } from '#ui/parts';

/** Whose business the last pull asked for, and whether the device may rely on what it holds since. */
let lastPull = { owner: null as string | null, isKnown: false };

/** A pull has ended; true when empty lists say something else now. */
export function businessAnswered(): boolean {
  const before = lastPull;
  lastPull = { owner: dataOwner(), isKnown: _sbPulled };
  return before.owner !== lastPull.owner || before.isKnown !== lastPull.isKnown;
}

/** Like `emptyState`, where nothing is missing because the list is empty. */
export function emptyList(...texts: Parameters<typeof emptyState>): TemplateResult {
  return unknownBusiness() ?? emptyState(...texts);
}

/** What stands in place of the whole business; undefined when the device knows it. */
export function unknownBusiness(): TemplateResult | undefined {
  const owner = dataOwner();
  const { jobs, docs, custs } = lists;
  if (!owner || _isDemoMode || jobs.length + docs.length + custs.length) return undefined;
  if (lastPull.owner !== owner) return waiting('Loading your business…');
  if (lastPull.isKnown) return undefined;
  return emptyState('warn', 'Couldn’t load your business yet', 'Kestravon keeps trying.');
}
