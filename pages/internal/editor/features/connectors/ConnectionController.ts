/*
 * Lets the user draw connectors between shapes, either by pulling a dot beside the selected shape
 * or by picking two shapes in turn, and lets them move the ends of a connector that exists. The
 * constructor hands handlesOf to the selector, and a press on one of those handles goes through
 * pulling, which starts a gesture. While the gesture runs, a Targets object turns the pointer into
 * an attachment, and nothing new joins the page until a release over a shape. Both ways of making
 * a connector go through newConnector, so they share the look the user chose last. Work on labels
 * is passed on to LabelEditing.
 */
import './connectors.css';
import { html } from 'lit';
import { areOverlapping, type Box, holds, type Point } from '#common/utils/geometry.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { announce } from '#common/widgets/announce.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { type Gesture, runGesture } from '#stage/run-gesture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_Selector } from '../../canvas/selection/QZ_Selector.ts';
import { startByHand } from '../../components/base/hand-drawn.ts';
import { toldItems } from '../../components/base/told.ts';
import { attachTo, type ConnectorAttachment, joinableBox, shapeSides, sideTowards } from '../../components/paths/attachment.ts';
import { lineLook, type Path } from '../../components/paths/Path.ts';
import { QZ_ConnectorPath } from '../../components/paths/QZ_ConnectorPath.ts';
import type { TurnedBox } from '../../model/box-around.ts';
import { isPresent, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { toFormOf } from '../../model/values.ts';
import { LabelEditing } from './LabelEditing.ts';
import { Targets } from './Targets.ts';

/** The distance of the handles from their side, and their size, in pixels of the window. */
const [distance, size] = [22, 8];

/**
 * Works in page units: the pixel sizes are divided by the scale, so the dot looks equally large at
 * each zoom. For a box at 100, 100 of 100 by 100 and scale 1, the right dot has its centre at 222,
 * 150 and its box starts at 218, 146. A side with another name falls back to the corner of the
 * box.
 */
function dotAt(side: string, { x, y, width, height }: Readonly<Box>, scale: number): Box {
  const [away, half] = [distance / scale, size / scale / 2];
  const middle = {
    top: { x: x + width / 2, y: y - away },
    bottom: { x: x + width / 2, y: y + height + away },
    left: { x: x - away, y: y + height / 2 },
    right: { x: x + width + away, y: y + height / 2 },
  }[side] ?? { x, y };
  return { x: middle.x - half, y: middle.y - half, width: 2 * half, height: 2 * half };
}

/** Gives a selected shape the handles that connectors are drawn from, and a selected connector those that move its ends. */
export class ConnectionController {
  private readonly labels: LabelEditing;

  constructor(private readonly editor: EditorController) {
    this.labels = new LabelEditing(editor);
    // The drawing afterwards gives handles to a selection that was there before this controller
    // was.
    editor.selectorResize.moreHandles.push((selector) => this.handlesOf(selector));
    editor.selectorResize.renderNow();
  }

  /** Starts writing a new label: in the middle, or where there is room. */
  addPathLabel(path: Path): void {
    this.labels.add(path);
  }

  /** Starts writing the label that was double-clicked, or a new one at that place; by the keyboard the first one. */
  openLabel(path: Path): void {
    this.labels.open(path);
  }

  /** A connector that looks as the user chose last, and before that as its kit does. It is on no page yet. */
  newConnector(startComp: ConnectorAttachment, endComp: ConnectorAttachment): QZ_ConnectorPath {
    // The order matters: startByHand comes first, so a remembered value of the same property
    // overrules it. A value that toFormOf gives as undefined is skipped, and the connector keeps
    // its own.
    const connector = Object.assign(new QZ_ConnectorPath(), { eid: guidGenerator(), cid: guidGenerator(), startComp, endComp });
    if (this.editor.isSketchy) startByHand(connector);
    for (const name of remembered) {
      const value = toFormOf(Reflect.get(connector, name), this.editor.lastConnectionProperties[name]);
      if (value !== undefined) Reflect.set(connector, name, value);
    }
    return connector;
  }

  /** The user picks one shape, unless it is known, and then another; the connector joins the sides that face each other. */
  async connectByPicking(start?: Owner): Promise<void> {
    const { editor } = this;
    const from = start ?? (await editor.pickComponent('selectcomporgroup', 'Click where the connector starts'));
    // It shows as the start, and the keys go on from there.
    if (from) editor.selectItems([from]);
    const to = from && (await editor.pickComponent('selectcomporgroup', 'Click where the connector ends'));
    // Both picks are awaited, and meanwhile the page may have gone, the first shape may have been
    // deleted, or the editor may have stopped handling the pointer. A pick that yields nothing
    // ends here too, without a message.
    if (!from || !to || !isPresent(from) || !editor.page || !editor.isHandlingPointer) return;
    const [first, last] = [joinableBox(from), joinableBox(to)];
    if (!first || !last || from === to) return display_ActionIndicator('A connector joins two shapes');
    // Each shape is asked for its side towards the centre of the other, so the two calls below
    // take the boxes in opposite order.
    const facing = (box: TurnedBox, { x, y, width, height }: TurnedBox) => sideTowards(box, { x: x + width / 2, y: y + height / 2 }).side;
    const connector = this.newConnector(attachTo(from, facing(first, last)), attachTo(to, facing(last, first)));
    // The page is set before the points are read, because the connector has not been added to it
    // yet.
    connector.drawnOn = editor.page;
    connector.setPoints(connector.points);
    editor.addComponent(connector, editor.page, true);
    editor.selectItems([connector]);
    announce(`Connected ${toldItems([from])} to ${toldItems([to])}`);
  }

  private handlesOf({ items, item, box }: QZ_Selector): unknown {
    // With several items selected there is no single shape to start from, so no handles are drawn.
    if (items.length > 1) return '';
    const { SCALE } = this.editor;
    if (item instanceof QZ_ConnectorPath) {
      // Points are in page units and the handle is placed relative to the selector's box: a point
      // at x 400 in a box that starts at 200 lies 400px from its left at scale 2.
      const handle = (end: 'startComp' | 'endComp', { x, y }: Point) =>
        html`<i class="qz-handle editor-connector-end" title="Drag to another shape"
          style="left: ${(x - box.x) * SCALE}px; top: ${(y - box.y) * SCALE}px"
          @pointerdown=${this.pulling((page) => this.startReconnecting(page, item, end))}></i>`;
      return [handle('startComp', item.points[0] as Point), handle('endComp', item.points.at(-1) as Point)];
    }
    if (!joinableBox(item)) return '';
    const neighbours = this.neighboursOf(item, box);
    // A dot that overlaps a neighbour is still rendered, but gets a class of its own for the
    // styles.
    return shapeSides.map(
      (side) =>
        html`<i class="editor-connect ${neighbours.some((other) => areOverlapping(other, dotAt(side, box, SCALE))) ? 'is-near' : ''}" data-from=${side} title="Drag to connect" @pointerdown=${this.pulling((page) => this.startConnecting(page, item, side))}></i>`,
    );
  }

  /** What stands so close that a handle could lie on it. Nobody sees handles while something moves. */
  private neighboursOf(item: Owner, around: Readonly<Box>): readonly Box[] {
    const { page, canvas, SCALE } = this.editor;
    if (!page || canvas.outlines.classList.contains('is-changing')) return [];
    // The far edge of a dot is 22 + 4 = 26 pixels from its side, so a reach of 22 + 8 = 30 takes
    // in whatever a dot can touch.
    const reach = (distance + size) / SCALE;
    const area = { x: around.x - reach, y: around.y - reach, width: around.width + 2 * reach, height: around.height + 2 * reach };
    // Connectors do not count, nor does a component whose box holds this one: a surrounding shape
    // would overlap the dots on all sides.
    const isBeside = (other: QZ_Component) =>
      other !== item && areOverlapping(other.outerBox, area) && !other.CONNECTOR && !holds(other.outerBox, around);
    return page.childComponents.data.filter(isBeside).map(({ outerBox }) => outerBox);
  }

  /**
   * Wraps a gesture as a handler for a press on a handle. The page is taken at the moment of the
   * press and passed to start, so the gesture can tell later whether the editor has moved to
   * another page. A press that does not become a drag is handed to what lies beneath the handle.
   */
  private pulling(start: (page: QZ_Page) => Gesture): (press: PointerEvent) => void {
    return (press) => {
      const { editor } = this;
      const { page, isHandlingPointer, lifetime, canvas } = editor;
      if (press.button !== 0 || !page || !isHandlingPointer) return;
      // Otherwise the press would also reach listeners further up, which could take it for a press
      // on the canvas.
      press.stopPropagation();
      focusCanvas(canvas.holder);
      runGesture(
        press,
        lifetime,
        () => start(page),
        () => editor.clickBeneath(press),
      );
    };
  }

  /** Released over no shape, it leaves nothing. */
  private startConnecting(page: QZ_Page, shape: Owner, side: string): Gesture {
    const { editor } = this;
    const start = attachTo(shape, side);
    if (qz_main.IDEAMODE) void editor.use('artworkController').then((artwork) => artwork?.applySourceShapePack(shape));
    const targets = new Targets(editor, page, start);
    // This connector is a preview: its element is put among the pages, but it is not added as a
    // component. Both ends begin at the start, until the first move gives it a loose end.
    const connector = Object.assign(this.newConnector(start, start), { drawnOn: page });
    connector.element.classList.add('editor-new-connector');
    editor.canvas.pages.append(connector.element);
    editor.closeQuickSettings();
    editor.noteDragged(page.groupManager.componentsOf([shape]));
    // Shared by end and cancel, so the preview, the outline and the note of what is dragged go
    // away however the gesture finishes.
    const finish = () => {
      editor.noteDragged([]);
      targets.remove();
      connector.element.remove();
      editor.openSetting(editor.selectedItems);
    };
    return {
      cursor: 'crosshair',
      move(event) {
        connector.endComp = targets.at(event);
      },
      // The clean-up runs first, yet isJoined can still be asked afterwards: Targets.remove takes
      // the outline out of the document but keeps the reference to it.
      end: (isReset) => {
        finish();
        // A co-editor may have deleted a shape meanwhile.
        if (isReset || !targets.isJoined || !isPresent(shape) || editor.page !== page) return;
        // A second connector is made for the page, with the end of the preview. It takes over the
        // seed as well, so that a hand-drawn line does not change its strokes on release.
        const added = Object.assign(this.newConnector(start, connector.endComp), { seed: connector.seed });
        added.setPoints(connector.points);
        editor.addComponent(added, page, true);
        editor.selectItems([added]);
      },
      cancel: finish,
    };
  }

  /** Released over no shape, the end goes back. */
  private startReconnecting(page: QZ_Page, connector: QZ_ConnectorPath, end: 'startComp' | 'endComp'): Gesture {
    // The end that stays is the fixed one for Targets, so the search for a side is made from
    // there.
    const targets = new Targets(this.editor, page, connector[end === 'endComp' ? 'startComp' : 'endComp']);
    // The attachment is worked out from the event at once, while the change itself is returned as
    // a function for startChanging to apply.
    const changing = this.editor.startChanging('crosshair', [connector], (event) => {
      const attachment = targets.at(event);
      return () => connector.attach(end, attachment);
    });
    const finish = (how: 'end' | 'cancel') => {
      targets.remove();
      changing[how]();
    };
    // A release without a shape beneath, or one that is a reset, counts as a cancel, so the change
    // is taken back instead of being kept as a step.
    return { ...changing, end: (isReset) => finish(targets.isJoined && !isReset ? 'end' : 'cancel'), cancel: () => finish('cancel') };
  }
}

/**
 * The names of the properties that newConnector takes over from the last choice. It may stand
 * below the class because it is read when a connector is made, not when the class is defined.
 */
const remembered = [...Object.keys(lineLook), 'arrowSpacing', 'fontWeight'];

declare global {
  interface QZ_Main {
    connectionController?: ConnectionController;
  }
}
