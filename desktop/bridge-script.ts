/**
 * Runs in the window's page before the page's own scripts, on every load. What it gives the page
 * through `kestravonDesktop` is all that the page can reach of the host.
 */
import { contextBridge, ipcRenderer } from 'electron';
import type { ClickEvent, KestravonDesktop } from '#platform/desktop-bridge';
import { CHANNELS } from './channels';
import { refuseDrops } from './dropped-files';
import { watchVisibility } from './visibility-watch';

type ClickHandler = (click: ClickEvent) => void;

function exposeBridge(): void {
  const handlers: ClickHandler[] = [];
  const clicks: ClickEvent[] = [];

  const bridge: KestravonDesktop = {
    version: 1,
    platform: process.platform,
    notif: {
      schedule: (reminders) => ipcRenderer.invoke(CHANNELS.schedule, reminders),
      cancel: (entries) => ipcRenderer.invoke(CHANNELS.cancel, entries),
      getPending: () => ipcRenderer.invoke(CHANNELS.getPending),
      now: (notice) => ipcRenderer.invoke(CHANNELS.now, notice),
      permission: () => ipcRenderer.invoke(CHANNELS.permission),
      onAction(handler) {
        if (typeof handler !== 'function') return;
        handlers.push(handler);
        // The page's routers register seconds apart: a click that opened the window waits for each.
        for (const click of clicks) deliver(handler, click);
      },
    },
    tray: {
      getAutoStart: () => ipcRenderer.invoke(CHANNELS.getAutoStart),
      setAutoStart: (on) => ipcRenderer.invoke(CHANNELS.setAutoStart, !!on),
      staysOpen: () => ipcRenderer.invoke(CHANNELS.staysOpen),
    },
  };

  ipcRenderer.on(CHANNELS.click, (_event, click: ClickEvent) => {
    clicks.push(click);
    for (const handler of handlers) deliver(handler, click);
  });
  contextBridge.exposeInMainWorld('kestravonDesktop', bridge);
  ipcRenderer.send(CHANNELS.listening);
}

function deliver(handler: ClickHandler, click: ClickEvent): void {
  try {
    handler(click);
  } catch {
    // One router's failure must not keep the click from the others.
  }
}

function tellHost(line: string): void {
  try {
    ipcRenderer.send(CHANNELS.line, line);
  } catch {
    // The host is going: nobody is left to read the line.
  }
}

exposeBridge();
refuseDrops();
watchVisibility(tellHost, process.env.QARN_VIS_DEBUG === '1');
