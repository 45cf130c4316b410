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
    try {
      const { status } = await fetch(`/push?token=${token}`);
      if (status === 200) {
        for (const listener of messageListeners) listener({ data: { kind: 'rail' } });
      }
    } catch {
      await new Promise((resolve) => setTimeout(resolve, AGAIN_MS));
    }
  }
}
