/** What the parts of the wake word know of one another. */
export const wakeWord = {
  /** Whether the wake word may arm. */
  _wakeEnabled: true,
  /** The page's own capture is live. */
  _wakeActive: false,
  /** The phrase was heard, and its take hasn't started yet. */
  _wakeHandoff: false,
  /** As far as the page knows: the plug-in doesn't say when it stops. */
  _wakeNativeRunning: false,
  /** Why it couldn't be switched on last; empty when nothing is wrong. */
  _wakeSetupErr: '',
  /** Nothing fires before this time, in milliseconds. */
  _wakeWarmUntil: 0,
};

export const wakeHooks = {
  /** The phrase was heard: starts a take once the sound that says so is over. */
  heard: async (acknowledge: () => Promise<unknown>): Promise<void> => void acknowledge,
};
