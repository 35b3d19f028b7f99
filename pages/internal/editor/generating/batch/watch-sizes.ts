import type { EditorController } from '../../canvas/EditorController.ts';
import { followGrowth } from '../../components/sections/make-room.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import { isLocked, isPresent, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { OneStep } from '../../model/undo/OneStep.ts';
import { pack } from '../board/pack.ts';
import { editByAI } from '../own-edits.ts';

/** The distances between the things of a batch, and around them. */
export const [gap, sectionMargin] = [48, 40];

/** The result of one wish: mostly a single component or group. */
export type MadePiece = readonly Owner[];

export const pieceBox = (piece: MadePiece) => boxAround(piece.map(outerBox));

const [pause, checks, mostPacks, tolerance] = [1000, 15, 2, 8];

/** The batch that was placed last: an older one is left as it is. */
let latest: QZ_Component | null = null;

/** Packs new things again that still grow. As soon as somebody has touched one of them, all stay where they are. */
export function watchSizes(
  editor: EditorController,
  page: QZ_Page,
  section: QZ_Component,
  pieces: readonly MadePiece[],
  step: OneStep,
): void {
  latest = section;
  const all = [section, ...pieces.flat()];
  const placesNow = () => all.map((item) => `${Math.round(outerBox(item).x)} ${Math.round(outerBox(item).y)}`).join();
  let places = placesNow();
  let sizes = pieces.map(pieceBox);
  let [count, packs, isPending] = [0, 0, false];
  const check = () => {
    const isTouched = all.some((item) => !isPresent(item) || isLocked(item)) || placesNow() !== places;
    if (latest !== section || isTouched || editor.lifetime.aborted || !editor.EDITOR || editor.draggedComponents.length > 0) return;
    const now = pieces.map(pieceBox);
    const isLate = now.some(({ width, height }, index) => {
      const before = sizes[index];
      return before !== undefined && Math.max(Math.abs(width - before.width), Math.abs(height - before.height)) > tolerance;
    });
    if (isLate) {
      console.info('Something that the AI has made was resized late');
      sizes = now;
    }
    isPending ||= isLate;
    const isLast = ++count >= checks;
    if (isPending && (!isLate || isLast) && packs < mostPacks) {
      packs++;
      isPending = false;
      step.add(page.undo, () => editByAI([section], () => packInto(page, section, pieces), { page }));
      places = placesNow();
    }
    if (!isLast) setTimeout(check, pause);
  };
  setTimeout(check, pause);
}

/** Lays them out in a section, which becomes as large as they need: its neighbours make way. It is a part of an edit. */
export function packInto(page: QZ_Page, section: QZ_Component, pieces: readonly MadePiece[]): void {
  const heading = section.getFrameLabelOffset?.() ?? 0;
  const boxes = pieces.map(pieceBox);
  const { places, width, height } = pack(boxes, gap);
  // Nothing lies in another's frame on its way.
  const members = pieces.map((piece) => {
    const components = page.groupManager.componentsOf(page.frames?.withContents(piece) ?? piece);
    return new Set([...components, ...page.connections.between(components)]);
  });
  for (const [index, components] of members.entries()) {
    const [from = section, to = { x: 0, y: 0 }] = [boxes[index], places[index]];
    for (const component of components)
      component.moveBy(section.x + sectionMargin + to.x - from.x, section.y + heading + sectionMargin + to.y - from.y);
  }
  const before = outerBox(section);
  section.esize = { width: width + 2 * sectionMargin, height: height + 2 * sectionMargin + heading };
  followGrowth(
    page,
    section,
    before,
    members.flatMap((components) => [...components]),
  );
}
