/** The address book on its own screen: places get a name here, or are forgotten. */
import type { SavedAddress } from '#core/types';
import { lists } from '#data/lists';
import { change, find, remove } from '#data/records';
import { maySave } from '#data/roles';
import { ask } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { paintCards } from '#ui/long-list';
import { control, element, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { emptyState, iconButton, modal, screen } from '#ui/parts';
import { closeM, openM, openScreen } from '#ui/screens';
import { _saNorm } from './address-keys';
import { geoResolve } from './geocoding';
import { _saStore } from './saved-addresses';

const NICKNAME_EXAMPLE = 'e.g. Hardware Barn Bayside';

/**
 * The place whose nickname the dialog edits. nickSavedAddr sets it before opening and saveAddrNick
 * reads it on Save. It keeps its value after the dialog closes.
 */
let _nickAddrId = '';
/** Counts what the add form was opened and closed for: a late answer is none of the next one's. */
let _lookup = 0;

/**
 * Both dialogs are painted together with the screen, because the handlers below reach their fields
 * by id and need those elements to be on the page.
 */
export function addressScreens(): TemplateResult {
  return html`${screen({
    id: 'm-addresses',
    title: 'Addresses',
    actions: html`<button type="button" class="btn small" id="addr-add" @click=${openAddrAdd}>
      + Add
    </button>`,
    body: html`
      <p class="soft addr-summary" id="addr-summary"></p>
      <div id="addr-body"></div>
    `,
  })}
  ${nicknameModal()} ${addModal()}`;
}

function nicknameModal(): TemplateResult {
  return modal({
    id: 'm-addrnick',
    title: 'Nickname',
    z: 400,
    body: html`
      <p class="addr-line" id="an-addr"></p>
      <label class="field">
        <span class="label">Nickname</span>
        <input id="an-nick" autocomplete="off" placeholder=${NICKNAME_EXAMPLE} />
        <span class="hint">
          Type this name in any From/To field and the full address fills in. Leave blank to remove
          the nickname.
        </span>
      </label>
    `,
    footer: html`<button type="button" class="btn" @click=${() => closeM('m-addrnick')}>
        Cancel
      </button>
      <button type="button" class="btn gold" @click=${saveAddrNick}>Save</button>`,
  });
}

function addModal(): TemplateResult {
  return modal({
    id: 'm-addradd',
    title: 'Add Address',
    z: 400,
    body: html`
      <label class="field">
        <span class="label">Address</span>
        <input id="aa-addr" autocomplete="off" placeholder="e.g. 12 Smith St, Bayside QLD" />
      </label>
      <label class="field">
        <span class="label">Nickname (optional)</span>
        <input id="aa-nick" autocomplete="off" placeholder=${NICKNAME_EXAMPLE} />
      </label>
      <p class="soft" id="aa-status" role="status"></p>
    `,
    // Closing raises the count as well as opening, so an answer that comes after Cancel can't
    // write into the form or close it when it has been opened again.
    onClosed: () => _lookup++,
    footer: html`<button type="button" class="btn" @click=${closeAddrAdd}>Cancel</button>
      <button type="button" class="btn gold" id="aa-save" @click=${saveAddrNew}>Save</button>`,
  });
}

export function openAddresses(): void {
  renderAddresses();
  openScreen('m-addresses');
}

/**
 * The permission is asked again on each rendering, here for the Add button and below for the cards
 * and the summary.
 */
export function renderAddresses(): void {
  element('addr-add').hidden = !maySave('savedAddrs');
  // Entries without an address are left out. The most used come first and ties go to the latest
  // use, with a missing number counting as 0: of (uses 3, last 10), (uses 3, last 20) and (uses 5,
  // last 1) the order is the third, the second, the first. Neither filter nor toSorted touches the
  // shared list.
  const places = lists.savedAddrs
    .filter(({ address }) => address)
    .toSorted(
      (one, other) =>
        (other.uses ?? 0) - (one.uses ?? 0) || (other.lastUsed ?? 0) - (one.lastUsed ?? 0),
    );
  paint('addr-summary', summary(places));
  if (places.length) paintCards('addr-body', places, placeCard);
  else paint('addr-body', noPlaces());
}

function summary(places: readonly SavedAddress[]): TemplateResult | string {
  if (!places.length) return 'Places you use get remembered here automatically.';
  const nicknamed = places.filter(({ nick }) => nick).length;
  // Zero has already returned above, so only a count of one takes the singular.
  const noun = places.length > 1 ? 'saved places' : 'saved place';
  const offer = maySave('savedAddrs') ? ' — tap one to nickname it' : '';
  return html`<b>${places.length}</b> ${noun} · ${nicknamed} nicknamed${offer}`;
}

function noPlaces(): TemplateResult {
  const hint =
    'Every address you use for a job or trip is saved here automatically. Give one a nickname, ' +
    'such as “Hardware Barn Bayside”, and type that when logging KMs.';
  return emptyState('pin', 'No addresses yet', hint);
}

/**
 * The title falls back from nickname to label to address. Without the right to save, it is a plain
 * span instead of a button, and the button to forget the place is left out.
 */
function placeCard({ id, nick, label, address, uses = 0 }: SavedAddress): TemplateResult {
  const name = nick || label || address || '';
  const isEditor = maySave('savedAddrs');
  return html`<div class="card edge addr ${nick ? 'gold' : ''}">
    ${
      isEditor
        ? html`<button type="button" class="cover card-title" @click=${() => nickSavedAddr(id)}>
            ${name}
          </button>`
        : html`<span class="card-title">${name}</span>`
    }
    <span class="card-line">${address}</span>
    <span class="card-side">
      ${uses}× ${isEditor ? iconButton('close', `Forget ${name}`, () => delSavedAddr(id)) : nothing}
    </span>
  </div>`;
}

function nickSavedAddr(id: string): void {
  // The card only holds an id, and the record may be gone by the time of the tap, so it is looked
  // up afresh; then nothing opens.
  const entry = find('savedAddrs', id);
  if (!entry) return;
  _nickAddrId = id;
  paint('an-addr', entry.address ?? '');
  control('an-nick').value = entry.nick ?? '';
  openM('m-addrnick');
  // Focus comes after opening, since a field that isn't shown can't take it.
  control('an-nick').focus();
}

function saveAddrNick(): void {
  const nick = control('an-nick').value.trim();
  // If the place was deleted while the dialog stood open, nothing is saved and no message appears;
  // the dialog just closes.
  if (find('savedAddrs', _nickAddrId)) {
    // Passing the place's own id lets somebody save an unchanged nickname without a clash. On a
    // real clash the dialog stays open with the text still in it.
    if (isTaken(nick, 'an-nick', _nickAddrId)) return;
    // A blank field is stored as undefined rather than as an empty text, which is how a nickname
    // is removed.
    change('savedAddrs', _nickAddrId, { nick: nick || undefined });
    toast(nick ? savedAs(nick) : 'Nickname removed');
  }
  closeM('m-addrnick');
}

function savedAs(nick: string): string {
  return `Saved — type “${nick}” in any From/To field`;
}

/** Says so when a nickname would also mean another place. */
function isTaken(nick: string, field: string, ignoredId?: string): boolean {
  const other = _saNickClash(nick, ignoredId);
  if (!other) return false;
  toast(`“${nick}” is already used for ${other.nick || other.label || other.address}`);
  flashField(field);
  return true;
}

/**
 * Finds another place that the nickname would also stand for, be it by that place's nickname or by
 * its key. Both sides are compared as _saNorm writes them, so “Barn, Bayside” clashes with “barn
 * bayside”. A blank nickname clashes with nothing, so many places can go without one.
 */
function _saNickClash(nick: string, ignoredId?: string): SavedAddress | null {
  const key = _saNorm(nick);
  if (!key) return null;
  const clashes = (entry: SavedAddress) =>
    entry.id !== ignoredId && (entry.key === key || _saNorm(entry.nick) === key);
  return lists.savedAddrs.find(clashes) ?? null;
}

function openAddrAdd(): void {
  // From here on, an answer to a lookup of an earlier opening no longer matches the count.
  _lookup++;
  control('aa-addr').value = '';
  control('aa-nick').value = '';
  showLookup('', false);
  openM('m-addradd');
  control('aa-addr').focus();
}

/**
 * Sets button and status together, so that each outcome that leaves the form open also gives the
 * button its “Save” label back.
 */
function showLookup(status: string, busy: boolean): void {
  const button = element('aa-save');
  button.classList.toggle('busy', busy);
  paint(button, busy ? 'Checking…' : 'Save');
  paint('aa-status', status);
}

function closeAddrAdd(): void {
  closeM('m-addradd');
}

/** An address is saved only when it was located. */
function saveAddrNew(): void {
  const address = control('aa-addr').value.trim();
  const nick = control('aa-nick').value.trim();
  if (!address) {
    toast('Enter an address');
    flashField('aa-addr');
    return;
  }
  // Checked before the lookup, so a taken nickname costs no request. No id is ignored, because
  // there is no entry yet that could own the name.
  if (isTaken(nick, 'aa-nick')) return;
  // This has to come before geoResolve, which answers at once for a known or recently missed
  // address; painted afterwards, “Checking…” would cover the result.
  showLookup('Looking up the address…', true);
  const asked = _lookup;
  geoResolve(address, (place) => {
    // If the form was opened at count 4 and closed since, the count is 5 and the answer is
    // dropped. That doesn't cancel the lookup itself: geocoding still hands a place that it found
    // to the address book, but without the nickname.
    if (asked !== _lookup) return;
    // The form stays open with its text for another try. The same address gets this answer again
    // without a request for ten minutes.
    if (!place) {
      showLookup('Couldn’t find that address — try adding the suburb or state.', false);
      return;
    }
    // geoResolve passes on only the place, so storing it here is what yields the entry whose id
    // the nickname needs.
    const entry = _saStore(address, place);
    if (nick) change('savedAddrs', entry?.id, { nick });
    closeAddrAdd();
    toast(nick ? savedAs(nick) : 'Address saved');
  });
}

async function delSavedAddr(id: string): Promise<void> {
  const entry = find('savedAddrs', id);
  if (!entry) return;
  // The address is shown rather than the nickname, and the record is removed only after a yes.
  const question = `Forget this address?\n${entry.address}`;
  if (await ask(question, { yes: 'Forget', danger: true })) remove('savedAddrs', id);
}
