/**
 * The page runs in a browser, in the desktop shell and on phones. On phones a native bridge offers
 * a table of plugins; here a web bridge stands in its place with what the browser itself can do.
 */

export interface PluginBridge {
  isNativePlatform(): boolean;
  getPlatform(): string;
  Plugins: Record<string, unknown>;
}

export function _webIsNative(): boolean {
  return false;
}

/** True in a browser and in the desktop shell. Fixed before the web bridge is installed. */
export const IS_WEB_APP = !_webIsNative();

/** A plugin of the bridge by name, or undefined: callers then take their browser path. */
export function plugin<T>(name: string): T | undefined {
  void name;
  return undefined;
}

export function webPlatformInit(): void {}

export async function _ortEnsure(): Promise<boolean> {
  return false;
}
