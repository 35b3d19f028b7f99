import { areOverlapping, type Box, type Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import { boxAround } from '#stage/boxes.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { type CompactLayout, compactOf } from '../model/compact-form.ts';
import { sizeSettingsOf } from '../model/page-size.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { OneStep } from '../model/undo/OneStep.ts';
import { nearest } from './board/nearest.ts';
import { loadAITools } from './load-ai-tools.ts';
import { editByAI } from './own-edits.ts';
import { prepareLayout } from './place-layout.ts';

/** Puts a layout where there is room, as one undo step, or as a part of the one given. */
export async function placeFreely(
  editor: EditorController,
  page: QZ_Page,
  layout: CompactLayout,
  step = new OneStep(),
): Promise<readonly QZ_Component[]> {
  const [place, room] = await Promise.all([prepareLayout(editor, layout), roomFor(editor, page)]);
  if (!editor.EDITOR || compactOf(layout).length === 0) return [];
  let placed: readonly QZ_Component[] = [];
  const add = () => {
    const extent = extentOf(layout);
    const { x, y } = room(extent.width, extent.height, extent);
    placed = place({ page, at: { x: x - extent.x, y: y - extent.y } });
  };
  step.add(page.undo, () => editByAI([null], add, { page }));
  editor.addFonts(page);
  editor.resizePage();
  (await loadAITools(editor)).noteImportedComp(placed[0] ?? null);
  editor.saveUnasked();
  return placed;
}

/**
 * Answers where something of a size has room: in view, within a page that does not grow, or beside all on one that does not show. It may be
 * on the page already. A screen begins where it would by itself, as far as that is free.
 */
export async function roomFor(
  editor: EditorController,
  page: QZ_Page,
  added?: QZ_Component,
): Promise<(width: number, height: number, own?: Point) => Point> {
  const list = await editor.use('componentList');
  return (width, height, own) => {
    const others = page.childComponents.data.filter((each) => each !== added && !each.CONNECTOR);
    const edge = page === editor.page && !qz_main.IDEAMODE ? editor.fixedPageSize : undefined;
    if (edge && list) {
      const [seen, area] = [list.getInitOffsets(), { x: 0, y: 0, ...edge }];
      const start = {
        offsetXPos: clamp(own?.x ?? seen.offsetXPos, 0, Math.max(0, edge.width - width)),
        offsetYPos: clamp(own?.y ?? seen.offsetYPos, 0, Math.max(0, edge.height - height)),
      };
      const free = list.findAvailableViewportSpace(start, width, height, area, added && [added]);
      if (free) return { x: Math.round(free.offsetXPos), y: Math.round(free.offsetYPos) };
      const all = boxAround([area, ...others]);
      return { x: all.x + all.width + 50, y: 0 };
    }
    const size = page === editor.page || qz_main.IDEAMODE ? undefined : sizeSettingsOf(page, editor.projectObj);
    const closed = size && size.sizeType !== 'sizeless' && !size.autoResize && { width: size.origWidth, height: size.origHeight };
    const free = closed && nearest(own ?? { x: gap, y: gap }, { width, height }, others, gap, { x: 0, y: 0, ...closed });
    if (free) return free;
    const placeWithin = (margin: number) => {
      const free = page === editor.page ? list?.getFinalOffsets(width + 2 * margin, height + 2 * margin) : undefined;
      return free && { x: Math.round(free.offsetXPos) + margin, y: Math.round(free.offsetYPos) + margin };
    };
    // What is selected counts as free there, but an answer shall not cover what it was asked about, nor touch anything.
    const isClear = ({ x, y }: Point) =>
      !others.some((each) => areOverlapping(each, { x: x - gap, y: y - gap, width: width + 2 * gap, height: height + 2 * gap }));
    const at = placeWithin(0);
    const beside = at && placeInLine(at, others, height);
    if (beside && list && at.x + width > list.visiblePart.x + list.visiblePart.width && isClear(beside)) {
      editor.centerOn({ x: beside.x + width / 2, y: beside.y + height / 2 }, 'smooth');
      return beside;
    }
    if (at && isClear(at)) return at;
    const wide = placeWithin(gap);
    // In one line with what stands beside it, unless something is above.
    const clear = wide && [{ ...wide, y: wide.y - gap }, wide].find(isClear);
    if (clear) return clear;
    const all = boxAround([{ x: 0, y: 50, width: 0, height: 0 }, ...others]);
    return { x: all.x + all.width + 50, y: at?.y ?? all.y };
  };
}

/** The same place, at the height of its neighbour on the left: what lies out of sight would else climb with the view from answer to answer. */
function placeInLine({ x, y }: Point, others: readonly Box[], height: number): Point | undefined {
  const left = others.filter((each) => each.x + each.width <= x && each.y < y + height && each.y + each.height > y);
  const [neighbour] = left.toSorted((one, other) => other.x + other.width - one.x - one.width || one.y - other.y);
  return neighbour && { x, y: neighbour.y };
}

/** The distance between what is added and what stands there, in pixels. */
const gap = 16;

/** The room that a layout takes. A connector may say how much it needs. */
export function extentOf(layout: CompactLayout): Box {
  const boxes = compactOf(layout).filter(({ from, to, w, h }) => !(from && to) || Number(w) + Number(h) > 0);
  return boxAround(
    boxes.map(({ x, y, w, h }) => ({ x: Number(x) || 0, y: Number(y) || 0, width: Number(w) || 0, height: Number(h) || 0 })),
  );
}
