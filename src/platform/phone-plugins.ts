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
  Contacts: ContactBook;
  Device: PhoneDevice;
  FileViewer: FileViewer;
  Filesystem: FileStore;
  LocalNotifications: LocalNotifications;
  PushNotifications: PushNotifications;
  /** The app's own listener for its wake word. */
  QarnWake: WakePlugin;
  Share: ShareSheet;
  SpeechRecognition: SpeechRecogniser;
  TextToSpeech: TextToSpeech;
  VoiceRecorder: VoiceRecorder;
}

export interface PhoneApp {
  addListener(event: 'backButton', handler: () => void): unknown;
  exitApp(): void;
}

interface BrowserTab {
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

export interface ContactBook {
  checkPermissions(): Promise<{ contacts: string }>;
  requestPermissions(): Promise<{ contacts: string }>;
  /** Lets the person pick one; nothing when they go back. */
  pick(wanted: {
    fields: readonly ('name' | 'phones' | 'emails' | 'company' | 'addresses')[];
  }): Promise<PhoneContact | null | undefined>;
}

export interface PhoneContact {
  name?: string;
  company?: string;
  phones?: readonly string[];
  emails?: readonly string[];
  addresses?: readonly { street?: string; city?: string; region?: string; postcode?: string }[];
}

interface PhoneDevice {
  /** Stays the same when the app is installed again. */
  getId(): Promise<{ identifier?: string }>;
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

export interface PushMessage {
  data?: { kind?: string };
}

export interface PushNotifications {
  /** The push service gives a token after each `register`, and whenever it changes. */
  addListener(event: 'token', listener: (token: { value?: string }) => void): unknown;
  addListener(event: 'refused', listener: (failure: unknown) => void): unknown;
  addListener(event: 'received' | 'tapped', listener: (message: PushMessage) => void): unknown;
  checkPermissions(): Promise<{ receive: string }>;
  requestPermissions(): Promise<{ receive: string }>;
  register(): Promise<void>;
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

export interface Listener {
  remove(): unknown;
}

/** What older plug-ins lack is optional. */
export interface SpeechRecogniser {
  requestPermissions?(): Promise<unknown>;
  requestPermission?(): Promise<unknown>;
  start(options: {
    language: string;
    maxResults: number;
    partialResults: boolean;
    popup: boolean;
  }): Promise<unknown>;
  /** May never say that it has ended. */
  stop(): Promise<unknown>;
  isListening?(): Promise<{ listening?: boolean }>;
  addListener(
    event: 'partialResults',
    listener: (event: { matches?: readonly string[] }) => void,
  ): Promise<Listener>;
  addListener(
    event: 'listeningState',
    listener: (event: { status?: 'started' | 'stopped' }) => void,
  ): Promise<Listener>;
  removeAllListeners(): Promise<unknown>;
}

export interface VoiceRecorder {
  canDeviceVoiceRecord(): Promise<{ value?: boolean }>;
  requestAudioRecordingPermission(): Promise<{ value?: boolean }>;
  startRecording(): Promise<unknown>;
  stopRecording(): Promise<{ value?: VoiceRecording }>;
}

export interface VoiceRecording {
  recordDataBase64?: string;
  msDuration?: number;
  mimeType?: string;
}

export interface WakePlugin {
  start(): Promise<{ running?: boolean } | undefined>;
  /** Answers once the microphone is free. */
  stop(): Promise<unknown>;
  setEnabled(options: { enabled: boolean }): Promise<unknown>;
  /** Answers once the phone's audio is in its loud mode. */
  setLoud?(options: { on: boolean }): Promise<unknown>;
  getDiag?(): Promise<WakeSnapshot>;
  mark?(options: { label: string }): Promise<unknown>;
  clearDiag?(): Promise<unknown>;
  /** The phrase was heard: a sound of `ackMs` milliseconds plays now. */
  addListener(event: 'wake', listener: (event: { ackMs?: number }) => void): unknown;
}

/** What the plug-in has noted of its own listening. Times are in milliseconds. */
export interface WakeSnapshot {
  ok?: boolean;
  now?: number;
  running?: boolean;
  enabled?: boolean;
  threshold?: number;
  /** At this level or below the microphone counts as dead, and after so many seconds it's cycled. */
  wedgeRmsMax?: number;
  wedgeSeconds?: number;
  rms?: number;
  peak?: number;
  lowSecs?: number;
  dropped?: number;
  fires?: number;
  nearMisses?: number;
  heals?: number;
  audioMode?: number;
  modeResets?: number;
  lastFireAt?: number;
  lastHealAt?: number;
  nearMissFloor?: number;
  levels?: readonly WakeLevel[];
  events?: readonly WakeEvent[];
}

/** One second of listening. */
export interface WakeLevel {
  t: number;
  rms?: number;
  peak?: number;
  lowSecs?: number;
  score?: number;
}

export interface WakeEvent {
  t: number;
  type: string;
  score?: number;
  label?: string;
  rms?: number;
}
