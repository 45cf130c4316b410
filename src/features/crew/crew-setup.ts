/** The form in which the business names a crew member and says what they drive. */
import { editedRecord } from '#core/records';
import { folded } from '#core/text';
import type { CrewMember } from '#core/types';
import { lists } from '#data/lists';
import { put } from '#data/records';
import { _rpSetSelect, _rpSyncBtn, openRecordPicker } from '#features/records/record-picker';
import { _vehPickerItems } from '#features/travel/vehicle-picker';
import { vehById, vehDetail, vehLabel } from '#features/travel/vehicles';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { control, element, focusField, html, nothing, paint, type TemplateResult } from '#ui/paint';
import { detailRow } from '#ui/details';
import { readTexts } from '#ui/form-texts';
import { pickField, screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { crewUnite } from './crew-leaving';
import { crewPushProfile } from './crew-profile';
import {
  _crewAgo,
  _crewJoined,
  crewById,
  crewCanAdd,
  crewList,
  currentSlot,
  slotNumber,
} from './crew-roster';

/** The fields of a member and the controls that hold them. */
const FIELDS = { name: 'crew-name', phone: 'crew-phone', vehicleId: 'crew-veh' } as const;

/** The member that the form is open on, and what its controls held then. */
let _crewEditId = '';
/**
 * Compared on saving with what the controls hold by then, so it must be read anew at each opening.
 */
let openedWith: Partial<Record<keyof typeof FIELDS, string>> = {};

export function crewSetupScreen(): TemplateResult {
  return screen({
    id: 'm-crewsetup',
    title: '',
    titleId: 'crew-setup-title',
    body: html`<p class="soft crew-intro" id="crew-setup-intro"></p>
      <label class="field">
        <span class="label">Name</span>
        <input id="crew-name" autocomplete="off" placeholder="e.g. Robbo" />
      </label>
      <label class="field">
        <span class="label">Phone</span>
        <input id="crew-phone" type="tel" autocomplete="off" placeholder="0400 000 000" />
      </label>
      <div id="crew-veh-row">
        ${pickField({
          id: 'crew-veh',
          label: 'Vehicle they drive',
          icon: 'car',
          open: openCrewVehiclePicker,
        })}
        <select id="crew-veh" hidden @change=${syncCrewVehBtn}></select>
      </div>
      <p class="hint">
        They set their own home address the first time they log a trip — you’ll see it here when
        they do.
      </p>
      <dl class="details" id="crew-setup-details"></dl>`,
    footer: html`<button type="button" class="btn gold" @click=${saveCrewSetup}>Save</button>`,
    onClosed: () => (_crewEditId = ''),
  });
}

/**
 * Fills the form for a member, with other wording when they have just joined. An id without a
 * record opens it empty, and saving then makes the record under that id.
 */
export function openCrewSetup(id: string, justJoined = false): void {
  const member: CrewMember = crewById(id) ?? { id };
  const { name = '', phone = '', vehicleId = '', homeAddr, lastSeen } = member;
  openScreen('m-crewsetup');
  _crewEditId = id;
  paint('crew-setup-title', justJoined ? "They're in" : name || 'Crew member');
  paint(
    'crew-setup-intro',
    justJoined
      ? "Give them a name so you know who's who on your schedule."
      : `Crew slot ${slotNumber(id)} · joined ${_crewJoined(member.joinedAt)}`,
  );
  control('crew-name').value = name;
  control('crew-phone').value = phone;
  const vehicles = lists.vehicles.map((vehicle) => new Option(vehLabel(vehicle), vehicle.id));
  // The blank option stands for no vehicle. The options are rebuilt at each opening and have to be
  // there before the member's vehicle is chosen, since a select can't hold a value it has no
  // option for.
  element('crew-veh').replaceChildren(new Option('', ''), ...vehicles);
  _rpSetSelect('crew-veh', vehicleId);
  // Read once all three controls are filled; any earlier it would take in texts left from the
  // member shown before.
  openedWith = readTexts(FIELDS);
  paint(
    'crew-setup-details',
    html`${homeAddr ? detailRow('Starts from', homeAddr) : nothing}
    ${lastSeen ? detailRow('Last seen', _crewAgo(lastSeen)) : nothing}`,
  );
  if (justJoined) focusField('crew-name');
}

/**
 * The select is hidden and merely holds the chosen id; what people see and tap is the button,
 * whose two lines are derived from it here. An id that matches no vehicle shows as "Not set yet".
 */
function syncCrewVehBtn(): void {
  // Without vehicles there is nothing to pick, so the whole row goes.
  element('crew-veh-row').hidden = !lists.vehicles.length;
  const vehicle = vehById(control('crew-veh').value);
  const [main, sub] = vehicle
    ? [vehLabel(vehicle), vehDetail(vehicle) || 'Tap to change']
    : ['Not set yet', 'Their trips get tagged to it automatically'];
  _rpSyncBtn('crew-veh-btn', 'crew-veh-main', 'crew-veh-sub', main, sub, vehicle !== null);
}

function openCrewVehiclePicker(): void {
  openRecordPicker({
    title: 'Vehicle',
    what: 'Which vehicle does this crew member drive?',
    searchPlaceholder: 'Search nickname, rego, make…',
    groups: [{ label: 'Your vehicles', items: _vehPickerItems() }],
    current: control('crew-veh').value,
    noneLabel: 'Not set yet',
    emptyText: 'No vehicles yet — add one in Settings.',
    // A pick changes the form alone; the member's record waits for Save.
    onPick: (id) => _rpSetSelect('crew-veh', id),
  });
}

/**
 * Takes everything from the form before closing it, stores the member, tells their phone, and asks
 * about a namesake last, when the new entry already stands in the roster.
 */
async function saveCrewSetup(): Promise<void> {
  // The member may have moved to a new phone while the form was open: if owner/3 is now among the
  // former ids of owner/5, the entry of owner/5 is saved. This comes before closeScreen because
  // onClosed empties `_crewEditId`.
  const id = currentSlot(_crewEditId);
  const form = readTexts(FIELDS);
  const { name } = form;
  closeScreen('m-crewsetup');
  if (!id) return;
  // Looked up again, since the record may have changed while the form was open. The joining time
  // is set here just for a member who has no record yet.
  const before: CrewMember = crewById(id) ?? { id, joinedAt: Date.now() };
  // Their phone may have told meanwhile what they drive.
  const member = editedRecord(lists.crew, before, openedWith, form);
  put('crew', member);
  // A missing field and an empty one count as the same, so saving an untouched blank isn't news.
  // The phone number isn't compared because the profile doesn't carry it.
  const isNews = (field: 'name' | 'vehicleId') => (member[field] ?? '') !== (before[field] ?? '');
  // Has to follow `put`, as crewPushProfile reads the member from the stored records.
  if (isNews('name') || isNews('vehicleId')) crewPushProfile(id);
  toast(`${name || 'Your crew member'} is set up`);
  // Whoever has left may be back with a new phone: that one is theirs.
  if (crewCanAdd() && !member.removedAt) await settleTwin(id, name);
}

/** Somebody who joins with a new phone and a plain new code would stand on the crew twice. */
async function settleTwin(id: string, name: string): Promise<void> {
  // An empty name matches nobody, or all nameless members would pass for one person. Those who
  // have left aren't searched, and of several namesakes the first is taken.
  const twin =
    name && crewList().find((other) => other.id !== id && folded(other.name) === folded(name));
  if (!twin) return;
  const isSame = await ask(
    `You already have ${name} on the crew.\n\nSame person on a new phone?\n\nOK = retire the old entry and move everything across.\nCancel = keep both (two different people with the same name).`,
  );
  // The order of the two ids doesn't matter: crewUnite sorts them by when their connections were
  // linked. Of phones linked at 100 and 200, the entry of the first is retired; one without a
  // known connection counts as 0.
  if (isSame) await crewUnite(twin.id, id);
}
