/*
 * Lets a user crop one picture widget on the stage: its handles change how much shows, and a press
 * inside the frame slides it. Both lead to the same gesture, which holds the widget, shows the
 * crop for the whole way since the press at each move, and at the end keeps or drops it. What is
 * cropped is worked out afresh from the scene at each use, so the mode itself stores no more than
 * the id.
 */
import { html, svg } from 'lit';
import { icon } from '#common/icons.ts';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { addressNow } from '#common/media/picture-address.ts';
import type { Point } from '#common/utils/geometry.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { Gesture } from '#stage/run-gesture.ts';
import type { Press, SceneMode } from '#stage/Scene.ts';
import type { Stage } from '#stage/Stage.ts';
import { cursorOf, type Side } from '#stage/sides.ts';
import type { wireframeChanges } from './document/changes.ts';
import { croppedIn } from './document/cropping.ts';
import type { WireframeScreen } from './document/screen.ts';
import type { NoteBox } from './drawing/pen/notes.ts';
import { picProp } from './drawing/registry.ts';
import { storedPropText } from './drawing/values.ts';
import type { WireframeScene } from './WireframeScene.ts';

/** The handles of a picture change how much of it shows, and it is slid within its box. What is cut off shows meanwhile. */
export class WireframeCropping implements SceneMode {
  constructor(
    private readonly stage: Stage<WireframeScreen>,
    private readonly scene: WireframeScene,
    private readonly id: string,
  ) {}

  /** Others may take the picture away, or lock its widget. */
  get isOver(): boolean {
    return !this.cropped || this.scene.find(this.id)?.isLocked === true;
  }

  press(_event: PointerEvent, at: Point): Press | undefined {
    const { frame } = this.cropped ?? {};
    // The edges count as inside. Without a picture there is no frame, and the press is left
    // unanswered.
    const isOn = frame && at.x >= frame.x && at.x <= frame.x + frame.w && at.y >= frame.y && at.y <= frame.y + frame.h;
    return isOn ? { start: () => this.follow(at, 'grabbing') } : undefined;
  }

  pull(side: Side, at: Point): Gesture {
    return this.follow(at, cursorOf(side, this.stage.view.angle), side);
  }

  nudge(way: Point): void {
    this.show(way);
  }

  marks() {
    const { cropped, id, stage } = this;
    const node = this.scene.nodeOf(id);
    if (!node || !cropped) return svg``;
    const { shown, frame } = cropped;
    const src = storedPropText(node.props?.[picProp(node.type) ?? '']);
    const gap = stage.view.px(1);
    // By the even-odd rule what lies inside both rectangles is left out. With a frame from 0 to
    // 200 and a shown part from 50 to 150, the image appears at 20 but not at 100.
    return svg`<clipPath id="wfCropClip"><path clip-rule="evenodd" d=${pathOf(frame) + pathOf(shown)} /></clipPath>
      <image class="wireframe-cut-off" href=${seenThroughService(addressNow(src) || src)} x=${frame.x} y=${frame.y} width=${frame.w} height=${frame.h}
        preserveAspectRatio="xMidYMid slice" clip-path="url(#wfCropClip)" />
      <rect class="stage-outline is-open" x=${frame.x - gap} y=${frame.y - gap} width=${frame.w + 2 * gap} height=${frame.h + 2 * gap} />`;
  }

  tools(): unknown {
    const { stage, id } = this;
    return [
      html`<button class="qz-tool" aria-label="Crop" aria-pressed="true" @click=${() => stage.endMode()}>${icon('crop')}</button>`,
      toolButton('Show all of it', 'maximize', () => uncrop(stage, id)),
      toolButton('Done', 'check', () => stage.endMode()),
    ];
  }

  private get cropped() {
    const node = this.scene.nodeOf(this.id);
    return node && croppedIn(node, this.scene.look);
  }

  private follow(start: Point, cursor: string, side?: Side): Gesture {
    const { stage } = this;
    // The hold has to come first, since show does nothing while the stage holds nothing.
    stage.hold([this.id]);
    return {
      cursor,
      move: (step) => {
        const { x, y } = stage.view.toDrawing(step);
        // The way is counted from where the press began and not from the last move: a start at x
        // 40 gives 15 for a pointer at 55, then 20 for one at 60.
        this.show({ x: x - start.x, y: y - start.y }, side);
        stage.redraw();
      },
      end: () => stage.letGo(true),
      cancel: () => stage.letGo(false),
    };
  }

  private show({ x, y }: Point, side?: Side): void {
    this.stage.held?.show<typeof wireframeChanges, 'crop'>('crop', () => [{ id: this.id, ...(side && { side }), x, y }]);
  }
}

export const uncrop = (stage: Stage<WireframeScreen>, id: string): void =>
  void stage.change<typeof wireframeChanges, 'uncrop'>('uncrop', { id });

/**
 * A box at 10, 20 that measures 30 by 40 becomes "M10 20h30v40h-30z".
 */
const pathOf = ({ x, y, w, h }: NoteBox) => `M${x} ${y}h${w}v${h}h${-w}z`;
