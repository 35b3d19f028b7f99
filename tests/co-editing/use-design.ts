/*
 * Carries out one randomly picked action on the design component of a page, from adding and
 * restyling elements to undo, redo and changes of pages. It first reads the current document and
 * draws ids and values from it, then picks one closure and runs it. Without a page to work on it
 * only sends a resize.
 */
import { pageOf } from '#contract/powerups/design.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { QZ_Design_ID } from '#editor/powerups/design/QZ_Design_ID.ts';
import type { randomNumbers } from '#editor/testing/random-edits.ts';

/** One thing that a user may do to the design of a page. */
export function useDesign(open: QZ_Page, { next, pick }: ReturnType<typeof randomNumbers>): void {
  const design = open.getComponentByCID('QZ_Design_ID') as QZ_Design_ID;
  const [title, color] = [`Text ${next(1000)}`, pick(['#112233', '#445566', '#778899'])];
  // An empty list gives an empty id instead of an error, so actions on a page without elements are
  // still sent.
  const oneOf = (items: readonly { readonly id: string }[]) => pick(items)?.id ?? '';
  const { document } = design;
  const page = document && pageOf(document);
  if (!page) {
    design.change('resizePage', { w: 1080, h: 1080 });
    return;
  }
  const { els } = page;
  // The two ids are drawn independently and may be the same element, so grouping, connecting or
  // moving an element relative to itself also occurs.
  const [id, other] = [oneOf(els), oneOf(els)];
  // This is the first text element in order. Without one the id is empty, and the write action
  // below does nothing.
  const text = els.find(({ type }) => type === 'text')?.id ?? '';
  const place = { x: next(800), y: next(800), width: 50 + next(300), height: 50 + next(300), angle: next(4) * 15, scale: 1 };
  // Both candidates are built before one is picked, so their random numbers are used up either
  // way.
  const added = pick([
    { type: 'shape', shape: pick(['rect', 'star', 'ellipse']), fill: color, x: next(800), y: next(800), w: 200, h: 150 },
    { type: 'text', text: title, size: 40, x: next(600), y: next(800), w: 300 },
  ]);
  const how = pick(['front', 'back', 'forward', 'backward'] as const);
  // Only the picked closure runs, and numbers drawn inside the others are not used up. The first
  // entry reins in growth: with 19 elements it adds one, with 20 it deletes the drawn ones
  // instead. Adding above an element and pasting have no such limit. The last entry does the same
  // for pages, adding up to the fourth and then deleting.
  pick([
    () => (els.length < 20 ? design.change('addEls', { els: [added] }) : design.change('delete', { ids: [id, other] })),
    () => design.change('addEls', { els: [added], above: id }),
    () => design.change('applyProp', { ids: [id], key: pick(['color', 'op', 'stroke']), value: pick([color, 0.5]) }),
    () =>
      design.change('applyProps', {
        els: [
          { id, stroke: color, sw: 1 + next(9) },
          { id: other, op: 0.5 },
        ],
      }),
    () =>
      design.change('applyTheme', { els: [{ id, shadow: pick([undefined, { x: 0, y: 8, blur: 24, color, op: 0.5 }]), radius: next(20) }] }),
    () => design.change('detach', { ids: [id, other] }),
    () => design.change('reshape', { things: [{ id, ...place }] }),
    () => design.change('order', { ids: [id], how }),
    () => design.change('move', { ids: [id], ref: other, after: next(2) === 0 }),
    () => design.change('group', { ids: [id, other] }),
    () => design.change('ungroup', { ids: [id] }),
    () => design.change('connect', { ids: [id, other] }),
    () => design.change('paste', { copies: { els: els.slice(0, 2) } }),
    () => text && design.change('write', { id: text, text: `${title} ${next(9)}` }),
    () => design.change('flag', { ids: [id], flag: pick(['hidden', 'locked']), on: next(3) === 0 }),
    () => next(3) === 0 && design.change('resizePage', { w: 1080, h: pick([1080, 1920]) }),
    () => pick([QZ_ChangeManager.execUndo, QZ_ChangeManager.execRedo])(),
    () => (document.pages.length < 4 ? design.change('addPage', { duplicate: next(2) === 0 }) : design.change('deletePage')),
  ])();
}
