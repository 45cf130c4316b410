import { toast } from './message-bar';
import type { ScreenId } from './screen-ids';
import { _screenStack, closeScreen } from './screens';

/** Draws the record of an open screen as it is by now; once it has been deleted the screen closes. */
export function refreshShown<T>(
  screen: ScreenId,
  record: T | undefined,
  draw: (record: T) => void,
  what: string,
): void {
  if (!_screenStack.includes(screen)) return;
  if (record) {
    draw(record);
    return;
  }
  closeScreen(screen);
  toast(`This ${what} has been deleted`);
}
