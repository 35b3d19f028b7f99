import { areOverlapping, type Box, holds, type Point } from '#common/utils/geometry.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { Copy, Offset } from '../../model/saved/copy-document.ts';
import { copyOffset } from '../../model/saved/copy-offset.ts';
import type { EditorController } from '../EditorController.ts';
import { canFocus } from '../modes/focusing.ts';

/**
 * A paste lies beside the place of its original, also when that is gone or on another page, and the next one beside that. What would be out
 * of sight comes into the middle of the view, on a board as near to that as it covers nothing, and what a place is given for around that.
 * The places of a board mean nothing elsewhere: what is pasted to a board or from one shows whole, goes into the selected frame when it fits,
 * and covers nothing that stands there, unless it is `isFromHere`.
 */
export async function pasteOffset(
  editor: EditorController,
  copy: Copy,
  middle: Readonly<Point> | null = null,
  isFromHere = false,
): Promise<Offset> {
  const palette = middle || editor.copyRoot !== 'mindcovecopy' ? undefined : await editor.use('componentList');
  const { components: copies } = copy;
  const [frame, other] = editor.getSelectedComponents();
  const isOfBoard = copy.isOfBoard || editor.copyRoot === 'mindcovecopy';
  const isForFrame = isOfBoard && frame?.SECTION && !other && pasteFitsInFrame(copies, frame);
  const target = isForFrame ? frame : editor.areaAround(0);
  const [first] = copies;
  if (!first || target.width === 0) return beside;
  const box = boxAround(copies);
  const present = editor.page?.childComponents.data ?? [];
  const isTakenAt = (dx: number, dy: number) =>
    present.some((each) => each.constructor === first.constructor && each.x === first.x + dx && each.y === first.y + dy);
  const isHere = isFromHere && isTakenAt(0, 0);
  let { dx, dy } = isHere ? besideOf(editor, copies) : beside;
  const hasRoom = box.width <= target.width && box.height <= target.height;
  const here = { ...box, x: box.x + dx, y: box.y + dy };
  const isInSight = isOfBoard && !isHere && hasRoom ? holds(target, here) : areOverlapping(box, target);
  const isForeign = palette !== undefined && !isFromHere;
  if (middle || !isInSight || (isForeign && present.some((each) => each !== target && areOverlapping(outerBox(each), here)))) {
    const around = middle ?? (isInSight ? middleOf(here) : middleOf(target));
    const { x, y } = editor.keepOnPage({ x: around.x - box.width / 2, y: around.y - box.height / 2 });
    const area = isForFrame ? frame : undefined;
    const free =
      isForFrame && !isForeign ? null : palette?.findAvailableViewportSpace({ offsetXPos: x, offsetYPos: y }, box.width, box.height, area);
    const place = free
      ? { x: free.offsetXPos, y: free.offsetYPos }
      : isForeign && !isForFrame
        ? rightOfAll(present, { ...box, x, y })
        : { x, y };
    [dx, dy] = [Math.round(place.x - box.x), Math.round(place.y - box.y)];
  }
  while (isTakenAt(dx, dy)) [dx, dy] = [dx + copyOffset, dy + copyOffset];
  return middle ? { dx, dy } : leavingComments(editor, box, { dx, dy });
}

const middleOf = ({ x, y, width, height }: Readonly<Box>): Point => ({ x: x + width / 2, y: y + height / 2 });

/** The nearest place in the rows of a box that has nothing on its right. */
function rightOfAll(present: readonly QZ_Component[], box: Readonly<Box>): Point {
  const others = present.map(outerBox).filter(({ y, height }) => y < box.y + box.height && y + height > box.y);
  return { x: Math.max(box.x, ...others.map(({ x, width }) => x + width + gap)), y: box.y };
}

const beside = { dx: copyOffset, dy: copyOffset } satisfies Offset;

let lastPointer: EditorController['currentMousePosition'];

/**
 * Answers what finds the place of a paste from elsewhere. Whoever points at a place means that. Without the pointer on the canvas, or when
 * it has not moved since the last paste, it is the nearest one where nothing in sight is covered.
 */
export async function roomForPaste(editor: EditorController): Promise<(box: Readonly<Box>, own?: readonly QZ_Component[]) => Point> {
  const { currentMousePosition: pointer } = editor;
  const isPointing = pointer !== undefined && pointer !== lastPointer;
  lastPointer = pointer;
  const palette = isPointing ? undefined : await editor.use('componentList');
  return ({ x, y, width, height }, own = []) => {
    const find = (area?: Box) => palette?.findAvailableViewportSpace({ offsetXPos: x, offsetYPos: y }, width, height, area, own);
    let free = find();
    if (palette && free && free.offsetYPos < y) {
      // As one reads, the next one comes beneath.
      const seen = palette.visiblePart;
      free = find({ ...seen, y, height: seen.y + seen.height - y }) ?? free;
    }
    return free ? { x: free.offsetXPos, y: free.offsetYPos } : { x, y };
  };
}

/** The distance from one frame to the next. */
const gap = 40;

/** A copy does not cover what it was made of. On a board that of a frame, or of what is worked on inside, stands on its right, where no other is. */
export function besideOf(editor: EditorController, originals: readonly QZ_Component[]): Required<Offset> {
  const { page, copyRoot } = editor;
  if (!page || copyRoot !== 'mindcovecopy') return beside;
  const box = boxAround(originals);
  if (!originals.some(canFocus)) return leavingComments(editor, box, beside);
  const others = page.childComponents.data.filter((each) => canFocus(each) && !areOverlapping(outerBox(each), box));
  let dx = box.width + gap;
  while (others.some((each) => areOverlapping(outerBox(each), { ...box, x: box.x + dx }))) dx += box.width + gap;
  return { dx, dy: 0 };
}

/** What would hide comments or reactions of a board comes to the nearest free place on the right or beneath, in the same frame. */
function leavingComments({ page, copyRoot }: EditorController, box: Readonly<Box>, offset: Required<Offset>): Required<Offset> {
  const present = copyRoot === 'mindcovecopy' ? (page?.childComponents.data ?? []) : [];
  const at = ({ dx, dy }: Required<Offset>) => ({ ...box, x: box.x + dx, y: box.y + dy });
  const covers = (items: readonly QZ_Component[], place: Required<Offset>) =>
    items.some((each) => areOverlapping(outerBox(each), at(place)));
  const marks = present.filter(({ tip }) => tip);
  if (!covers(marks, offset)) return offset;
  const grounds = present.filter((each) => (each.SECTION || each.isUnderlay) && holds(each, box) && !holds(box, each));
  const others = present.filter((each) => !grounds.includes(each));
  const places = Array.from({ length: 10 }, (_, index) => index + 1).flatMap((steps) => [
    { dx: steps * (box.width + gap), dy: 0 },
    { dx: 0, dy: steps * (box.height + gap) },
  ]);
  return places.find((place) => !covers(others, place) && grounds.every((each) => holds(each, at(place)))) ?? offset;
}

/** The box around the copies; null when it is larger than the frame, or the frame is among them. */
export function pasteFitsInFrame(copies: readonly QZ_Component[], frame: QZ_Component): Box | null {
  if (copies.length === 0 || copies.some(({ eid }) => eid === frame.eid)) return null;
  const box = boxAround(copies);
  return box.width <= frame.width && box.height <= frame.height ? box : null;
}
