import type { FileKind } from '#common/media/media-file.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { areOverlapping, holds, type Point } from '#common/utils/geometry.ts';
import { notice } from '#common/widgets/notice.ts';
import { roomForPaste } from '../../canvas/edit/paste-place.ts';
import { type Placeable, startPlacing } from '../../canvas/input/start-placing.ts';
import type { QZ_ImageComp } from '../../components/pictures/QZ_ImageComp.ts';
import { outerBox } from '../../model/box-around.ts';
import { sizeSettingsOf } from '../../model/page-size.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { ImageController } from './ImageController.ts';
import type { Stored } from './LibraryState.ts';

/** A component that takes what is dropped on it from the library at a point of the page. It answers false when it has no use for it. */
export interface LibraryTaker {
  takePicture(image: QZ_Image, at: Point): boolean;
  takeVideo?(image: QZ_Image, at: Point): boolean;
}

export interface DropOptions {
  readonly kinds?: readonly FileKind[] | undefined;
  /** How far a picture goes to the left of the place and up. */
  readonly reach?: ((image: QZ_Image, pointScale?: number) => Point) | undefined;
  /** Whether the user is at something else by now, which they then stay at. */
  readonly hasGoneOn?: (() => boolean) | undefined;
}

export const isImage = (component: QZ_Component | null): component is QZ_ImageComp => component !== null && 'setPicture' in component;

export const isPicture = ({ type }: QZ_Image): boolean => (type || 'image') === 'image';

/** The distance between pictures that arrive together, in page units. */
const gap = 20;

