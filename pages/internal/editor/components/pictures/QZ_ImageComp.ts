import { clamp } from '#contract/clamp.ts';
import type { Croppable } from '../../canvas/selection/resizing.ts';
import './pictures.css';
import { nothing } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { icon } from '#common/icons.ts';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { crossOriginOf, isLibraryID, pictureAddress } from '#common/media/picture-address.ts';
import { htmlEscape } from '#common/utils/escaping.ts';
import { type Box, getCorner, type Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import { placeholderPicture } from '#contract/artwork.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { ViewDependent } from '../../model/QZ_Page.ts';
import {
  alignedText,
  border,
  corners,
  customCSS,
  customLook,
  dropShadow,
  html,
  inlineStyle,
  middle,
  QZ_Component,
  shadow,
  tones,
  withProperties,
  words,
} from '../base/kind.ts';
import type { ColorMap } from '../base/recolouring.ts';
import { cover, cropText, isCrop, recrop, type Size, shownBy } from './crop.ts';
import { canCutOut, cutOut } from './cut-out.ts';
import { forgetInk, hasInkIn, roomForWords } from './ink.ts';
import { FX_FILTERS, FX_MASKS, fillFilter, fxFilter, fxMask, isCssColor, parseFx, stickerFilter } from './looks.ts';
import { Panning } from './Panning.ts';
import { Preview } from './Preview.ts';
import { mayBegin } from './turns.ts';
import { Vector } from './Vector.ts';

export { QZ_ImageCompQuickSettings, QZ_ImageCompSettings } from './image-panels.ts';

const firstText = 'Image';
/** The colours of the shapes for diagrams. */
const plainColors = [tones.ink, tones.paper].map((color) => color.toLowerCase());

const picture = {
  /** Empty for a box without a picture; `pictureAddress` knows its forms. */
  imageID: '',
  esize: { width: 200, height: 150 },
  originalEsize: { width: 0, height: 0 },
  crop: '',
  fx: '',
  maintainSize: false,
  sticker: false,
  showAltText: false,
  caption: false,
  /** The caption's width in widths of the picture; with 0 it is not wrapped. */
  captionWrapSize: 3,
  colorEnabled: false,
  rgb: '51,51,51',
  grayScale: false,
  opacity: 1,
  currentColorsData: '',
};

/** A picture, or the crossed box that stands for one. */
export class QZ_ImageComp
  extends withProperties(
    QZ_Component,
    picture,
    border({ borderColor: '#B8BCC4' }),
    corners({ borderRadius: 0 }),
    shadow(),
    alignedText({ text: firstText, textAlign: 'center' }),
    customCSS(),
  )
  implements Croppable, Pick<ViewDependent, 'followScale'>
{
  static readonly FX_FILTERS = FX_FILTERS;
  static readonly FX_MASKS = FX_MASKS;
  static readonly parseFx = parseFx;
  static readonly fxFilter = fxFilter;

  override readonly kindTitle = 'Image';
  override readonly hasThemes = true;
  override readonly hiddenControls = ['icon'];
  override readonly ownControls = ['borderRadius'];
  override readonly mergedTexts = ['currentColorsData'];
  readonly STORE_EXPORT_DATA_PROP = 'imageID';
  readonly isCssColor = isCssColor;
  panning: Panning | null = null;
  img: HTMLImageElement | null = null;
  private isCropping = false;
  private readonly preview = new Preview(this);
  /** The size of the whole picture, once that has loaded. */
  private loadedSize: Size | null = null;
  /** The part of the width that words have. */
  private wordRoom = 1;
  private lastVector: Vector | null = null;
  /** The `imageID` whose loading has ended, and the one that could not be loaded. */
  private loadedID = '';
  private missingID = '';
  /** Whether loading has begun: a picture waits for its turn when hundreds come into view at once. */
  private hasBegun = false;

  get address(): string {
    return pictureAddress(this.imageID);
  }

  /** The address from which the picture is shown. */
  get shownAddress(): string {
    const { address } = this;
    return isLibraryID(this.imageID) ? address : seenThroughService(address);
  }

  /** Nobody has to wait for the picture: it has come, or there is none. */
  get imgLoaded(): boolean {
    return this.loadedID === this.imageID || !this.address;
  }

  get isSVG(): boolean {
    return /\.svg($|\?)/i.test(this.imageID);
  }

  /** A shape of a shape pack. */
  get shape(): boolean {
    return /^(?!http).*\/shapes\//.test(this.imageID);
  }

  get shapepack(): string {
    return (this.shape && this.imageID.split('/').at(-2)) || '';
  }

  /** A shape that fits itself to its box, and so has no proportions to keep. */
  get specialShape(): boolean {
    return this.shape && this.imageID.endsWith('_qzdynamic.svg');
  }

  /** An icon of the icon library. */
  get icon(): boolean {
    return /^(?!http).*\/svg\//.test(this.imageID);
  }

  /** No picture has been chosen yet. */
  get isBlank(): boolean {
    return this.imageID === '' || this.imageID === placeholderPicture;
  }

  /** The colours of an SVG picture, each with the one that is drawn in its place. */
  get currentColors(): ColorMap {
    return this.vector?.colorsBy(this.currentColorsData) ?? {};
  }

  set currentColors(map: ColorMap) {
    if (this.isSVG) this.currentColorsData = JSON.stringify(map);
  }

  private get vector(): Vector | null {
    const { shownAddress: address } = this;
    if (!this.isSVG || !address) return null;
    if (this.lastVector?.address !== address) this.lastVector = new Vector(address, () => this.render());
    return this.lastVector;
  }

  /** Another part of it is about to show. */
  get isWorkedOn(): boolean {
    return this.panning !== null || this.isCropping;
  }

  get inPanningMode(): boolean {
    return this.panning !== null;
  }

  get naturalSize(): Size {
    const { width, height } = this.originalEsize;
    if (width > 0 && height > 0) return { width: Number(width), height: Number(height) };
    return this.loadedSize ?? this.esize;
  }

  /** The box of the whole picture, from the corner of the component. */
  get shown(): Box {
    return this.panning?.shown ?? shownBy(this.crop, this);
  }

  /** What a screen reader says. Nobody has described a picture that still has its first text. */
  get altText(): string {
    const words = plainWords(this.text);
    return words === firstText ? '' : words;
  }

  set altText(words: string) {
    this.text = htmlEscape(words.trim()) || firstText;
  }

  isCropped(): boolean {
    return isCrop(this.crop);
  }

  /** Shows another picture: at its own size, or with `preserveSize` covering the box. Inside an edit it is one step. */
  setPicture({ id, width, height }: Size & { readonly id: string }, preserveSize: boolean): void {
    const natural = { width, height };
    const hasSize = width > 0 && height > 0;
    this.imageID = id;
    this.originalEsize = natural;
    this.currentColorsData = '';
    this.crop = hasSize && preserveSize && !this.shape ? cropText(cover(natural, this), this) : '';
    if (hasSize && !preserveSize) this.esize = natural;
  }

  /** A photo is not stretched: another part of it shows. A drawing fits itself to its box. */
  override resizeTo(size: Size): void {
    const { esize } = this;
    const isPhoto = !this.isBlank && !this.isSVG && !this.panning && [esize, size].every(({ width, height }) => width > 0 && height > 0);
    if (isPhoto) this.crop = recrop(this.crop, esize, size);
    super.resizeTo(size);
  }

  cropTo(box: Readonly<Box>): void {
    const { shown } = this;
    const middleOfBox = this.toOwn({ x: box.x + box.width / 2, y: box.y + box.height / 2 });
    const within = (middle: number, size: number, start: number, whole: number) => {
      const from = clamp(middle - size / 2, start, start + whole - 1);
      return [from, Math.max(1, Math.min(middle + size / 2, start + whole) - from)] as const;
    };
    const [left, width] = within(middleOfBox.x, box.width, shown.x, shown.width);
    const [top, height] = within(middleOfBox.y, box.height, shown.y, shown.height);
    const shift = getCorner(0, 0, left + (width - this.width) / 2, top + (height - this.height) / 2, (this.angle * Math.PI) / 180);
    this.moveBy(shift.x + (this.width - width) / 2, shift.y + (this.height - height) / 2);
    this.esize = { width, height };
    this.crop = cropText({ ...shown, x: shown.x - left, y: shown.y - top }, this);
  }

  /** The box takes in the whole picture again. */
  resetCrop(): void {
    const { x, y, width, height } = this.shown;
    const shift = getCorner(0, 0, x + (width - this.width) / 2, y + (height - this.height) / 2, (this.angle * Math.PI) / 180);
    this.cropTo({ x: this.x + (this.width - width) / 2 + shift.x, y: this.y + (this.height - height) / 2 + shift.y, width, height });
    this.crop = '';
    this.esize = { width: Math.round(width), height: Math.round(height) };
  }

  /** The handles of the selection crop from now on, or no longer. */
  toggleCropMode(editor: EditorController): void {
    if (this.shape) display_ActionIndicator('Shapes cannot be cropped');
    else if (editor.CROPMODE) editor.disableCropMode();
    else {
      const show = (isCropping: boolean) => {
        this.isCropping = isCropping;
        this.render();
      };
      editor.startCropMode().addEventListener('abort', () => show(false));
      show(true);
    }
  }

  enablePanningMode(editor: EditorController, skipsSizeCheck = false): void {
    Panning.start(this, editor, skipsSizeCheck);
  }

  /** Stores the pan that was reached. */
  closePanning(): void {
    if (this.panning) qz_main.editorController?.disableCropMode();
  }

  override openEditor(editor: EditorController): unknown {
    if (this.showAltText) return false;
    if (this.isBlank) return editor.use('imageController').then((library) => library?.pickFor(this));
    return this.shape || this.colorEnabled || this.panning || this.toggleCropMode(editor);
  }

  /** A shape in black and white, as most come, in which nobody has chosen a colour. */
  private get isPlainShape(): boolean {
    const colors = this.shape && !this.colorEnabled ? Object.entries(this.currentColors) : [];
    return colors.length > 0 && colors.every(([color, shown]) => color === shown && plainColors.includes(color));
  }

  override get growsAroundText() {
    return this.shape && this.showAltText && !this.caption ? 'picture' : undefined;
  }

  /** A caption stands on what lies beneath, and a plain shape is drawn on it. */
  override inkColor(): string | undefined {
    if (this.isPlainShape && !this.caption) return tones.ink;
    return this.showAltText && this.caption && this.text ? this.fontColor : undefined;
  }

  override hasInkAt(point: Point, reach: number): boolean {
    const { x, y } = this.toOwn(point);
    if (this.showAltText && this.caption && y > this.height + reach) return true;
    if (x < -reach || y < -reach || x > this.width + reach || y > this.height + reach) return false;
    if (!this.imgLoaded || this.missingID === this.imageID || (this.showAltText && !this.caption)) return true;
    const { shown } = this;
    const { readable } = this.preview;
    if (!readable) return true;
    const [across, down] = [(at: number) => (at - shown.x) / shown.width, (at: number) => (at - shown.y) / shown.height];
    return hasInkIn(readable, across(x - reach), down(y - reach), across(x + reach), down(y + reach));
  }

  getPrototypeAssets(): { id: string; url: string }[] {
    return this.address ? [{ id: this.imageID, url: this.address }] : [];
  }

  readonly supportedModels = ['imagemodeltype'] as const;

  /** The AI draws no vector pictures, and changes none. */
  get generating() {
    if (this.shape || this.icon || this.panning) return undefined;
    return { noun: 'Image', changeHint: 'Prompt to edit current Image', onlyCreates: this.isBlank || this.isSVG };
  }

  get moreForAI() {
    return canCutOut(this) ? [{ label: 'Remove background', run: () => cutOut(this) }] : [];
  }

  getModifyPrompt(prompt: string): { prompt: string; imageurl: string } {
    return { prompt, imageurl: this.address };
  }

  getConvertPrompt(prompt: string, _toComp: string, toCompName: string): { prompt: string; imageurl: string } {
    const more = prompt.trim() ? ` use this prompt while converting: '${prompt}' ` : '';
    return { prompt: `Convert this image to ${toCompName} ${more}`, imageurl: this.address };
  }

  /** Takes a generated picture, which the service has put into the library. */
  sendGenText({ data }: { readonly data?: Partial<Size> & { readonly imageID?: string } }): void {
    const { imageID, width, height } = data ?? {};
    if (!imageID) return;
    const size = width && height && { width, height };
    // In a layout of the AI its box was made for it.
    const isInLayout = this.isBlank && this.onPage?.frames?.ownerOf(this)?.fittedSize !== undefined;
    QZ_ChangeManager.edit([this], () => {
      this.imageID = imageID;
      if (!size) return;
      this.originalEsize = size;
      this.crop = isInLayout ? cropText(cover(size, this.esize), this.esize) : '';
      if (!isInLayout) this.esize = size;
    });
    qz_main.rtc?.imageSync('refreshImageListing');
    qz_main.imageController?.refresh();
  }

  setImgLoaded(isLoaded: boolean): void {
    this.loadedID = isLoaded ? this.imageID : '';
    qz_main.editorController?.checkLoaded();
    this.onPage?.connections.updateConnection(this);
  }

  /** The picture cannot be loaded, or has left the library. */
  showMissing(): void {
    this.missingID = this.imageID;
    this.setImgLoaded(true);
    this.render();
  }

  /** A picture that did not come is asked for again. */
  retryMissing(): void {
    if (!this.missingID) return;
    this.missingID = '';
    this.lastVector = null;
    this.render();
  }

  /** Hears the picture's element. */
  handleEvent({ type, target }: Event): void {
    this.img = type === 'load' ? (target as HTMLImageElement) : null;
    if (!this.img && this.preview.address) {
      this.preview.giveUp();
      this.render();
      return;
    }
    if (!this.img) {
      this.showMissing();
      return;
    }
    forgetInk(this.img);
    if (!this.preview.address) this.loadedSize = { width: this.img.naturalWidth, height: this.img.naturalHeight };
    const { wordRoom } = this;
    this.wordRoom = this.shape ? roomForWords(this.img) : 1;
    if (this.wordRoom !== wordRoom) this.render();
    this.setImgLoaded(true);
    this.followScale();
  }

  followScale(): void {
    void this.preview.follow();
  }

  override renderNow(): void {
    // A thumbnail that comes into view again shows until more of the picture is there.
    const isShowing = (this.isDrawn || this.preview.isThumbnail) && this.img !== null && this.loadedID === this.imageID;
    if (isShowing) this.followScale();
    else if (this.preview.choose()) this.drawnSize = '';
    super.renderNow();
  }

  override draw() {
    const { eid, shownAddress: address } = this;
    const isShown = address !== '' && this.missingID !== this.imageID;
    // A page that is drawn for a file, on paper or for the AI is waited for as a whole.
    this.hasBegun ||= !isShown || qz_main.RENDER === true || !this.onPage?.drawnArea || mayBegin(this);
    if (!this.hasBegun) return nothing;
    const isFilled = isShown && this.colorEnabled;
    const fx = (isShown && !this.isSVG && !isFilled && parseFx(this.fx)) || {};
    const inner = [isFilled && `url("#fill-svg-${eid}-filter")`, fxFilter(fx), this.grayScale && 'grayscale(1)'];
    const own = { filter: inner.filter(Boolean).join(' ') || undefined, clipPath: fxMask(fx) };
    // Rim and shadow lie outside of what the wrapper clips.
    const outer = [this.sticker && `url("#sticker-svg-${eid}-filter")`, this.shadowType !== 'none' && dropShadow(this).filter];
    const whole = { filter: outer.filter(Boolean).join(' ') || undefined, opacity: this.opacity === 1 ? undefined : this.opacity };
    const wrapper = inlineStyle(corners.css(this), isShown ? own : border.css(this), customLook(this));
    const source = isShown ? (this.vector?.sourceBy(this.currentColorsData) ?? address) : '';
    return [
      source && this.isWorkedOn ? this.drawRest(source) : nothing,
      html`<div class="qzImageComp" style=${inlineStyle(whole)}>
        <div class="qzImageCompWrapper" id="${eid}_imgwrapper" style=${wrapper}>${isShown ? this.drawPicture(source) : this.drawEmpty()}</div>
      </div>`,
      this.showAltText ? this.drawText() : nothing,
      this.sticker ? stickerFilter(`sticker-svg-${eid}`) : nothing,
      isFilled ? fillFilter(`fill-svg-${eid}`, this.rgb, !this.isSVG) : nothing,
    ];
  }

  /** Begins to load, when it is this picture's turn. */
  begin(): void {
    this.hasBegun = true;
    this.drawnSize = '';
    this.renderIfNear();
  }

  private drawPicture(source: string): unknown {
    if (!source) return nothing;
    const place = inlineStyle(this.panning || this.crop ? placeOf(this.shown) : {});
    return html`<img id="${this.eid}_img" alt=${this.altText} draggable="false" decoding="async" style=${place}
      crossorigin=${crossOriginOf(source) ?? nothing} srcset=${this.preview.address || nothing} src=${source} @load=${this} @error=${this} />`;
  }

  private drawRest(source: string): unknown {
    const place = inlineStyle(placeOf(this.shown));
    return html`<img class="qzImageCompRest" alt="" style=${place} crossorigin=${crossOriginOf(source) ?? nothing} src=${source} />`;
  }

  private drawEmpty(): unknown {
    if (!this.isBlank)
      return html`<div class="qzImageCompEmpty" role="img" aria-label="Missing picture">${icon('photo-off', 'large')}</div>`;
    return html`<svg class="qzImageCompEmpty" viewBox="0 0 1 1" preserveAspectRatio="none" style=${inlineStyle({ stroke: this.borderColor })}><path d="M0 0L1 1M1 0L0 1" /></svg>`;
  }

  private drawText(): unknown {
    if (!this.caption) {
      // Clear of sides that slope, as those of a question do.
      const aside = 1 - this.wordRoom;
      const padding = `${(aside / 4) * this.height}px max(${(aside / 2) * this.width}px, min(6px, 5%))`;
      return html`<div class="qzImageCompText">${words(this, { ...middle(this), padding, opacity: this.opacity })}</div>`;
    }
    const maxWidth = this.captionWrapSize > 0 ? `${this.captionWrapSize * 100}%` : undefined;
    return html`<div class="qzImageCompCaption" style=${inlineStyle({ maxWidth })}>${words(this, { height: 'auto', opacity: this.opacity })}</div>`;
  }

  /** A point of the page, from the corner of the box as it is turned. */
  private toOwn({ x, y }: Point): Point {
    const own = getCorner(this.x + this.width / 2, this.y + this.height / 2, x, y, (-this.angle * Math.PI) / 180);
    return { x: own.x - this.x, y: own.y - this.y };
  }
}

const placeOf = ({ x, y, width, height }: Box): StyleInfo => ({
  left: `${x}px`,
  top: `${y}px`,
  width: `${width}px`,
  height: `${height}px`,
});
