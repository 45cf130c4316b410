import { _screenStack } from './screens';

/** Leads on to the next screen after a pause, unless the person has opened another one by then. */
export function leadOn(pause: number, open: () => void): void {
  const front = _screenStack.at(-1);
  setTimeout(() => {
    if (_screenStack.at(-1) === front) open();
  }, pause);
}
