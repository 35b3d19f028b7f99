import { areOverlapping, type Box } from '../../../common/utils/geometry.ts';
import { boxAround } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { Copy, Offset } from '../../model/saved/copy-document.ts';
import type { EditorController } from '../EditorController.ts';

/**
 * The places of a board mean nothing elsewhere, and may lie far away on it. So what is pasted to a board or from one goes into the
 * selected frame when it fits, and into the view when it would be out of sight. Nothing when it can stay beside its original.
 */
export function boardPasteOffset(editor: EditorController, copy: Copy): Offset | undefined {
  const copies = copy.isOfBoard || editor.copyRoot === 'mindcovecopy' ? copy.createComponents() : [];
  if (copies.length === 0) return undefined;
  const [frame, other] = editor.getSelectedComponents();
  const isForFrame = frame?.SECTION && !other && pasteFitsInFrame(copies, frame);
  const [box, target] = [boxAround(copies), isForFrame ? frame : editor.areaAround(0)];
  if (areOverlapping(box, target)) return undefined;
  const { x, y } = editor.keepOnPage({ x: target.x + (target.width - box.width) / 2, y: target.y + (target.height - box.height) / 2 });
  return { dx: Math.round(x - box.x), dy: Math.round(y - box.y) };
}

/** The box around the copies; null when it is larger than the frame, or the frame is among them. */
export function pasteFitsInFrame(copies: readonly QZ_Component[], frame: QZ_Component): Box | null {
  if (copies.length === 0 || copies.some(({ eid }) => eid === frame.eid)) return null;
  const box = boxAround(copies);
  return box.width <= frame.width && box.height <= frame.height ? box : null;
}
