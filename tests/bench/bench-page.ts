import { storeSession } from '#data/backend-client';
import { lists, readLists } from '#data/lists';
import { setPushGate } from '#data/mode';
import { AUTH_KEY, OWNER_TAG_KEY, type Session, setSession } from '#data/session';
import { openStorage, readText, writesSettled, writeText } from '#data/storage';
import { K, save } from '#data/store';
import { pullOnce, syncHooks } from '#data/sync';
import { docsTab, fdocs } from '#features/documents/doc-list';
import { paint } from '#ui/paint';
import { OWNER } from './large-business';

/** What the bench calls in the browser. Each answers milliseconds; a floor does the least of it. */
const bench = {
  /** Fetching and parsing the pages of a first pull. */
  async pullFloor(): Promise<number> {
    const start = performance.now();
    const pages: { record_id: string }[][] = [];
    let next = '';
    do {
      const response = await fetch(`/rest/v1/vlm_records?${next}`);
      pages.push(JSON.parse(await response.text()));
      next = `or=record_id.gt."${pages.at(-1)!.at(-1)?.record_id}"`;
    } while (pages.at(-1)!.length === 1000);
    return performance.now() - start;
  },

  /** A first pull on an empty device, until its records are in the lists. */
  async pull(): Promise<number> {
    await openStorage();
    storeSession({ access_token: 'token', refresh_token: 'once', user: { id: OWNER } });
    writeText(OWNER_TAG_KEY, OWNER);
    syncHooks.rowsArrived = readLists;
    const start = performance.now();
    if (!(await pullOnce())) throw new Error('The pull failed.');
    const time = performance.now() - start;
    if (!(await writesSettled())) throw new Error('The device did not take the records.');
    return time;
  },

  /** Reading all that the device holds and parsing it. */
  async startFloor(): Promise<number> {
    const start = performance.now();
    const database = await answer(indexedDB.open('kestravon'));
    const rows = database.transaction('values').objectStore('values');
    const contents = await answer(rows.getAll());
    const parsed = contents.map((row) => (/^[[{]/.test(row) ? JSON.parse(row) : row));
    const time = performance.now() - start;
    database.close();
    return parsed.length ? time : 0;
  },

  /** Reads the business, for the measurements that work on it. */
  async open(): Promise<void> {
    await openStorage();
    setSession(JSON.parse(readText(AUTH_KEY) ?? 'null') as Session | null);
    readLists();
  },

  /** Turning the whole list of documents into text once. */
  async saveFloor(): Promise<number> {
    return blocking(() => JSON.stringify(lists.docs));
  },

  /** Saving one changed document, what sync does about it in the same turn included. */
  async save(round: number): Promise<number> {
    setPushGate(true);
    const doc = lists.docs[(round * 997) % lists.docs.length]!;
    doc.description = `Changed in round ${round}`;
    const time = await blocking(() => save(K.docs, lists.docs));
    await writesSettled();
    return time;
  },

  /** Sorting the documents by date and making bare elements of the first ones. */
  async listFloor(): Promise<number> {
    return blocking(() => {
      const docs = lists.docs.toSorted((a, b) => ((a.date ?? '') < (b.date ?? '') ? 1 : -1));
      const cards = docs.slice(0, 60).map((doc) => {
        const card = document.createElement('button');
        const { number, customerName, status, siteAddress, description, type, date } = doc;
        for (const text of [number, customerName, status, siteAddress, description, type, date]) {
          card.append(Object.assign(document.createElement('span'), { textContent: text }));
        }
        return card;
      });
      document.body.replaceChildren(...cards);
      document.body.getBoundingClientRect();
    });
  },

  /** The documents under another filter than the one before. */
  async list(round: number): Promise<number> {
    const tab = document.createElement('main');
    document.body.replaceChildren(tab);
    paint(tab, docsTab());
    return blocking(() => {
      fdocs(round % 2 ? 'active' : 'finalised');
      document.body.getBoundingClientRect();
    });
  },
};

Object.assign(globalThis, { bench });

/** How long the page answers nobody else: to the end of the turn, its promises included. */
async function blocking(work: () => void): Promise<number> {
  const start = performance.now();
  const over = nextTask();
  work();
  await over;
  return performance.now() - start;
}

function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.addEventListener('message', () => resolve());
    port1.start();
    port2.postMessage(null);
  });
}

function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result));
    request.addEventListener('error', () => reject(request.error));
  });
}
