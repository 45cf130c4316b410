/**
 * Makes a phone of a browser window: the page finds what a phone build gives it, played by what the
 * browser can do. It runs before the page's own script, which looks once whether it's on a phone.
 * The camera needs no stand-in: the page asks for photos with file inputs.
 */
import type { PhoneApp } from '#platform/phone-plugins';
import { browserSpeech } from '#platform/browser-speech';
import { notifications } from './notifications';
import { pushService } from './push-service';
import { fileStore, fileViewer, shareSheet } from './share-sheet';

const speech = browserSpeech();
const app: PhoneApp = {
  // The browser's own Back button does the same through the page's history.
  addListener: () => undefined,
  exitApp: () => window.close(),
};

globalThis.phoneBridge = {
  isNativePlatform: () => true,
  getPlatform: () => 'android',
  Plugins: {
    App: app,
    FileViewer: fileViewer,
    Filesystem: fileStore,
    LocalNotifications: notifications,
    PushNotifications: pushService,
    Share: shareSheet,
    ...(speech && { TextToSpeech: speech }),
  },
};
