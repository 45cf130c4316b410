import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PluginBridge } from './browser-adapter';

const SHARE = { share: async () => {} };

function bridge(native: () => boolean): PluginBridge {
  return { isNativePlatform: native, getPlatform: () => 'phone', Plugins: { Share: SHARE } };
}

/** The adapter as a page with this bridge loads it: what it runs in is decided on loading. */
async function loadWith(found: PluginBridge | undefined) {
  globalThis.phoneBridge = found;
  vi.resetModules();
  const adapter = await import('./browser-adapter');
  adapter.webPlatformInit();
  return adapter;
}

beforeEach(() => vi.stubGlobal('speechSynthesis', {}));

afterEach(() => {
  globalThis.phoneBridge = undefined;
  vi.unstubAllGlobals();
});

test('a phone keeps its own bridge', async () => {
  const phone = bridge(() => true);
  const { IS_WEB_APP, plugin } = await loadWith(phone);
  expect(IS_WEB_APP).toBe(false);
  expect(globalThis.phoneBridge).toBe(phone);
  expect(plugin('TextToSpeech')).toBeUndefined();
});

test.each([
  ['no bridge', undefined, undefined],
  ['a bridge that is not native', bridge(() => false), SHARE],
  [
    'a bridge that fails',
    bridge(() => {
      throw new Error('gone');
    }),
    SHARE,
  ],
])('with %s the page is a browser’s, and stays one', async (_what, found, share) => {
  const { _ortEnsure, _webIsNative, IS_WEB_APP, plugin } = await loadWith(found);
  expect([IS_WEB_APP, _webIsNative(), globalThis.phoneBridge?.getPlatform()]).toEqual([
    true,
    false,
    'web',
  ]);
  expect(plugin('Share')).toBe(share);
  expect(plugin('TextToSpeech')).toBeDefined();
  expect(await _ortEnsure()).toBe(false);
});
