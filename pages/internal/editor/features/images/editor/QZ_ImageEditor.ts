/*
 * Shows a picture in a modal dialog and redraws it from the loaded original whenever the edits
 * change, so that edits do not pile up in the pixels. The tools call `change`, which replaces
 * `edits` and leads to `drawImage`; `show` sets state and renders the view. Closing leads to
 * `release` through the dialog's `close` event, and there unfinished edits are put aside for the
 * next `openEditor`. Two abort controllers end what outlives a call: one for the running pencil
 * drawing, one for the time the editor is open.
 */
import { clamp } from '#contract/clamp.ts';
import './image-editor.css';
import { colord } from 'colord';
import { render } from 'lit';
import { dropWork, leaveWork, takeWork } from '#common/kept/typing.ts';
import { crossOriginOf, loadPicture, pictureAddress } from '#common/media/picture-address.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import type { Box } from '#common/utils/geometry.ts';
import { alert } from '#common/widgets/questions.ts';
import type { QZ_ImageComp } from '#editor/components/pictures/QZ_ImageComp.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { ImageController } from '../ImageController.ts';
import { type CropRatio, cropOf, cropRatios, drawEdited, firstSelection, pulled } from './crop-selection.ts';
import { imageEditorView } from './image-editor-view.ts';
import { drawPencilSketch } from './sketch.ts';

/**
 * Apart from `sketchiness`, each of these is falsy, and `isChanged` relies on that.
 */
const untouched = {
  flipHorizontal: false,
  flipVertical: false,
  grayScale: false,
  sketchify: false,
  sketchiness: 0.4,
  /** In pixels of the picture as it was loaded. */
  crop: null as Box | null,
};
export type ImageEdits = Readonly<typeof untouched>;

/** Edits one picture over the whole window. What is saved is a new picture of the library. */
export class QZ_ImageEditor {
  readonly element = Object.assign(document.createElement('dialog'), { className: 'image-editor', ariaLabel: 'Image editor' });
  readonly imgcanv = document.createElement('canvas');
  /**
   * `pickColor` reads pixels back again and again, which this option makes cheaper.
   */
  private readonly imgctx = this.imgcanv.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D;
  imageID = '';
  comp: QZ_ImageComp | null = null;
  img: HTMLImageElement | null = null;
  edits: ImageEdits = untouched;
  /**
   * Screen pixels for each pixel of the canvas, from 0.1 to 1. Distances of the pointer are
   * divided by it.
   */
  SCALE = 1;
  /** Only in crop mode. */
  selection: Box | null = null;
  cropRatio: CropRatio = 'Original';
  /** The colour under the pointer while `colorPick` is on; it stays after a click. */
  colorPick = false;
  pickedColour = '';
  /** What goes on, in words. */
  work = '';
  isSaving = false;
  private drawing = new AbortController();
  private opened = new AbortController();

  constructor(private readonly library: ImageController) {
    const { element } = this;
    const signal = library.editor.lifetime;
    // The event comes some time after `close()`. If the dialog has been opened again by then,
    // releasing would take away the new picture.
    element.addEventListener('close', () => element.open || this.release(), { signal });
    element.addEventListener('cancel', (event) => this.stepBack(event), { signal });
    // In a passive listener `preventDefault` would have no effect, and the browser would zoom the
    // window.
    element.addEventListener('wheel', (event) => this.pinchToZoom(event), { signal, passive: false });
  }

  async openEditor(imageID: string, comp: QZ_ImageComp | null): Promise<void> {
    const left = await takeWork<ImageEdits>(placeOf(imageID));
    this.imageID = imageID;
    this.comp = comp;
    this.img = null;
    this.edits = left ?? untouched;
    this.selection = null;
    this.colorPick = false;
    this.pickedColour = '';
    // `showModal` throws for a dialog that is not in the document.
    document.body.append(this.element);
    this.opened = new AbortController();
    joinUnfinished({ store: () => this.keep() }, this.opened.signal);
    this.show({ work: 'Loading', SCALE: 1, isSaving: false });
    this.element.showModal();
    const address = pictureAddress(imageID);
    // A picture from another origin that is loaded without CORS taints the canvas, and then
    // `getImageData` and `toBlob` throw.
    const img = await loadPicture(address, crossOriginOf(address) ?? (imageID.startsWith('http') ? 'anonymous' : null)).catch(() => null);
    // While the picture loaded, the user may have closed the editor or opened another picture.
    if (!this.element.open || this.imageID !== imageID) return;
    if (!img) {
      this.close();
      return alert('This image could not be loaded for editing. Try again.');
    }
    // Rounded down to a tenth so that the picture fits. In a window of 1280 by 900, a picture of
    // 1600 by 1000 gives the lesser of 0.75 and 0.72, and so 0.7. A small picture is not enlarged.
    const fitting = Math.min((innerWidth - 80) / img.naturalWidth, (innerHeight - 180) / img.naturalHeight);
    this.img = img;
    this.SCALE = withinZoom(Math.floor(fitting * 10) / 10);
    await this.drawImage();
  }

