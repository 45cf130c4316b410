/** Routes that were measured lately: they answer the same question again, also without a network. */
import { isObject, parseList } from '#core/text';
import type { Coordinates } from '#core/types';
import { readText, writeText } from '#data/storage';
import { _geoNorm } from './address-keys';

/** One place of a route. */
export interface RouteLocation extends Partial<Coordinates> {
  address: string;
  placeId?: string;
  /** Set on a place of the address book: its entry, what was typed, whether it is doubtful. */
  _savedId?: string;
  _input?: string;
  _needsVerify?: boolean;
}

/**
 * The way between two places. A leg that is given is the distance, also when it is 0 km: two jobs at
 * one address. When there is none, an error code comes in its place.
 */
export interface RouteLeg {
  /** With one decimal. */
  km: number;
  distanceMeters: number;
  duration: string;
}

interface Row {
  key: string;
  at: number;
  legs: RouteLeg[];
}

const STORED_AS = 'vlm_google_route_cache_v1';
const KEPT_MS = 7 * 24 * 60 * 60 * 1000;
const MOST_ROWS = 40;

export function routeKey(locations: readonly RouteLocation[]): string {
  return _grHash(locations.map(({ placeId, address }) => _geoNorm(placeId || address)).join('|'));
}

/** 32-bit FNV-1a over whole UTF-16 units. */
export function _grHash(text: string): string {
  let hash = 2166136261;
  for (let at = 0; at < text.length; at++) {
    hash = Math.imul(hash ^ text.charCodeAt(at), 16777619);
  }
  return (hash >>> 0).toString(36);
}

/** A route that is used again stays longer. */
export function _grCached(key: string): RouteLeg[] | null {
  const rows = freshRows();
  const hit = rows.findLast((row) => row.key === key);
  if (!hit) return null;
  writeRows([...rows.filter((row) => row !== hit), hit]);
  return hit.legs;
}

export function _grPut(key: string, legs: RouteLeg[]): void {
  writeRows([...freshRows().filter((row) => row.key !== key), { key, at: Date.now(), legs }]);
}

function freshRows(): Row[] {
  return parseList<Row>(readText(STORED_AS)).filter(
    (row) => isObject(row) && Date.now() - row.at <= KEPT_MS && Array.isArray(row.legs),
  );
}

function writeRows(rows: readonly Row[]): void {
  writeText(STORED_AS, JSON.stringify(rows.slice(-MOST_ROWS)));
}
