import type { Backend } from '../backend';

export const THIS_MACHINE = 'this machine';

/**
 * Where a request comes from, for counting. Only this machine reaches the server by itself: all others
 * come through a proxy, which alone knows their addresses. It passes them on in a header, and callers can
 * send that header too, so it counts only where the settings name it, and of its entries only the last,
 * which is the proxy's own.
 */
export function callerAddress({ settings }: Backend, request: Request): string {
  const passedOn = settings.callerHeader ? request.headers.get(settings.callerHeader) : null;
  const address = passedOn?.split(',').at(-1)!.trim() ?? THIS_MACHINE;
  // Whoever has one IPv6 address has the whole network that its first four parts name.
  return address.split(':', 4).join(':');
}
