import Sortable from 'sortablejs';
import { encodeDocument } from '../contract/powerups/frame.ts';
import type { QZ_Kanban_ID } from '../pages/internal/editor/components/powerups/kanban/QZ_Kanban_ID.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted } from './support/editor.ts';

const columns = Array.from({ length: 4 }, (_, list) => ({
  ...{ id: `list${list}`, title: `List ${list}` },
  cards: Array.from({ length: 125 }, (_, index) => ({
    id: `${list}-${index}`,
    title: `Card ${index}`,
    description: 'Some words',
    priority: 'low',
  })),
}));
const settings = `<property name="kanbanData" type="String">${encodeDocument({ columns, settings: {} })}</property>
  <property name="autoSize" type="Boolean">false</property>`;
const editor = await openEditor();
await editor.show(`<component type="Page" w="0" h="0"><settings></settings><children>
  <component type="QZ_Kanban_ID" eid="k" cid="k" x="0" y="0" w="1216" h="600"><settings>${settings}</settings></component></children></component>`);
editor.showBox({ x: 0, y: 0, width: 1216, height: 600 });
await editor.whenLoaded(60_000);
const kanban = editor.page?.getComponentByCID('k') as QZ_Kanban_ID;
const framed = kanban.frame.element?.contentDocument as Document;

// The same elements with the same styles, under the library alone.
const bare = Object.assign(document.createElement('div'), {
  style: 'position: fixed; inset: 0',
  innerHTML: framed.body.innerHTML,
  hidden: true,
});
await import('../pages/modules/components/QZ_Kanban_ID/kanban.css');
document.body.append(bare);
for (const list of bare.querySelectorAll<HTMLElement>('.kanban-cards'))
  Sortable.create(list, { group: 'cards', forceFallback: true, fallbackOnBody: true, fallbackTolerance: 3, animation: 100 });

/** Takes the first card of one list to the top of the next. The time that the library waits by its own timers does not count. */
async function move(root: ParentNode, whenStored: () => Promise<unknown>): Promise<number> {
  const [card, target] = Array.from(root.querySelectorAll('.kanban-cards'), (list) => list.querySelector('article')) as unknown as [
    Element,
    Element,
  ];
  const { left, top } = target.getBoundingClientRect();
  const point = (type: string, clientX: number, clientY: number) =>
    card.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true, pointerType: 'mouse', clientX, clientY }));
  const steps = [
    () => point('pointerdown', 40, top + 4),
    () => point('pointermove', 60, top + 4),
    () => point('pointermove', left + 40, top + 4),
    () => Promise.all([whenStored(), point('pointerup', left + 40, top + 4)]),
  ];
  let time = 0;
  for (const step of steps) {
    time += await elapsed(async () => {
      await step();
      await painted();
    });
    await new Promise((resolve) => setTimeout(resolve, 250));
  }
  if (target.parentElement?.querySelector('article') === target) throw new Error('The card did not move');
  return time;
}

const saved = () => new Promise((resolve) => addEventListener('message', resolve, { once: true }));

/** Dragging one of 500 cards to another list until it is stored and painted, against the bare sortable list. */
export default {
  limit: 2,
  pairs: 5,
  ours: () => {
    bare.hidden = true;
    return move(framed, saved);
  },
  bare: async () => {
    bare.hidden = false;
    await painted();
    return move(bare, async () => {});
  },
} satisfies Benchmark;
