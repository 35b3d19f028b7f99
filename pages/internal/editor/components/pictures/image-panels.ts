/*
 * Builds the lists of controls for the settings panel and the quick toolbar of selected pictures.
 * Both take the first selected picture to decide which controls apply, and put false or an empty
 * string in the place of one that doesn't. A press or an input goes back through the holder's edit
 * with a function that changes one picture, or to the picture itself for cropping and panning. The
 * helpers below the classes take the panel or the toolbar as their holder, so that both can share
 * them.
 */
import { html } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { isLibraryID } from '#common/media/picture-address.ts';
import { tellProblem } from '#common/problems.ts';
import { checkBox, colorBox, colorButton, dropDown, numberBox, type Property, textArea, toggleButton } from '#common/widgets/controls.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { colorMapRows } from '../base/color-map-rows.ts';
import { GeneratingToolbar } from '../base/GeneratingToolbar.ts';
import { PropertiesPanel } from '../base/PropertiesPanel.ts';
import { asColor, inPercent, row } from '../base/rows.ts';
import type { Settings } from '../base/Settings.ts';
import type { AnyPart } from '../base/SettingsPart.ts';
import { canZoomIn, canZoomOut, type Size } from './crop.ts';
import { canCutOut, cutOut } from './cut-out.ts';
import { lookControls } from './look-controls.ts';
import type { Panning } from './Panning.ts';
import type { QZ_ImageComp } from './QZ_ImageComp.ts';

/**
 * What the helpers below need of a panel or a toolbar: its editor, its pictures, its eid and its
 * ways to edit and preview.
 */
type Holder = Settings<QZ_ImageComp>;

/**
 * Most of its buttons and boxes write through change, which ends crop mode first, whereas the
 * plain number boxes write straight through their property. Without a picture in the selection it
 * has no controls at all.
 */
export class QZ_ImageCompSettings extends PropertiesPanel<QZ_ImageComp> {
  override controls() {
    const [image] = this.components;
    if (!image) return [];
    const { eid } = this;
    const hasPicture = image.imageID !== '';
    const isRaster = !image.isBlank && !image.isSVG;
    // A vector picture has a picker for each of its colours instead.
    const hasFills = isRaster || (hasPicture && (image.colorEnabled || image.grayScale));
    // The crop goes together with the picture, as its cuts were made for that one and would
    // otherwise be applied to the next.
    const clear = () => change(this, (each) => Object.assign(each, { imageID: '', crop: '' }));
    // Each picture takes its own natural size. The crop has to be emptied too, or the box of full
    // size would show just a part.
    const restore = () => change(this, (each) => Object.assign(each, { esize: each.naturalSize, crop: '' }));
    // This can't be a plain property write: framingButtons gives nothing for a picture with a
    // colour fill, so a crop mode still on would lose its exit button here.
    const fills = (colorEnabled: boolean) => change(this, (each) => Object.assign(each, { colorEnabled }));
    return [
      hasPicture && button('Replace', `qzReplaceImage_${eid}`, (event) => pick(this, event)),
      hasPicture
        ? button('Clear', `qzToggleImage_${eid}`, clear)
        : button('Pick Image', `qzToggleImage_${eid}`, (event) => pick(this, event), 'is-wide'),
      hasPicture &&
        html`<div class="qz-line is-wide">
          ${image.shape && !image.isCropped() ? '' : framingButtons(this)}
          ${image.isCropped() ? tool('Reset crop', 'arrow-back-up', () => change(this, (each) => each.resetCrop())) : ''}
          ${isRaster ? [tool('Original size', 'arrows-maximize', restore), tool('Edit image', 'photo-edit', () => edit(this))] : ''}
          ${image.specialShape ? '' : toggleButton('Keep proportions', this.property('maintainSize'), 'aspect-ratio', { id: `aspectToggleBtn_${eid}` })}
        </div>`,
      // Without a quick toolbar, the part for the AI has this button.
      this.components.length === 1 &&
        this.editor.showQuickSettings &&
        canCutOut(image) &&
        button('Remove background', `qzRemoveBG_${eid}`, () => cutOut(image), 'is-wide'),
      image.panning && html`<div class="qz-line is-wide">${panButtons(image, image.panning)}</div>`,
      !image.shape && numberBox('Corner radius', this.property('borderRadius'), { icon: 'border-radius', id: `qzBorderRadius_${eid}` }),
      numberBox('Opacity', inPercent(this.property('opacity')), { ...percent, id: `qzFillOpacity_${eid}` }),
      hasFills && checkBox('Grey scale', this.property('grayScale')),
      hasFills && checkBox('Colour fill', { value: this.value('colorEnabled'), write: fills }),
      hasPicture && image.colorEnabled && colorBox('Fill colour', asColor(this.property('rgb')), { width: 'wide' }),
    ];
  }

