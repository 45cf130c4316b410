import type { TextToSpeech } from './browser-speech';
import type { LocalNotifications } from './local-notifications';

/**
 * Everything that phone builds offer the page, by the name it goes under. Elsewhere most are
 * missing: `plugin()` answers undefined, and callers do without.
 */
export interface PhonePlugins {
  /** The app's own window on a phone. */
  App: PhoneApp;
  /** A tab of the browser over the app. */
  Browser: BrowserTab;
  /** Tap to Pay. */
  CardReader: CardReader;
  FileViewer: FileViewer;
  Filesystem: FileStore;
  LocalNotifications: LocalNotifications;
  Share: ShareSheet;
  TextToSpeech: TextToSpeech;
}

export interface PhoneApp {
  addListener(event: 'backButton', handler: () => void): unknown;
  exitApp(): void;
}

export interface BrowserTab {
  open(options: { url: string }): Promise<void>;
  addListener(event: 'browserFinished', listener: () => void): Promise<{ remove(): unknown }>;
}

export interface CardReader {
  initialize(options: { tokenEndpoint: string; simulated: boolean }): Promise<unknown>;
  simulateCard?(options: { card: string }): Promise<unknown>;
  addListener(
    event: 'readers',
    listener: (event: { readers?: unknown[] }) => void,
  ): Promise<{ remove(): unknown }>;
  /** May never say that it has ended. */
  discoverReaders(options: { type: string; locationId: string }): Promise<unknown>;
  connectReader(options: { reader: unknown; merchantName: string }): Promise<unknown>;
  /** Takes over the screen until a card has been held to the phone. */
  collectPayment(options: { clientSecret: string }): Promise<unknown>;
  confirmPayment(): Promise<{ status?: string; paymentIntent?: { status?: string } } | undefined>;
  disconnectReader(): Promise<unknown>;
}

export interface FileStore {
  writeFile(file: {
    path: string;
    /** Base64 text. */
    data: string;
    directory: 'CACHE';
    recursive: true;
  }): Promise<{ uri: string }>;
}

export interface FileViewer {
  open(file: { url: string; title: string }): Promise<void>;
}

export interface ShareSheet {
  share(content: {
    url: string;
    files?: string[];
    text?: string;
    title: string;
    dialogTitle: string;
  }): Promise<unknown>;
}