  close(): void {
    this.element.close();
  }

  /** "Cancel" gives up what was done; whoever leaves by another way goes on with it when they open the picture again. */
  cancel(): void {
    // Must come before closing: `release` calls `keep`, which would otherwise put these edits
    // aside.
    this.edits = untouched;
    this.close();
  }

  private keep(): unknown {
    // Dropped first, so that a picture without changes leaves no older edits behind.
    dropWork(placeOf(this.imageID));
    return this.isChanged && leaveWork(placeOf(this.imageID), this.edits);
  }

  /** Every tool puts the colour picker away. */
  change(edits: Partial<ImageEdits>): Promise<void> {
    // A new object each time, so `untouched` is never altered. The selection goes too, because it
    // was measured on the canvas that is about to be redrawn.
    this.edits = { ...this.edits, ...edits };
    this.colorPick = false;
    this.pickedColour = '';
    this.selection = null;
    return this.drawImage();
  }

  resetImageHandler(): Promise<void> {
    return this.change(untouched);
  }

  get isChanged(): boolean {
    // Left out because it is never falsy at its default of 0.4 and shows only together with
    // `sketchify`.
    const { sketchiness: _, ...tools } = this.edits;
    return Object.values(tools).some(Boolean);
  }

  /**
   * State that the view shows is set through here; a field assigned directly appears only with the
   * next render.
   */
  show(
    state: Partial<Pick<QZ_ImageEditor, 'work' | 'SCALE' | 'selection' | 'cropRatio' | 'colorPick' | 'pickedColour' | 'isSaving'>>,
  ): void {
    render(imageEditorView(Object.assign(this, state)), this.element);
  }

  pinchToZoom(event: WheelEvent): void {
    event.stopPropagation();
    // Browsers report a pinch on a trackpad as a wheel event with `ctrlKey`; any other turn of the
    // wheel goes on scrolling.
    if (!event.ctrlKey) return;
    event.preventDefault();
    // Counts in whole tenths so that errors of fractions do not add up: 0.7 becomes 7, one step up
    // makes 8, and the result is 0.8.
    this.show({ SCALE: withinZoom((Math.round(this.SCALE * 10) - Math.sign(event.deltaY)) / 10) });
  }

  /** Enters crop mode, or changes its ratio. */
  cropHandler(cropRatio: CropRatio = 'Original'): void {
    this.show({ cropRatio, selection: firstSelection(this.imgcanv, cropRatios[cropRatio]), colorPick: false, pickedColour: '' });
    this.element.querySelector('.image-editor-view')?.scrollTo(0, 0);
  }

  dragSelection(press: PointerEvent): void {
    // Each move is worked out from the selection at the press and the whole way since then, not
    // from the last move, so limits met on the way leave no trace.
    const from = this.selection;
    if (!from || press.button !== 0) return;
    const { handle = '' } = (press.target as HTMLElement).dataset;
    const over = new AbortController();
    const move = ({ clientX, clientY }: PointerEvent) => {
      // At a scale of 0.5, 30 pixels on the screen are 60 on the canvas.
      const pull = { x: (clientX - press.clientX) / this.SCALE, y: (clientY - press.clientY) / this.SCALE };
      // Escape can end crop mode during a drag, and a later move must not bring the selection
      // back.
      if (this.selection) this.show({ selection: pulled(from, handle, pull, this.imgcanv, cropRatios[this.cropRatio]) });
    };
    // The controller itself serves as the options, since listeners read its `signal`. One abort
    // removes all three.
    addEventListener('pointermove', move, over);
    for (const type of ['pointerup', 'pointercancel']) addEventListener(type, () => over.abort(), over);
  }

