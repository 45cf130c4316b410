import { wait } from '#core/waits';
import type { PushMessage, PushNotifications } from '#platform/phone-plugins';

/** The push service of a phone, played by the server that the page came from: it answers a knock. */

const TOKEN = 'push-token';
const AGAIN_MS = 5000;

const tokenListeners = new Set<(token: { value?: string }) => void>();
const messageListeners = new Set<(message: PushMessage) => void>();
let isListening = false;

export const pushService: PushNotifications = {
  addListener(event: string, listener: (detail: never) => void) {
    if (event === 'token') tokenListeners.add(listener as (token: { value?: string }) => void);
    if (event === 'received') messageListeners.add(listener as (message: PushMessage) => void);
  },
  checkPermissions: async () => ({ receive: 'granted' }),
  requestPermissions: async () => ({ receive: 'granted' }),
  async register() {
    const token = localStorage.getItem(TOKEN) ?? crypto.randomUUID();
    localStorage.setItem(TOKEN, token);
    for (const listener of tokenListeners) listener({ value: token });
    if (!isListening) void listen(token);
    isListening = true;
  },
};

async function listen(token: string): Promise<void> {
  for (;;) {
    const { status } = await fetch(`/push?token=${token}`).catch(() => Response.error());
    if (status === 200) {
      for (const listener of messageListeners) listener({ data: { kind: 'rail' } });
    } else if (status !== 204) {
      // Only the server itself holds its answer back until there's news.
      await wait(AGAIN_MS);
    }
  }
}
