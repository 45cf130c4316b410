import { start } from '#app/start';
import { changedVersion } from '#core/record-versions';
import type { Doc } from '#core/types';
import { storeSession } from '#data/backend-client';
import { lists } from '#data/lists';
import { setPushGate } from '#data/mode';
import { change } from '#data/records';
import { OWNER_TAG_KEY } from '#data/session';
import { openStorage, writesSettled, writeText } from '#data/storage';
import { pullOnce } from '#data/sync';
import { drainOutbox } from '#data/uploads';
import { fdocs } from '#features/documents/doc-list';
import { newDoc } from '#features/documents/doc-editor';
import { element } from '#ui/paint';
import { closeScreen } from '#ui/screens';
import { show, type TabId } from '#ui/tabs';
import { OWNER } from './large-business';
import * as searchBench from './search-bench';
import * as slotsBench from './slots-bench';
import { drawing, type Kept, timed } from './timing';

/** What the bench calls in the browser. Each answers milliseconds; a floor does the least of it. */
const bench = {
  /** Fetching and parsing the pages of a first pull. */
  async pullFloor(): Promise<number> {
    const begin = performance.now();
    await fetchAll();
    return performance.now() - begin;
  },

  /** A first pull on an empty device, until its records are in the lists. */
  async pull(): Promise<number> {
    await openStorage();
    storeSession({ access_token: 'token', refresh_token: 'once', user: { id: OWNER } });
    writeText(OWNER_TAG_KEY, OWNER);
    const begin = performance.now();
    if (!(await pullOnce())) throw new Error('The pull failed.');
    const time = performance.now() - begin;
    if (!(await writesSettled())) throw new Error('The device did not take the records.');
    return time;
  },

  /** The records alone, for their weight in memory. */
  async holdPlainObjects(): Promise<void> {
    Object.assign(globalThis, { held: (await fetchAll()).map(({ payload }) => payload) });
  },

  /** Reading all that the device holds and parsing it. */
  async startFloor(): Promise<number> {
    const begin = performance.now();
    const database = await answer(indexedDB.open('kestravon'));
    const rows = database.transaction('values').objectStore('values');
    const contents = await answer(rows.getAll());
    const parsed = contents.map((row) => (/^[[{]/.test(row) ? JSON.parse(row) : row));
    const time = performance.now() - begin;
    database.close();
    return parsed.length ? time : 0;
  },

  /** Putting a record and its outbox entry into IndexedDB. */
  async putFloor(round: number): Promise<Kept> {
    const opening = indexedDB.open('floor');
    opening.onupgradeneeded = () => opening.result.createObjectStore('rows');
    const database = await answer(opening);
    const doc = docOf(round);
    const kept = await timed(() => {
      const transaction = database.transaction('rows', 'readwrite', { durability: 'strict' });
      const rows = transaction.objectStore('rows');
      rows.put(doc, doc.id);
      rows.put({ type: 'docs', recordId: doc.id, op: 'upsert', ts: round }, `outbox ${doc.id}`);
      transaction.commit();
      return new Promise((resolve) => transaction.addEventListener('complete', resolve));
    });
    database.close();
    return kept;
  },

  /** What is on show when something changes. */
  async on(tab: TabId): Promise<void> {
    show(tab);
  },

  /** Saving one changed document while nothing can go up: until the device holds it. */
  async store(round: number): Promise<Kept> {
    setPushGate(false);
    const kept = await bench.save(round);
    setPushGate(true);
    await drainOutbox(1000);
    return kept;
  },

  /** Saving one changed document, with all that sync and the tab on show do about it. */
  async save(round: number): Promise<Kept> {
    return timed(() => {
      change('docs', docOf(round).id, { description: `Changed in round ${round}` });
      return writesSettled();
    });
  },

  /** The same change when it has been made on another device, from the backend's answer on. */
  async arrive(round: number): Promise<Kept> {
    const doc = docOf(round);
    const changed = { ...doc, description: `Changed elsewhere in round ${round}` };
    // Without the time of its own change it would lose against the one that was saved here before.
    const payload = changedVersion(doc, changed, Date.now())!;
    const time = new Date(Date.UTC(2027, 0, 1) + round).toISOString();
    const row = { user_id: OWNER, type: 'docs', record_id: payload.id, payload, deleted: false };
    const text = JSON.stringify([{ ...row, updated_at: time, server_updated_at: time }]);
    const { fetch } = globalThis;
    globalThis.fetch = async () => new Response(text);
    const kept = await timed(async () => {
      await pullOnce();
      await writesSettled();
    });
    globalThis.fetch = fetch;
    return kept;
  },

  /** Sorting the documents by date and making bare elements of the first ones. */
  async listFloor(): Promise<number> {
    const place = document.body.appendChild(document.createElement('main'));
    const [, still] = await timed(() => {
      const docs = lists.docs.toSorted((a, b) => ((a.date ?? '') < (b.date ?? '') ? 1 : -1));
      const cards = docs.slice(0, 60).map((doc) => {
        const card = document.createElement('button');
        const { number, customerName, status, siteAddress, description, type, date } = doc;
        for (const text of [number, customerName, status, siteAddress, description, type, date]) {
          card.append(Object.assign(document.createElement('span'), { textContent: text }));
        }
        return card;
      });
      place.replaceChildren(...cards);
      document.body.getBoundingClientRect();
    });
    place.remove();
    return still;
  },

  /** The documents under another filter than the one before. */
  async list(round: number): Promise<number> {
    if (!document.querySelector('#s-docs.active')) show('docs');
    return drawing(() => fdocs(round % 2 ? 'active' : 'finalised'));
  },

  async schedule(): Promise<number> {
    show('clients');
    return drawing(() => show('week'));
  },

  async expenses(): Promise<number> {
    show('clients');
    return drawing(() => show('exp'));
  },

  async expensesYear(round: number): Promise<number> {
    return drawing(() => chooseYear('exp-fy', round));
  },

  async income(): Promise<number> {
    show('clients');
    return drawing(() => show('income'));
  },

  async incomeYear(round: number): Promise<number> {
    return drawing(() => chooseYear('fin-fy', round));
  },

  async newQuote(): Promise<number> {
    const time = await drawing(() => newDoc('quote'));
    closeScreen('m-doc');
    return time;
  },
};

Object.assign(globalThis, { bench: { ...bench, ...searchBench, ...slotsBench } });
// The same page serves the floors, which want nothing else in memory.
if (document.getElementById('app')) void start();

/** Another financial year than in the round before. */
function chooseYear(selectId: string, round: number): void {
  const select = element<HTMLSelectElement>(selectId);
  select.selectedIndex = (round % (select.length - 1)) + 1;
  select.dispatchEvent(new Event('change'));
}

function docOf(round: number): { -readonly [Field in keyof Doc]: Doc[Field] } {
  return lists.docs[(round * 997) % lists.docs.length]!;
}

async function fetchAll(): Promise<{ record_id: string; payload: object }[]> {
  const pages: { record_id: string; payload: object }[][] = [];
  let next = '';
  do {
    const response = await fetch(`/rest/v1/vlm_records?${next}`);
    pages.push(JSON.parse(await response.text()));
    next = `or=record_id.gt."${pages.at(-1)!.at(-1)?.record_id}"`;
  } while (pages.at(-1)!.length === 1000);
  return pages.flat();
}

function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result));
    request.addEventListener('error', () => reject(request.error));
  });
}