  /**
   * The word Shape needs one selected item that is itself the first picture. If the item is
   * something else that the picture belongs to, the inherited title stays.
   */
  protected override get title(): string {
    return this.items.length === 1 && this.items[0] === this.components[0] && this.components[0]?.shape ? 'Shape' : super.title;
  }

  protected override sections() {
    const { editor } = this;
    const isShown = this.value('showAltText');
    const switches = (name: 'showAltText' | 'caption') => ({
      value: this.value(name),
      // Reflect.set takes the name as a variable, so one function serves both check boxes.
      write: (isOn: boolean) => change(this, (each) => Reflect.set(each, name, isOn)),
    });
    const colors = colorMapRows(this);
    const [image] = this.components;
    // The setter of altText takes plain text and keeps it escaped in the picture's text, so
    // nothing has to be escaped here.
    const describe = (altText: string) => change(this, (each) => Object.assign(each, { altText }));
    return [
      colors ? this.section('Colours', colors) : '',
      image && !image.isBlank && !image.isSVG && !image.colorEnabled ? this.section('Look', lookControls(this, image)) : '',
      this.section('Alternative text', [
        // A description that shows is written on the picture, in its own font.
        !isShown &&
          this.components.length === 1 &&
          textArea('Description', { value: image?.altText, write: describe }, { width: 'wide', placeholder: 'What a screen reader says' }),
        checkBox('Show', switches('showAltText')),
        isShown && checkBox('As caption', switches('caption')),
        isShown && this.value('caption') && row('Wrap at', wrapSize(this.property('captionWrapSize'), `qzCaptionWrapSize_${this.eid}`)),
        isShown && button('Edit text', `qzEditAltText_${this.eid}`, () => editor.editText(), 'is-wide'),
      ]),
    ];
  }

  /**
   * A part shows if it is of use to the pictures and the base class agrees too; neither can bring
   * back what the other hides.
   */
  protected override shows(part: AnyPart): boolean {
    return isOfUse(part, this) && super.shows(part);
  }
}

/**
 * Has two states. While the first picture is being panned, its controls are replaced by those for
 * zooming and leaving, and its other parts are hidden, until closePanning ends that.
 */
export class QZ_ImageCompQuickSettings extends GeneratingToolbar<QZ_ImageComp> {
  override controls() {
    const [image] = this.components;
    if (!image) return [];
    if (image.panning) return [panButtons(image, image.panning), tool('Exit Pan', 'check', () => image.closePanning())];
    const { eid } = this;
    const hasPicture = image.imageID !== '';
    // The toggle shows the state of the first picture, whatever value the property itself gives
    // for several, while a press still writes through the property.
    const follow = (name: 'sticker' | 'maintainSize') => ({ ...this.property(name), value: image[name] });
    // A caption is the alternative text, so asking for one shows that. Without one, a shape has its text inside.
    const caption = {
      value: image.caption && image.showAltText,
      // Both fields change in one edit. Switched on, caption and showAltText are true; switched
      // off, a photo gets false for both, but a shape keeps showAltText true and so has its words
      // inside it again.
      write: (caption: boolean) => this.edit((each) => Object.assign(each, { caption, showAltText: caption || each.shape })),
    };
    return [
      tool(hasPicture ? 'Replace image' : 'Pick Image', 'photo', (event) => pick(this, event)),
      hasPicture && framingButtons(this),
      hasPicture && !image.isSVG && !image.shape && this.components.length === 1 && tool('Edit image', 'photo-edit', () => edit(this)),
      hasPicture && this.components.length === 1 && canSplit(image) && tool('Split into layers', 'stack-2', (event) => split(this, event)),
      ['First colour', 'Second colour'].map((label, index) => colorOfVector(this, label, index)),
      toggleButton('Keep proportions', follow('maintainSize'), 'aspect-ratio', { id: `qzMaintainSize_${eid}` }),
      hasPicture && toggleButton('Sticker', follow('sticker'), 'sticker', { id: `qzSticker_${eid}` }),
      toggleButton('Caption', caption, 'text-caption', { id: `qzDispCaption_${eid}` }),
      caption.value && wrapSize(this.property('captionWrapSize'), `qzImgCapPop_${eid}`),
      html`<span class="image-quick-numbers">
        ${numberBox('Opacity', inPercent(this.property('opacity')), { ...percent, id: `qzOpacity_${eid}` })}
        ${image.shape ? '' : numberBox('Corner radius', this.property('borderRadius'), { icon: 'border-radius', id: `qzCornerRadius_${eid}` })}
      </span>`,
    ];
  }

