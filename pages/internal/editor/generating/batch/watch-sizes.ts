import type { EditorController } from '../../canvas/EditorController.ts';
import { rootGroupOf } from '../../components/sections/holding.ts';
import { outerBox } from '../../model/box-around.ts';
import { isLocked, isPresent, type Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { OneStep } from '../../model/undo/OneStep.ts';
import { pack } from '../board/pack.ts';

/** Between the things of a batch, and around them. */
export const [gap, margin] = [48, 40];

const [pause, checks, mostPacks, tolerance] = [1000, 15, 2, 8];

/** The batch that was placed last: an older one is left as it is. */
let latest: QZ_Component | null = null;

/** Packs new things again that still grow. As soon as somebody has moved one of them, all stay where they are. */
export function watchSizes(
  editor: EditorController,
  page: QZ_Page,
  section: QZ_Component,
  components: readonly QZ_Component[],
  step: OneStep,
): void {
  latest = section;
  const items = [...new Set<Owner>(components.map((component) => rootGroupOf(component) ?? component))];
  const places = new Map<Owner, string>();
  const note = () => {
    for (const item of [section, ...items]) places.set(item, placeOf(item));
  };
  const recorded = new Map(items.map((item) => [item, outerBox(item)]));
  let [count, packs, isPending] = [0, 0, false];
  note();
  const check = () => {
    const isTouched = [section, ...items].some((item) => !isPresent(item) || isLocked(item) || placeOf(item) !== places.get(item));
    if (latest !== section || isTouched || editor.lifetime.aborted || !editor.EDITOR || editor.draggedComponents.length > 0) return;
    const late = items.filter((item) => {
      const [now, before] = [outerBox(item), recorded.get(item)];
      return Math.abs(now.width - (before?.width ?? 0)) > tolerance || Math.abs(now.height - (before?.height ?? 0)) > tolerance;
    });
    for (const item of late) recorded.set(item, outerBox(item));
    const isLast = ++count >= checks;
    isPending ||= late.length > 0;
    if (isPending && (late.length === 0 || isLast) && packs < mostPacks) {
      packs++;
      isPending = false;
      step.add(page.undo, () => QZ_ChangeManager.edit([null], () => packAgain(page, section, items), { page }));
      note();
    }
    if (!isLast) setTimeout(check, pause);
  };
  setTimeout(check, pause);
}

function packAgain(page: QZ_Page, section: QZ_Component, items: readonly Owner[]): void {
  const boxes = items.map(outerBox);
  const { places, width, height } = pack(boxes, gap);
  const heading = section.getFrameLabelOffset?.() ?? 0;
  const moves = items.map((item) => page.groupManager.componentsOf(page.frames?.withContents([item]) ?? [item]));
  for (const [index, members] of moves.entries()) {
    const [{ x, y } = section, to = { x: 0, y: 0 }] = [boxes[index], places[index]];
    const all = new Set([...members, ...page.connections.between(members)]);
    for (const member of all) member.moveBy(section.x + margin + to.x - x, section.y + heading + margin + to.y - y);
  }
  section.esize = { width: Math.max(section.width, width + 2 * margin), height: Math.max(section.height, height + 2 * margin + heading) };
}

const placeOf = (item: Owner) => {
  const { x, y } = outerBox(item);
  return `${Math.round(x)} ${Math.round(y)}`;
};