/** The browser's own picture of what is dragged gives way to the one on the page. */
const unseen = Object.assign(new Image(), { src: 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7' });

/** Pictures of the library come to the page. */
export const imagePlacingOperations = {
  /** Pasted pictures come around the pointer, as pasted words do, or where there is room. */
  async pasteFiles(files: readonly File[], hasGoneOn?: () => boolean): Promise<number> {
    const { currentMousePosition, placeAtPointer } = this.editor;
    const at = currentMousePosition ? placeAtPointer : this.placeInView();
    const findRoom = await roomForPaste(this.editor);
    let corner: Point | undefined;
    const reach = (image: QZ_Image, pointScale = 1) => {
      const { x, y } = halfOf(image, pointScale);
      const { dropOffset } = this;
      const from = currentMousePosition ? { x: at.x - x, y: at.y - y } : { x: at.x - dropOffset, y: at.y - dropOffset };
      corner ??= findRoom({ ...this.cornerOnPage(from, 2 * x, 2 * y), width: 2 * x, height: 2 * y });
      return { x: at.x - corner.x, y: at.y - corner.y };
    };
    return this.handleEditorPageFileDrop(files, at, null, { reach, hasGoneOn });
  },

  /**
   * Stores files and places them in rows; answers how many. An empty box under the pointer takes the first, a design all pictures, and a video
   * recordings too.
   */
  async handleEditorPageFileDrop(
    files: readonly File[],
    at: Point,
    target: QZ_Component | null = null,
    { kinds, reach, hasGoneOn }: DropOptions = {},
  ): Promise<number> {
    const { page, editManager } = this.editor;
    const isElsewhere = hasGoneOn ?? editManager.watchUser();
    let count = 0;
    let row: { left: number; x: number; down: number; bottom: number } | undefined;
    for (const answer of this.addFiles(files, kinds)) {
      const stored = await answer;
      // If the user has gone to another page meanwhile, the picture stays in the library.
      if (!stored) continue;
      const pointScale = this.scaleOf(stored.image, stored.pointScale);
      const width = stored.image.width / pointScale;
      const { x: left, y: up } = reach?.(stored.image, pointScale) ?? { x: this.dropOffset, y: this.dropOffset };
      const corner = this.cornerOnPage({ x: at.x - left, y: at.y - up }, width);
      row ??= { left: corner.x, x: corner.x, down: 0, bottom: corner.y };
      // What would leave the page begins another row.
      if (this.cornerOnPage({ x: row.x, y: 0 }, width).x < row.x) {
        row.x = this.cornerOnPage({ x: row.left, y: 0 }, width).x;
        row.down = row.bottom + gap - corner.y;
      }
      if (page !== this.editor.page) continue;
      if (this.fillEmptyBox(target, stored.image, { x: row.x, y: at.y })) {
        count++;
        continue;
      }
      const placed = await this.placeEntry(stored.image, { x: row.x, y: corner.y + row.down }, { ...stored, pointScale }, isElsewhere());
      if (!placed) continue;
      row.x += placed.width + gap;
      row.bottom = Math.max(row.bottom, placed.y + placed.height);
      count++;
    }
    return count;
  },

  /**
   * Keeps a corner on the page: on one with a size, no part of the width lies beside it, and no part of a `height` that it has room for
   * below it.
   */
  cornerOnPage({ x, y }: Point, width: number, height = Number.POSITIVE_INFINITY): Point {
    const { page, projectObj } = this.editor;
    const { sizeType, origWidth, origHeight } = sizeSettingsOf(page, projectObj);
    if (sizeType === 'sizeless') return this.editor.keepOnPage({ x, y });
    return this.editor.keepOnPage({ x: Math.min(x, origWidth - width), y: height > origHeight ? y : Math.min(y, origHeight - height) });
  },

  /** False when the library has no such file any more. */
  async dropEntry(entry: string, at: Point, target: QZ_Component | null): Promise<boolean> {
    const image = this.getImageByID('qzImgItem', entry);
    if (!image || this.fillEmptyBox(target, image, at)) return image !== undefined;
    if (this.dragged) this.dragged.end();
    else await this.placeEntry(image, at);
    return true;
  },

  /** A picture that is dragged out of the library shows in its size, and lines up with what lies on the page. */
  showDragged({ dataTransfer, currentTarget }: DragEvent, image: QZ_Image): void {
    const { editor } = this;
    const placing = startPlacing(editor, this.prepare(image));
    const over = new AbortController();
    const options = { signal: AbortSignal.any([over.signal, editor.lifetime]), capture: true };
    const finish = () => {
      over.abort();
      placing.cancel();
      this.dragged = null;
    };
    this.dragged = placing;
    dataTransfer?.setDragImage(unseen, 0, 0);
    addEventListener('dragover', (event) => placing.move(event), options);
    currentTarget?.addEventListener('dragend', finish, options);
  },

  /** Adds a picture that was picked without a place: to the empty ones that are selected, or else where there is room. */
  async addToPage(image: QZ_Image): Promise<void> {
    if (this.fillSelected(image)) return;
    const [placeable, palette] = await Promise.all([this.prepare(image), this.editor.use('componentList')]);
    if (placeable) palette?.place(placeable);
  },

  fillSelected(image: QZ_Image): boolean {
    const selected = this.editor.getSelectedComponents();
    const empty = selected.filter((component) => isImage(component) && component.isBlank && !component.transformLock);
    if (!isPicture(image) || empty.length === 0 || empty.length < selected.length) return false;
    this.selectImageExec(image, empty.filter(isImage));
    return true;
  },

  async prepare(image: QZ_Image): Promise<Placeable | null> {
    const component = await this.editor.newComponent('QZ_ImageComp');
    if (!component) return null;
    Object.assign(component, pictureValues(image, this.scaleOf(image)));
    return { components: [component], add: (x, y) => this.editor.placeComponent(component, { x, y }) };
  },

  /** A picture, or the component that plays or offers another file. What `isAside` leaves the user at what they do. */
  placeEntry(image: QZ_Image, at: Point, stored?: Stored, isAside = false): Promise<QZ_Component | null> {
    if (isPicture(image)) return this.placeImage(image, at, stored?.pointScale, isAside);
    return this.addUploadedMediaComponent({ ...image, ...(stored && { size: stored.file.size }) }, at, isAside);
  },

  /** Places a file that a component has made beside that. What lies there already stays in view. Answers whether the file is there. */
  async placeFileBeside(file: File, maker: QZ_Component, signal?: AbortSignal): Promise<boolean> {
    signal?.addEventListener('abort', () => this.cancelUpload(file));
    const { editor, dropOffset } = this;
    const { page } = editor;
    const [first, y] = [maker.x + maker.width + 2 * gap, maker.y];
    const at = { x: first + dropOffset, y: y + dropOffset };
    let x = first;
    const reach = (image: QZ_Image, pointScale = 1) => {
      // A video comes in a size of its own, about that of what it shows.
      const size = { width: image.width / pointScale || maker.width, height: image.height / pointScale || maker.height };
      const others = page?.childComponents.data.filter((each) => !each.CONNECTOR && !holds(outerBox(each), outerBox(maker))) ?? [];
      const inTheWay = () => others.find((each) => areOverlapping(outerBox(each), { x, y, ...size }));
      for (let other = inTheWay(); other; other = inTheWay()) x = outerBox(other).x + outerBox(other).width + 2 * gap;
      return { x: at.x - x, y: dropOffset };
    };
    const isThere = (await this.handleEditorPageFileDrop([file], at, null, { kinds: ['file'], reach })) > 0;
    const placed = page?.childComponents.data.at(-1);
    if (isThere && placed && x > first) editor.scrollToComponent(placed);
    return isThere;
  },

  placeImage(image: QZ_Image, { x, y }: Point, pointScale?: number, isAside = false): Promise<QZ_Component | null> {
    return this.editor.invokeComponent('QZ_ImageComp', 'new', Math.round(x), Math.round(y), {
      values: pictureValues(image, pointScale ?? this.scaleOf(image)),
      noselectcomp: isAside,
    });
  },

  /** The pixels of a picture for each page unit. A photo has more of them than there is room. */
  scaleOf({ width, height }: QZ_Image, pointScale = 1): number {
    const room = this.roomForPicture;
    return Math.max(pointScale, width / room.width, height / room.height);
  },

  /** The position of a new picture that nobody has pointed at a place for. */
  placeInView(): Point {
    const { editor } = this;
    const { left, top } = editor.canvas.holder.getBoundingClientRect();
    const corner = editor.canvas.toPage({ clientX: left, clientY: top }, editor.SCALE);
    const { x, y } = editor.getInitialPlacement();
    // Only a board goes on before its corner.
    const from = (edge: number) => (editor.copyRoot === 'latticocopy' ? Math.max(0, edge) : edge);
    return { x: from(corner.x) + x, y: from(corner.y) + y };
  },

  /** Asks for a picture, which then covers these boxes. */
  async pickFor(...components: QZ_ImageComp[]): Promise<void> {
    const image = await this.pickInPanel('Choose a picture for the selected image');
    if (image) this.selectImageExec(image, components);
  },

  selectImageExec(image: QZ_Image, components: readonly QZ_ImageComp[]): void {
    const present = components.filter(({ onPage }) => onPage && onPage === this.editor.editManager.page);
    QZ_ChangeManager.edit(present, (component) => component.setPicture(image, true));
  },

  fillEmptyBox(target: (QZ_Component & Partial<LibraryTaker>) | null, image: QZ_Image, at: Point): boolean {
    const isTaken = () => (isPicture(image) ? target?.takePicture?.(image, at) : image.type === 'video' && target?.takeVideo?.(image, at));
    if (target?.onPage === this.editor.page && isTaken()) return true;
    if (!isPicture(image) || !isImage(target) || !target.isBlank || target.transformLock || target.onPage !== this.editor.page)
      return false;
    this.selectImageExec(image, [target]);
    return true;
  },

  /** Opens a picture in the editor. With a component, what is saved there becomes its picture. */
  async openImageEditor(imageID: string, component: QZ_ImageComp | null = null): Promise<void> {
    const { QZ_ImageEditor } = await import('./editor/QZ_ImageEditor.ts');
    this.imageEditorController ??= new QZ_ImageEditor(this);
    await this.imageEditorController.openEditor(imageID, component);
  },

  /**
   * Closes the picture editor when the connection is lost, as nothing could be saved. What was done to the picture is offered once there is
   * one again.
   */
  closeImageEditor(): void {
    const { imageEditorController: open } = this;
    if (!open?.element.open) return;
    const { imageID, comp, isChanged } = open;
    open.close();
    if (isChanged) this.resumeImageEditor = () => void this.openImageEditor(imageID, comp);
  },

  offerImageEditor(): void {
    const { resumeImageEditor: run } = this;
    this.resumeImageEditor = undefined;
    if (run) notice('Your changes to the picture are still here', { action: 'Go on', run, time: 20_000 });
  },
} satisfies ThisType<ImageController>;

const halfOf = ({ width, height }: QZ_Image, pointScale = 1): Point => ({ x: width / pointScale / 2, y: height / pointScale / 2 });

function pictureValues({ id, width, height }: QZ_Image, pointScale = 1): object {
  const esize = { width: Math.max(1, Math.round(width / pointScale)), height: Math.max(1, Math.round(height / pointScale)) };
  return { imageID: id, maintainSize: true, ...(width > 0 && height > 0 && { esize, originalEsize: { width, height } }) };
}