  protected override shows(part: AnyPart): boolean {
    return !this.components[0]?.panning && isOfUse(part, this) && super.shows(part);
  }
}

/** Only the empty box has a border, and only a text that shows has a font. */
function isOfUse({ title }: AnyPart, { components }: Holder): boolean {
  // One picture is enough for a part to show: of a filled and an empty box selected together, the
  // empty one brings the border. With nothing selected, some() is false and these parts stay
  // hidden.
  if (title === 'Border') return components.some(({ imageID }) => !imageID);
  return !['Font', 'Write with AI'].includes(title) || components.some(({ showAltText }) => showAltText);
}

/**
 * Works on the first picture alone. Crop mode ends before the wait for the controller, and if
 * there is no controller nothing opens.
 */
async function edit({ editor, components: [image] }: Holder): Promise<void> {
  editor.disableCropMode();
  if (image) await (await editor.use('imageController'))?.openImageEditor(image.imageID, image);
}

/** Boards have the designs and videos that the layers go into. */
const canSplit = ({ imageID, isSVG, shape }: QZ_ImageComp): boolean =>
  qz_main.IDEAMODE === true && !qz_main.FILEMODE && !isSVG && !shape && isLibraryID(imageID);

/**
 * Opening the menu leaves crop mode as it is; it ends when an entry is chosen. A failed split is
 * reported through tellProblem, and without a connection object the whole chain, with its catch,
 * is skipped.
 */
function split({ editor, components: [image] }: Holder, { currentTarget }: Event): void {
  const into = (kind: 'design' | 'video') => {
    editor.disableCropMode();
    if (image) void qz_main.rtc?.splitPicture(image, kind).catch(tellProblem);
  };
  openMenu(currentTarget as HTMLElement, [
    { label: 'Into a design', icon: 'palette', run: () => into('design') },
    { label: 'Into a video', icon: 'movie', run: () => into('video') },
  ]);
}

/** An edit that ends cropping and panning first. */
function change(holder: Holder, assign: (image: QZ_ImageComp) => void): void {
  // The order matters: panning writes its crop when it ends, so ending it after the assignment
  // could put a crop back over one that was just cleared.
  holder.editor.disableCropMode();
  holder.edit(assign);
}

/** A shape is replaced from its own library. */
async function pick({ editor, components }: Holder, { currentTarget }: Event): Promise<void> {
  // The target of the event is taken out in the parameter list because the browser sets
  // currentTarget to null once the event has been handled, which is before the waits below are
  // over.
  const [first] = components;
  editor.disableCropMode();
  // False for a photo, for an empty selection and when offline, and undefined without a
  // controller. Each of these leads to the picker for pictures.
  const artwork = first?.shape && !qz_main.OFFLINE && (await editor.use('artworkController'));
  if (!artwork) return (await editor.use('imageController'))?.pickFor(...components);
  // The chosen picture goes to all selected components in one edit. The id stands after the
  // spread, so it wins over an id that the file may carry.
  const take = (id: string, file: Size) => QZ_ChangeManager.edit(components, (each) => each.setPicture({ ...file, id }, true));
  artwork.pick(currentTarget as HTMLElement, 'shapes', take, first.imageID);
}

