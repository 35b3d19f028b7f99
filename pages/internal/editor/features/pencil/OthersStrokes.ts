import type { Change } from '#contract/rooms/changes.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { PencilStroke } from './PencilStroke.ts';

/** In milliseconds: a finished stroke stays until its drawing has had time to arrive, and one whose sender has gone is given up. */
const [lingering, patience] = [400, 20_000];

/** The strokes that co-editors are drawing just now, one for each connection. */
export class OthersStrokes {
  private readonly strokes = new Map<string, { readonly stroke: PencilStroke; timer?: number }>();

  constructor(private readonly editor: EditorController) {}

  show(change: Change<'updateDraw'>, pageid: string, sender: string): void {
    if (change.event !== 'mousemove') this.finish(sender, lingering);
    const { page } = this.editor;
    if (change.event === 'mouseup' || change.eraseMode || page?.eid !== pageid) return;
    const { x, y, origX = x, origY = y, strokeStyle, lineWidth, STRAIGHT } = change;
    if (![x, y, origX, origY].every(Number.isFinite)) return;
    // This window may have come in the middle of a stroke.
    const shown = this.strokes.get(sender) ?? { stroke: new PencilStroke({ x: origX, y: origY }, strokeStyle, lineWidth) };
    this.strokes.set(sender, shown);
    shown.stroke.extend([{ x, y }], STRAIGHT);
    if (!shown.stroke.element.isConnected) page.element.append(shown.stroke.element);
    clearTimeout(shown.timer);
    shown.timer = window.setTimeout(() => this.finish(sender, 0), patience);
  }

  private finish(sender: string, after: number): void {
    const { stroke, timer } = this.strokes.get(sender) ?? {};
    clearTimeout(timer);
    this.strokes.delete(sender);
    if (stroke) setTimeout(() => stroke.element.remove(), after);
  }
}
