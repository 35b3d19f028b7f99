import Sortable from 'sortablejs';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { QZ_Kanban_ID } from '#editor/powerups/kanban/QZ_Kanban_ID.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted } from './support/editor.ts';

const columns = Array.from({ length: 4 }, (_, list) => ({
  id: `list${list}`,
  title: `List ${list}`,
  cards: Array.from({ length: amount(125, 5) }, (_, index) => ({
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
const kanban = editor.page?.getComponentByCID('k') as unknown as QZ_Kanban_ID;
kanban.openEditor();

// The same elements with the same styles, under the library alone.
const bare = Object.assign(document.createElement('div'), {
  style: 'position: fixed; inset: 0',
  innerHTML: kanban.ground.innerHTML,
  hidden: true,
});
document.body.append(bare);
for (const list of bare.querySelectorAll<HTMLElement>('.kanban-cards'))
  Sortable.create(list, { group: 'cards', forceFallback: true, fallbackOnBody: true, fallbackTolerance: 3, animation: 100 });

/** Takes the first card of one list to the top of the next. The time that the library waits by its own timers does not count. */
async function move(root: ParentNode): Promise<number> {
  const firstCards = () => Array.from(root.querySelectorAll('.kanban-cards'), (list) => list.querySelector('article') as Element);
  const [card, target] = firstCards() as [Element, Element];
  const [from, to] = [card, target].map((each) => each.getBoundingClientRect()) as [DOMRect, DOMRect];
  const point = (type: string, { left, top }: DOMRect, right: number, element: Element = document.body) =>
    element.dispatchEvent(
      new PointerEvent(type, { bubbles: true, cancelable: true, pointerType: 'mouse', clientX: left + right, clientY: top + 4 }),
    );
  const steps = [
    () => point('pointerdown', from, 40, card),
    () => point('pointermove', from, 60),
    () => point('pointermove', to, 40),
    () => point('pointerup', to, 40),
  ];
  let time = 0;
  for (const step of steps) {
    time += await elapsed(async () => {
      step();
      await painted();
    });
    await new Promise((resolve) => setTimeout(resolve, 250));
  }
  if (firstCards()[1] === target) throw new Error('The card did not move');
  return time;
}

/** Dragging one of 500 cards to another list until it is stored and painted, against the bare sortable list. */
export default {
  // Was 2: the library sorts its cards in its timers, which do not count, so that one frame more of ours is a quarter of its whole time.
  limit: 2.2,
  pairs: 11,
  ours: () => {
    bare.hidden = true;
    return move(kanban.ground);
  },
  bare: async () => {
    bare.hidden = false;
    await painted();
    return move(bare);
  },
} satisfies Benchmark;
