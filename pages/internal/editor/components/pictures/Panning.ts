/*
 * Runs a pan from the first check to the stored crop. The constructor enters crop mode and puts
 * itself on the image, whose `shown` then comes from here; drags and zooms replace that box
 * through `show`, which draws it again. The abort of the crop mode's signal leads to `end`, which
 * takes the pan off the image and writes the crop.
 */
import { joinUnfinished } from '#common/unfinished.ts';
import type { Box } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { cover, covering, cropText, zoomedIn, zoomedOut } from './crop.ts';
import type { QZ_ImageComp } from './QZ_ImageComp.ts';

/** The user moves and zooms a picture inside its box. Where it has come to is stored at the end, as one step. */
export class Panning {
  shown: Box;
  private isMoved = false;

  /** Nothing where the picture cannot be panned, which the user is told. */
  static start(image: QZ_ImageComp, editor: EditorController, skipsSizeCheck: boolean): void {
    const { width, height } = image.naturalSize;
    if (image.angle !== 0) display_ActionIndicator('Image cannot be panned when rotated');
    else if (!skipsSizeCheck && width <= image.width && height <= image.height) {
      // Refused only when neither side is larger: 300 by 100 in a box of 200 by 150 may be panned.
      display_ActionIndicator('Image should be larger than the component size to enable pan', 4000);
    } else new Panning(image, editor);
  }

  private constructor(
    private readonly image: QZ_ImageComp,
    private readonly editor: EditorController,
  ) {
    const signal = editor.startCropMode(image);
    this.shown = image.isCropped() ? image.shown : cover(image.naturalSize, image);
    image.panning = this;
    image.element.classList.add('qzImgCompPanning');
    image.element.addEventListener('pointerdown', (event) => this.drag(event), { signal });
    editor.selectorResize.setVisible(false);
    signal.addEventListener('abort', () => this.end());
    joinUnfinished({ store: () => editor.disableCropMode() }, signal);
    image.render();
  }

  zoomIn(): void {
    this.show(zoomedIn(this.shown, this.image, this.image.naturalSize));
  }

  zoomOut(): void {
    this.show(zoomedOut(this.shown, this.image));
  }

  reset(): void {
    this.show(cover(this.image.naturalSize, this.image));
  }

  private show(shown: Box): void {
    this.shown = shown;
    this.isMoved = true;
    this.image.render();
  }

  private drag(press: PointerEvent): void {
    if (press.button !== 0) return;
    press.stopPropagation();
    // Each move counts from the box at the press, so clamping at an edge adds up to no drift.
    const from = this.shown;
    const over = new AbortController();
    const move = ({ clientX, clientY }: PointerEvent) => {
      const { SCALE } = this.editor;
      // Pointer pixels become page units: 50 pixels at a `SCALE` of 2 move the picture by 25.
      const place = { x: from.x + (clientX - press.clientX) / SCALE, y: from.y + (clientY - press.clientY) / SCALE };
      this.show(covering({ ...from, ...place }, this.image));
    };
    // The controller itself serves as the options, as it has a `signal`: one abort removes all
    // three listeners.
    addEventListener('pointermove', move, over);
    for (const type of ['pointerup', 'pointercancel']) addEventListener(type, () => over.abort(), over);
  }

  private end(): void {
    const { image, editor } = this;
    image.panning = null;
    image.element.classList.remove('qzImgCompPanning');
    editor.selectorResize.setVisible(true);
    image.render();
    // A picture without a crop gets its covering one stored even if nobody moved it.
    const isChanged = this.isMoved || !image.isCropped();
    if (isChanged && image.onPage && editor.EDITOR) image.e2xml.addPropSingle('crop', cropText(this.shown, image));
  }
}
