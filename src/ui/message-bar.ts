/** One short line near the bottom of the window; a new one replaces it at once. */
export function toast(message: string): void {
  void message;
}

/** The message bar with one action button, for 6 seconds. */
export function toastAction(message: string, label: string, action: () => void): void {
  void [message, label, action];
}
