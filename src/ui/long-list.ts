/** Lists of cards that stay quick with thousands of records. */
import { guard } from 'lit-html/directives/guard.js';
import { drawRecord } from './odd-records';
import { element, html, paint, repeat, type TemplateResult } from './paint';

/** Full rows in grids of two, three and four columns. */
const BATCH = 60;
/** How far below the window the next batch is drawn. */
const AHEAD_PX = 2000;

const observers = new WeakMap<HTMLElement, IntersectionObserver>();

/** Paints the first cards at once and the others as the person scrolls down to them. */
export function paintCards<T extends { id: string }>(
  place: string,
  records: readonly T[],
  card: (record: T) => TemplateResult,
): void {
  const list = element(place);
  // Cards also show what isn't in their records: the same list is drawn anew where somebody asks for it.
  draw(list, [...records], card, Math.max(1, batchesInReach(list)));
}

/** Without those that were scrolled to before and lie far below by now, or on a tab that doesn't show. */
function batchesInReach(list: HTMLElement): number {
  const batches = [...list.querySelectorAll('.batch')].map((batch) =>
    batch.getBoundingClientRect(),
  );
  return batches.filter(({ top, height }) => height > 0 && top < innerHeight + AHEAD_PX).length;
}

function draw<T extends { id: string }>(
  list: HTMLElement,
  records: readonly T[],
  card: (record: T) => TemplateResult,
  count: number,
): void {
  const starts = Array.from({ length: count }, (_, batch) => batch * BATCH);
  // The guard leaves the batches above alone when only one more is drawn.
  paint(
    list,
    html`${repeat(
        starts,
        (start) => start,
        (start) =>
          guard(
            [records],
            () =>
              html`<div class="cards batch">
                ${repeat(
                  records.slice(start, start + BATCH),
                  (record) => record.id,
                  (record) => drawRecord(record, card),
                )}
              </div>`,
          ),
      )}
      <div></div>`,
  );

  observers.get(list)?.disconnect();
  if (count * BATCH >= records.length) return;
  const observer = new IntersectionObserver(
    (entries) => {
      if (entries.some((entry) => entry.isIntersecting)) draw(list, records, card, count + 1);
    },
    { rootMargin: `${AHEAD_PX}px` },
  );
  observer.observe(list.lastElementChild!);
  observers.set(list, observer);
}
