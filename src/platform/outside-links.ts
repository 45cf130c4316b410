/** Opens an address outside the app, once: in the desktop shell the host hands it to the system. */
export function _openExternal(address: string): void {
  window.open(address, '_blank', 'noopener');
}
