import { afterEach, expect, test, vi } from 'vitest';
import { plugin } from './browser-adapter';
import { desktopPlatformInit } from './desktop-adapter';
import type { KestravonDesktop } from './desktop-bridge';
import type { ScheduledReminder } from './local-notifications';

const away = async () => {
  throw new Error('no host');
};

function startPage(notif?: Partial<KestravonDesktop['notif']>) {
  const classes = new Set<string>();
  vi.stubGlobal('window', notif ? { kestravonDesktop: { notif } } : {});
  vi.stubGlobal('document', { documentElement: { classList: classes } });
  vi.stubGlobal('phoneBridge', { isNativePlatform: () => false, Plugins: { App: {} } });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  desktopPlatformInit();
  return { classes, service: plugin('LocalNotifications') };
}

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('a browser gets no reminder service and no desktop looks', () => {
  expect(startPage()).toEqual({ classes: new Set(), service: undefined });
});

test('reminders cross the bridge as plain data', async () => {
  const schedule = vi.fn(async () => ({ ok: true, count: 2 }) as const);
  const { classes, service } = startPage({ schedule });
  const at = new Date('2026-03-02T09:00:00+10:00');
  const reminder = { id: 7, title: 'Upcoming job', body: 'Smith', extra: { kind: 'job' } };
  const onPhones = { smallIcon: 'leaf', iconColor: '#C8A24A', channelId: 'alerts' };
  await service!.schedule([
    { ...reminder, ...onPhones, schedule: { at, allowWhileIdle: true } },
    { id: 8 } as ScheduledReminder,
  ]);
  expect(schedule).toHaveBeenCalledWith([
    { ...reminder, schedule: { at: Date.UTC(2026, 2, 1, 23) } },
    { id: 8, title: 'Kestravon', body: '', extra: {}, schedule: { at: 0 } },
  ]);
  expect([classes, plugin('App')]).toEqual([new Set(['is-desktop']), {}]);
});

test('a host that fails empties the list and keeps the rebuild going, but not unheard', async () => {
  const { service } = startPage({ getPending: away, cancel: away, schedule: away });
  await expect(service!.getPending()).resolves.toEqual([]);
  await expect(service!.cancel([{ id: 7 }])).resolves.toBeUndefined();
  await expect(service!.schedule([])).rejects.toThrow('no host');
});
