/** Lists of cards that stay quick with thousands of records. */
import { guard } from 'lit-html/directives/guard.js';
import { drawRecord } from './odd-records';
import { element, html, paint, repeat, type TemplateResult } from './paint';

/** Full rows in grids of two, three and four columns. */
const BATCH = 60;
/** How far from the end of what is drawn the next batch is. */
const AHEAD = '2000px';

/** How much of each list the person has scrolled to, in batches. */
const drawn = new WeakMap<HTMLElement, number>();
const observers = new WeakMap<HTMLElement, IntersectionObserver>();

/** Paints the first cards at once and the others as the person scrolls down to them. */
export function paintCards<T extends { id: string }>(
  place: string,
  records: readonly T[],
  card: (record: T) => TemplateResult,
): void {
  const list = element(place);
  // At its top, or on a tab that doesn't show, nobody needs what was scrolled to before.
  if (list.getBoundingClientRect().top > -innerHeight) drawn.delete(list);
  // Cards also show what isn't in their records: the same list is drawn anew where somebody asks for it.
  draw(list, [...records], card);
}

function draw<T extends { id: string }>(
  list: HTMLElement,
  records: readonly T[],
  card: (record: T) => TemplateResult,
): void {
  const count = drawn.get(list) ?? 1;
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
      if (!entries.some((entry) => entry.isIntersecting)) return;
      drawn.set(list, count + 1);
      draw(list, records, card);
    },
    { rootMargin: AHEAD },
  );
  observer.observe(list.lastElementChild!);
  observers.set(list, observer);
}
