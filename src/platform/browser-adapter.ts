/**
 * The page runs in a browser, in the desktop shell and on phones. On phones a native bridge offers
 * a table of plugins; here a web bridge stands in its place with what the browser itself can do.
 */
import { browserSpeech } from './browser-speech';
import type { PhonePlugins } from './phone-plugins';

export interface PluginBridge {
  isNativePlatform(): boolean;
  getPlatform(): string;
  Plugins: Partial<PhonePlugins>;
  /** Marks the stand-in that `webPlatformInit` installs. */
  isWebBridge?: true;
}

declare global {
  var phoneBridge: PluginBridge | undefined;
  /** The runtime of the wake word's model, once its script has loaded. */
  var ort: unknown;
}

export function _webIsNative(): boolean {
  try {
    return globalThis.phoneBridge?.isNativePlatform() === true;
  } catch {
    return false;
  }
}

/** True in a browser and in the desktop shell. Fixed before the web bridge is installed. */
export const IS_WEB_APP = !_webIsNative();

/** A plugin of the bridge by name, or undefined: callers then take their browser path. */
export function plugin<Name extends keyof PhonePlugins>(
  name: Name,
): PhonePlugins[Name] | undefined {
  return globalThis.phoneBridge?.Plugins?.[name];
}

/** Puts the web bridge in place; on a phone the native one stays. */
export function webPlatformInit(): void {
  if (!IS_WEB_APP) return;
  const speech = browserSpeech();
  globalThis.phoneBridge = {
    isNativePlatform: () => false,
    getPlatform: () => 'web',
    Plugins: {
      ...globalThis.phoneBridge?.Plugins,
      ...(speech && { TextToSpeech: speech }),
    },
    isWebBridge: true,
  };
}

const RUNTIME_WAIT_MS = 8000;
let _ortPromise: Promise<boolean> | undefined;

/** Whether the wake word's runtime is there, loading it on phones; never fails. */
export function _ortEnsure(): Promise<boolean> {
  if (globalThis.ort) return Promise.resolve(true);
  if (IS_WEB_APP) return Promise.resolve(false);
  _ortPromise ??= loadRuntime().then((present) => {
    // A failure is not kept: the next call tries again.
    if (!present) _ortPromise = undefined;
    return present;
  });
  return _ortPromise;
}

function loadRuntime(): Promise<boolean> {
  return new Promise((resolve) => {
    const script = document.createElement('script');
    const finish = () => {
      clearTimeout(timer);
      const present = !!globalThis.ort;
      if (!present) script.remove();
      resolve(present);
    };
    const timer = setTimeout(finish, RUNTIME_WAIT_MS);
    script.addEventListener('load', finish);
    script.addEventListener('error', finish);
    try {
      script.src = runtimeAddress();
      document.head.append(script);
    } catch (failure) {
      console.warn('[WAKE] the runtime could not be requested', failure);
      finish();
    }
  });
}

interface ScriptAddresses {
  createScriptURL(address: string): string;
}

interface TrustedTypesHost {
  trustedTypes?: { createPolicy(name: string, rules: ScriptAddresses): ScriptAddresses };
}

let runtimePolicy: ScriptAddresses | undefined;

/** The page's content policy takes script addresses only from makers that it names. */
function runtimeAddress(): string {
  const rules: ScriptAddresses = { createScriptURL: (address) => address };
  const host = globalThis as TrustedTypesHost;
  runtimePolicy ??= host.trustedTypes?.createPolicy('wake-runtime', rules) ?? rules;
  return runtimePolicy.createScriptURL('assets/ort.min.js');
}
