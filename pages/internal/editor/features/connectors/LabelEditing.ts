/*
 * Handles the labels on a path: a drag slides a label along the line, and a field in place of the
 * label lets the user write it. Opening a label finds the one under the double click or makes a
 * new one, and both cases end in write. A press on a label of the selected path starts sliding
 * instead. Either way the result is stored with setLabel, and tell then sends the label to
 * co-editors.
 */
import { render } from 'lit';
import { guidGenerator } from '#common/utils/ids.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { type Gesture, runGesture } from '#stage/run-gesture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { plainTextOf } from '../../canvas/text-editing/writing-field.ts';
import { drawLabel } from '../../components/paths/draw-path.ts';
import type { PathLabel } from '../../components/paths/labels.ts';
import { Path } from '../../components/paths/Path.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';

/** The labels of paths are slid along their line, and written where they stand. */
export class LabelEditing {
  /** The double click that is being handled. */
  private doubleClick: MouseEvent | null = null;

  /**
   * The listeners run in the capture phase, before those on elements within the canvas. The double
   * click is therefore already noted when other handlers of the same event call open. The timeout
   * clears it once they are through, so a later call by keyboard finds null.
   */
  constructor(private readonly editor: EditorController) {
    const options = { signal: editor.lifetime, capture: true };
    const note = (event: MouseEvent) => {
      this.doubleClick = event;
      setTimeout(() => {
        this.doubleClick = null;
      });
    };
    editor.canvas.holder.addEventListener('pointerdown', (event) => this.press(event), options);
    editor.canvas.holder.addEventListener('dblclick', note, options);
  }

  open(path: Path): void {
    const { doubleClick: event, editor } = this;
    const label = event ? labelAt(path, event) : path.labelCollectionJSON[0];
    // Without a double click the place is undefined, which makes the default of add choose a free
    // one.
    if (label) this.write(path, label);
    else this.add(path, event ? path.getClickedPercent(editor.canvas.toPage(event, editor.SCALE)) : undefined);
  }

  add(path: Path, percent = freePercent(path)): void {
    this.write(path, { id: guidGenerator(), cid: `${guidGenerator()}_${path.eid}`, text: path.text, percent });
  }

  /** The first press selects the path, as the canvas does; the next one takes the label. */
  private press(event: PointerEvent): void {
    const { editor } = this;
    const [path, other] = editor.selectedItems;
    // Exactly one path must be selected; a second item leaves the press to the canvas.
    if (!(path instanceof Path) || other || event.button !== 0 || !editor.isHandlingPointer) return;
    const label = event.target instanceof Element && event.target.matches('.qzConnectorPathLabel') && labelAt(path, event);
    if (!label) return;
    event.stopPropagation();
    focusCanvas(editor.canvas.holder);
    runGesture(event, editor.lifetime, () => this.startSliding(path, label));
  }

  private startSliding(path: Path, label: PathLabel): Gesture {
    const { editor } = this;
    // Starts as the label itself, so a gesture that ends without a move finds the same percent and
    // tells nobody.
    let moved = label;
    const changing = editor.startChanging('grabbing', [path], (event) => {
      moved = { ...label, percent: path.getClickedPercent(editor.canvas.toPage(event, editor.SCALE)) };
      return () => path.setLabel(moved);
    });
    const end = () => {
      changing.end();
      if (moved.percent !== label.percent) tell(path, moved);
    };
    return { ...changing, end };
  }

  /** A field stands in for the label. Leaving it keeps what was written as one step; without a text the label is gone. */
  private write(path: Path, label: PathLabel): void {
    const { editor } = this;
    const { x, y } = path;
    const holder = document.createElement('div');
    // The points are made relative to the path, since the field is placed inside the path's own
    // element.
    render(drawLabel(path, path.pathData(path.points.map((point) => ({ x: point.x - x, y: point.y - y }))), label), holder);
    const field = Object.assign(holder.firstElementChild as HTMLElement, {
      contentEditable: 'plaintext-only',
      role: 'textbox',
      ariaLabel: 'Label',
    });
    // Null for a label that is not drawn yet, which close uses to tell a new label from an old
    // one.
    const drawn = elementOf(path, label);
    drawn?.toggleAttribute('hidden', true);
    field.style.zIndex = '1';
    path.element.prepend(field);
    editor.beginField();
    field.focus({ preventScroll: true });
    getSelection()?.selectAllChildren(field);

    const writing = new AbortController();
    const close = () => {
      // Aborting first removes the listeners below, so a blur caused by taking the field out
      // cannot run this a second time.
      writing.abort();
      // The label is looked up again, because it may have been slid by someone else during the
      // writing; its present place is kept and just the text is replaced.
      const now = path.labelCollectionJSON.find(({ cid }) => cid === label.cid);
      const written = { ...(now ?? label), text: plainTextOf(field).trim() };
      drawn?.toggleAttribute('hidden', false);
      field.remove();
      editor.endField();
      // An old label is compared with its former text, a new one with nothing. A new label left
      // empty is therefore dropped, while one that keeps the text it was offered is stored.
      if (!path.onPage || written.text === (drawn ? label.text : '')) return;
      QZ_ChangeManager.edit([path], () => path.setLabel(written));
      if (written.text) tell(path, written);
    };
    const options = { signal: writing.signal, capture: true };
    field.addEventListener('blur', close, options);
    // A field that a co-editor has deleted with its path never loses the focus.
    for (const type of ['pointerdown', 'keydown']) addEventListener(type, ({ target }) => target !== field && close(), options);
    // Escape and Enter both keep the text: moving the focus to the canvas causes the blur that
    // closes the field. Shift with Enter is left to the field, and Tab is swallowed so that the
    // focus stays.
    field.addEventListener('keydown', (event) => {
      const ends = event.key === 'Escape' || (event.key === 'Enter' && !event.shiftKey);
      if (!(ends || event.key === 'Tab')) return;
      event.preventDefault();
      if (ends) focusCanvas(editor.canvas.holder);
    });
  }
}

const elementOf = ({ element }: Path, { cid }: PathLabel) => element.querySelector(`[data-cid="${CSS.escape(cid)}"]`);

/** A handle may lie over it. */
function labelAt(path: Path, { clientX, clientY }: MouseEvent): PathLabel | undefined {
  // Looks through the whole stack of elements at the place. Where labels overlap, the last in the
  // collection wins.
  const beneath = document.elementsFromPoint(clientX, clientY);
  return path.labelCollectionJSON.findLast((label) => beneath.includes(elementOf(path, label) as Element));
}

/**
 * Takes the first place that is more than 10 from each label. With labels at 50 and 20, both 50
 * and 25 are too near, so it gives 75. When none is free, the new label goes to 50 regardless.
 */
function freePercent({ labelCollectionJSON: labels }: Path): number {
  return [50, 25, 75, 10, 90].find((free) => labels.every(({ percent }) => Math.abs(percent - free) > 10)) ?? 50;
}

/** Other versions follow a label by this record. */
function tell({ cid, onPage }: Path, label: PathLabel): void {
  if (onPage) qz_main.rtc?.changeSync({ type: 'updateConnectorLabel', cid, lcid: label.cid, labelObj: JSON.stringify(label) }, onPage);
}
