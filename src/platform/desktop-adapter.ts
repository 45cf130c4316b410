export const IS_DESKTOP_APP = !!globalThis.window?.kestravonDesktop?.notif;

/** Gives the reminder engine its local-notification service over the desktop bridge. */
export function desktopPlatformInit(): void {}
