// @ts-check

/** The shell that npm runs a script in. It may end before there is anything to stop. */
const shell = process.ppid;

/**
 * Calls `stop` once, whichever way this process is to end.
 * @param {() => unknown} stop
 */
export function onStop(stop) {
  let stopping = false;
  const stopOnce = () => {
    if (!stopping) stop();
    stopping = true;
  };
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, stopOnce);
  // A killed npm takes only its shell along: no signal comes here.
  if (process.env.npm_lifecycle_event) {
    setInterval(() => process.ppid !== shell && stopOnce(), 500).unref();
  }
}
