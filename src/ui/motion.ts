/** Whether this person has asked the system for less movement. */
export function calmMotion(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches;
}