/**
 * Gives nothing for several pictures, as cropping and panning work on one, nor for a picture with
 * a colour fill.
 */
function framingButtons({ editor, components: [image, other], eid }: Holder): unknown {
  if (!image || other || image.colorEnabled) return '';
  // The new value is ignored, since toggleCropMode turns the mode round by itself. Crop mode is
  // read from the editor, panning from the picture.
  const crops = { value: editor.CROPMODE, write: () => image.toggleCropMode(editor) };
  const pans = {
    value: image.inPanningMode,
    write: (starts: boolean) => (starts ? image.enablePanningMode(editor) : image.closePanning()),
  };
  return [
    toggleButton(crops.value ? 'Exit Crop' : 'Crop Image', crops, 'crop', { id: `qzToggleCropMode_${eid}` }),
    image.isSVG ? '' : toggleButton(pans.value ? 'Exit Pan' : 'Pan Image', pans, 'hand-stop', { id: `qzTogglePanImage_${eid}` }),
  ];
}

/** A picture with fewer colours stays as it is. */
function colorOfVector(holder: Holder, label: string, index: number): unknown {
  // The keys are the colours the picture came with and the values are those it has now, so the
  // index picks the same colour however often it was changed.
  const value = Object.values(holder.components[0]?.currentColors ?? {})[index];
  const assign = (color: string) => (image: QZ_ImageComp) => {
    // Each picture looks up its own key at the index, so pictures with different colours can
    // change together, and one with too few is skipped. A red dot keeps the key #ff0000 and gets a
    // new value under it.
    const colors = image.currentColors;
    const key = Object.keys(colors)[index];
    if (key) image.currentColors = { ...colors, [key]: color.toLowerCase() };
  };
  const write = (color: string) => holder.edit(assign(color));
  return value ? colorButton(label, { value, write, preview: (color) => holder.preview(assign(color)) }) : '';
}

/**
 * A picture of 400 by 200 in a box of 100 by 100 can shrink to 200 by 100, where it just covers
 * the box, and grow to its natural width of 400.
 */
function panButtons(image: QZ_ImageComp, panning: Panning): unknown {
  const isSmallest = !canZoomOut(panning.shown, image);
  return [
    tool('Zoom in', 'zoom-in', () => panning.zoomIn(), !canZoomIn(panning.shown, image, image.naturalSize)),
    tool('Zoom out', 'zoom-out', () => panning.zoomOut(), isSmallest),
    tool('Reset pan', 'focus-centered', () => panning.reset(), isSmallest),
  ];
}

/**
 * The constants from here on are read when controls are built, long after the module has run, so
 * they may stand below the classes that use them.
 */
const percent = { icon: 'droplet-half-2', max: 100, decimals: 0, unit: '%' } as const;
const wrapSizes = { 0: 'No wrapping', 1: '1 × width', 2: '2 × width', 3: '3 × width', 4: '4 × width', 5: '5 × width' };

/**
 * The list works with text and the property with numbers, so 2 becomes '2' on the way in and 2
 * again on the way out. An undefined value stays undefined, and 0 is a choice like the others.
 */
const wrapSize = ({ value, write }: Property<number>, id: string) =>
  dropDown<string>('Caption width', { value: value?.toString(), write: (size) => write(Number(size)) }, wrapSizes, { id });

const button = (label: string, id: string, press: (event: Event) => unknown, width = '') =>
  html`<button type="button" class="qz-btn ${width}" id=${id} @click=${press}>${label}</button>`;

/**
 * The icon has no words, so the label is the button's name for a screen reader, and the tests find
 * buttons by it.
 */
const tool = (label: string, name: IconName, press: (event: Event) => unknown, disabled = false) =>
  html`<button type="button" class="qz-tool" aria-label=${label} ?disabled=${disabled} @click=${press}>${icon(name)}</button>`;
