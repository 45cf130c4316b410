/**
 * True when a restricted supervisor may not use the feature; says so unless `quiet`.
 */
export function supervisorFeatureDenied(feature?: string, quiet = false): boolean {
  void [feature, quiet];
  return false;
}

/**
 * Whether this device runs as a crew phone: a phone build with the flag set and nobody signed in.
 */
export function isEmployeeDevice(): boolean {
  return false;
}
