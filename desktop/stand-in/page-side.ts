/** The stand-in's half in the page: the module that the bridge script asks for, and the links. */

export interface PageSetup {
  /** Name of the binding that leads to the host. */
  binding: string;
  /** Only the app's own page gets the bridge. */
  origin: string;
  process: { platform: string; env: Record<string, string | undefined> };
  /** Features of a document's window. */
  documentWindow: string;
}

export type HostCall = (
  kind: 'invoke' | 'send' | 'next' | 'open' | 'navigate',
  name?: string,
  ...values: unknown[]
) => Promise<unknown>;

type Listener = (event: object, ...values: unknown[]) => void;

/** Only this function's text reaches the page: it must use nothing that stands outside it. */
export function standInPage(
  setup: PageSetup,
  bridgeScript: (require: () => object, process: PageSetup['process']) => void,
): void {
  const scope = globalThis as unknown as Record<string, HostCall>;
  const host = scope[setup.binding]!;
  delete scope[setup.binding];
  if (window !== window.top || location.origin !== setup.origin) return;

  const listeners = new Map<string, Listener[]>();
  const electron = {
    contextBridge: {
      exposeInMainWorld(name: string, value: object) {
        Object.defineProperty(globalThis, name, { value: frozen(value), enumerable: true });
      },
    },
    ipcRenderer: {
      invoke: (name: string, ...values: unknown[]) => host('invoke', name, ...values),
      send: (name: string, ...values: unknown[]) => void host('send', name, ...values),
      on(name: string, listener: Listener) {
        listeners.set(name, [...(listeners.get(name) ?? []), listener]);
      },
    },
  };
  void receive();
  keepLinks();
  bridgeScript(() => electron, setup.process);

  function frozen(value: object): object {
    for (const part of Object.values(value)) if (typeof part === 'object') frozen(part);
    return Object.freeze(value);
  }

  async function receive(): Promise<void> {
    for (;;) {
      const [name, ...values] = (await host('next')) as [string, ...unknown[]];
      for (const listener of listeners.get(name) ?? []) listener({}, ...values);
    }
  }

  /** A page can't wait for the host before it opens a window or leaves, so the host is told after. */
  function keepLinks(): void {
    const openWindow = window.open.bind(window);
    window.open = (address = '') => {
      const url = URL.canParse(address, document.baseURI)
        ? new URL(address, document.baseURI).href
        : String(address);
      if (/^blob:/i.test(url)) return openWindow(url, '_blank', setup.documentWindow);
      if (/^data:/i.test(url)) return openWindow(inMemory(url), '_blank', setup.documentWindow);
      void host('open', url);
      return null;
    };
    window.addEventListener('click', followLink);
    window.navigation.addEventListener('navigate', (event) => {
      const { url } = event.destination;
      if (isThisPage(url) || event.downloadRequest !== null) return;
      event.preventDefault();
      void host('navigate', url);
    });
  }

  function isThisPage(url: string): boolean {
    const [page, here] = [url, location.href].map((address) => address.split(/[?#]/, 1)[0]);
    return page === here;
  }

  function followLink(event: MouseEvent): void {
    const link = event.composedPath().find((part) => part instanceof HTMLAnchorElement);
    if (link?.target !== '_blank' || link.download || event.defaultPrevented) return;
    event.preventDefault();
    window.open(link.href);
  }

  /** Chromium lets no page send a window to a "data:" address, only to a blob of the same bytes. */
  function inMemory(url: string): string {
    const comma = url.indexOf(',');
    const [type = '', ...marks] = url.slice('data:'.length, comma).split(';');
    const text = decodeURIComponent(url.slice(comma + 1));
    const content = marks.includes('base64')
      ? Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0))
      : text;
    // The blob belongs to the page's origin, where a document with scripts would read everything.
    const harmless = /^(image\/(?!svg)|application\/pdf)/i.test(type) ? type : 'text/plain';
    return URL.createObjectURL(new Blob([content], { type: harmless }));
  }
}