  async applyCrop(): Promise<void> {
    const { selection, edits, imgcanv } = this;
    if (!selection) return;
    // The selection lies on the canvas as edited so far, while `crop` counts in pixels of the
    // loaded picture, so the present edits are needed to convert it.
    await this.change({ crop: cropOf(selection, edits, imgcanv) });
  }

  colorPickerHandler(): void {
    // With a colour picked, the first press only clears it; the next one starts picking again.
    this.show({ colorPick: !this.colorPick && !this.pickedColour, pickedColour: '' });
  }

  pickColor({ clientX, clientY, type }: MouseEvent): void {
    if (!this.colorPick) return;
    const { left, top } = this.imgcanv.getBoundingClientRect();
    const [r = 0, g = 0, b = 0] = this.imgctx.getImageData((clientX - left) / this.SCALE, (clientY - top) / this.SCALE, 1, 1).data;
    // Moving keeps the picker on, and `pointerup` ends it with the colour kept.
    this.show({ pickedColour: colord({ r, g, b }).toHex().toUpperCase(), colorPick: type !== 'pointerup' });
  }

  /** When it fails, the editor stays open with its work. */
  async save(): Promise<void> {
    // Taken now, because `release` empties `this.comp` if the editor closes during the waits
    // below.
    const { library, comp } = this;
    this.show({ work: 'Saving', isSaving: true });
    const picture = await new Promise<Blob | null>((resolve) => this.imgcanv.toBlob(resolve));
    // `tree.jpg` and `tree edited.png` both give `tree edited.png`, so the word is not repeated
    // when an edited picture is edited again.
    const name = `${library.getImageByID('', this.imageID)?.name.replace(/( edited)?\.\w+$/, '') ?? 'image'} edited.png`;
    const [stored] = await Promise.all(library.addFiles([new File(picture ? [picture] : [], name, { type: 'image/png' })]));
    this.show({ work: '', isSaving: false });
    if (!stored) return;
    this.edits = untouched;
    this.close();
    // The component may have left the page meanwhile; the new picture is in the library all the
    // same.
    if (!comp?.onPage) return;
    QZ_ChangeManager.edit([comp], () => comp.setPicture(stored.image, false));
    library.editor.clearSelection();
  }

  /** Crops, flips and greys at once; the pencil drawing follows when it is done. */
  private async drawImage(): Promise<void> {
    const { img, imgcanv, imgctx, edits } = this;
    if (!img) return;
    // A drawing begun for earlier edits would otherwise finish late and cover the new ones.
    this.drawing.abort();
    this.drawing = new AbortController();
    const { signal } = this.drawing;
    drawEdited(imgctx, img, edits);
    this.show({ work: edits.sketchify ? 'Sketching' : '' });
    if (!edits.sketchify) return;
    // Taken from the canvas after `drawEdited`, so the pencil works on the picture as cropped and
    // flipped.
    const order = { picture: await createImageBitmap(imgcanv), greyscale: edits.grayScale, sketchiness: edits.sketchiness };
    const drawn = await drawPencilSketch(order, signal, (work) => this.show({ work })).catch(() => undefined);
    // Must precede the next check: an aborted drawing may also end as undefined, and that is no
    // failure to tell the user of.
    if (signal.aborted) return;
    if (!drawn) {
      await this.change({ sketchify: false });
      return alert('The pencil drawing could not be made.');
    }
    imgctx.clearRect(0, 0, imgcanv.width, imgcanv.height);
    imgctx.drawImage(drawn, 0, 0);
    this.show({ work: '' });
  }

  /** Escape leaves crop mode before it leaves the editor. */
  private stepBack(event: Event): void {
    // During saving Escape does nothing but clear the selection, so the dialog stays until the
    // result is known.
    if (!this.selection && !this.isSaving) return;
    event.preventDefault();
    this.show({ selection: null });
  }

  private release(): void {
    this.opened.abort();
    void this.keep();
    this.drawing.abort();
    this.img = null;
    this.comp = null;
    // Shrinking the canvas lets go of its pixels, as the element itself is kept for the next
    // picture.
    Object.assign(this.imgcanv, { width: 1, height: 1 });
    this.element.remove();
  }
}

const placeOf = (imageID: string) => `edits of ${imageID}`;

const withinZoom = (scale: number) => clamp(scale, 0.1, 1);
