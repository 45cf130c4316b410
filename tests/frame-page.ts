/** The real frame with a few screens of its own and no session: what frame.test.ts drives. */
import { installBackNavigation } from '#app/back-navigation';
import { mountFrame } from '#app/frame';
import { viewPhoto } from '#features/photos/photo-viewer';
import { installSwipeToDone, swipe } from '#features/schedule/swipe-gesture';
import { ask, tell } from '#ui/dialogs';
import { guardDoubleClicks } from '#ui/double-click';
import { paintCards } from '#ui/long-list';
import { toast, toastAction } from '#ui/message-bar';
import { element, html, paint } from '#ui/paint';
import { modal, screen } from '#ui/parts';
import type { ModalId, ScreenId } from '#ui/screen-ids';
import * as screens from '#ui/screens';
import { show } from '#ui/tabs';
import { setupAutocomplete } from '#ui/type-ahead';
import { followTyping } from '#ui/typed-fields';

/**
 * Gathers, in order, what has happened on the page. The tests read it and add to it through the
 * global `page`, so it has to stay the same array.
 */
const done: string[] = [];
const picked: string[] = [];

mountFrame();
installBackNavigation();
guardDoubleClicks();
followTyping();
installSwipeToDone((id) => done.push(id));

// The row gives the swipe something to take hold of, with an icon that must not start one. The
// tall block makes the tab long enough to scroll.
paint(
  's-week',
  html`<button id="opener" @click=${() => screens.openScreen('m-first' as ScreenId)}>Open</button>
    <div class="tlr" data-id="j1">
      <div class="tl-in" style="height: 80px"><button class="tl-ico">Map</button></div>
    </div>
    <div style="height: 3000px"></div>`,
);

const extra = document.createElement('div');
document.body.append(extra);
paint(
  extra,
  html`${screen({
    id: 'm-first' as ScreenId,
    onClosed: () => done.push('m-first closed'),
    title: 'First',
    body: html`<div class="field">
      <input id="work" />
      <div class="acd" id="work-ac"></div>
    </div>`,
    footer: html`<button class="btn gold">Save</button>
      <label><input type="checkbox" id="tick" /> Tick</label>
      <label for="far">Far</label><input type="checkbox" id="far" />`,
  })}
  ${screen({ id: 'm-second' as ScreenId, title: 'Second', body: 'Text' })}
  ${modal({ id: 'm-one' as ModalId, title: 'One', body: html`<div id="one">Text</div>`, z: 400 })}
  ${modal({ id: 'm-two' as ModalId, title: 'Two', body: 'Text', z: 420 })}`,
);
const options = {
  items: () => ['Tile a floor', 'Regrout a shower', 'Replace a tile'],
  onPick: (item: string) => picked.push(item),
};
setupAutocomplete('work', 'work-ac', options);
// Setting up the same field twice is deliberate: a pick must still reach `picked` once, not twice.
setupAutocomplete('work', 'work-ac', options);

/**
 * Enough cards for the list to be drawn in batches, with the ids c0 to c599.
 */
const cards = Array.from({ length: 600 }, (_, at) => ({ id: `c${at}` }));

/**
 * The casts to plain `string` let the tests pass the ids above, which the app's own id types don't
 * know.
 */
const page = {
  ...screens,
  // Screens of the test's own.
  openScreen: screens.openScreen as (id: string) => void,
  closeScreen: screens.closeScreen as (id: string) => void,
  openM: screens.openM as (id: string) => void,
  closeM: screens.closeM as (id: string) => void,
  ask,
  tell,
  toast,
  toastAction,
  show,
  html,
  paint,
  paintLongList: () => paintCards('s-jobs', cards, ({ id }) => html`<p class="card">${id}</p>`),
  element,
  swipe,
  viewPhoto,
  done,
  picked,
};
export type FramePage = typeof page;
// As a global, `page` can be reached by functions that the tests run in the browser. They import
// only its type, so none of this code runs in their own process.
Object.assign(globalThis, { page });
