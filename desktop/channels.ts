/** The messages between the page's bridge script and the host. */
export const CHANNELS = {
  // Requests of the page, each with an answer.
  schedule: 'notif:schedule',
  cancel: 'notif:cancel',
  getPending: 'notif:pending',
  now: 'notif:now',
  permission: 'notif:permission',
  getAutoStart: 'tray:get-auto-start',
  setAutoStart: 'tray:set-auto-start',
  staysOpen: 'tray:stays-open',
  // One way, page to host.
  listening: 'notif:listening',
  line: 'log:line',
  // One way, host to page.
  click: 'notif:click',
} as const;
