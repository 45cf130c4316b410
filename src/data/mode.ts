/** Switches of the page that decide where records are kept and whether they travel. */

/** True from entering the demo until leaving it; every store key then maps to its demo twin. */
export let _isDemoMode = false;
/** The cloud-sync switch: false only in the demo. */
export let SB_ENABLED = true;
/** The push gate: uploads wait until a pull has merged the backend's data into the device's. */
export let _sbPulled = false;

export function setDemoMode(on: boolean): void {
  _isDemoMode = on;
}

export function setSyncEnabled(on: boolean): void {
  SB_ENABLED = on;
}

export function setPushGate(open: boolean): void {
  _sbPulled = open;
}
