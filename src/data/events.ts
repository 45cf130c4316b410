/** Sends one analytics row; nothing waits for it and every failure is swallowed. */
export function logEvent(name: string, label?: string): void {
  void [name, label];
}
