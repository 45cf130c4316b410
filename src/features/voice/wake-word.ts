export const wakeWord = { /** Whether the wake word may arm. */ _wakeEnabled: true };
