/*
 * Gives a design its page size button, in a side panel and in a toolbar, and extends the toolbar's
 * AI prompt with examples and an attached picture. Both controls call one helper, which stores a
 * new size through the design's resizePage change. The toolbar keeps the chosen example's size and
 * the attached picture as state between clicks: promptOptions and attach fill it, requestFields
 * reads it when a request is put together, and forget empties it when another component is shown
 * or the toolbar closes.
 */
import { html } from 'lit';
import { preset, type SizePreset } from '../../../../../../contract/powerups/design.ts';
import { icon } from '../../../../common/icons.ts';
import { pictureAddress } from '../../../../common/media/picture-address.ts';
import type { QZ_Image } from '../../../../common/records/QZ_Image.ts';
import { pickFiles } from '../../../../common/utils/pick-files.ts';
import { toggleButton } from '../../../../common/widgets/controls.ts';
import { alert } from '../../../../common/widgets/questions.ts';
import type { Owner } from '../../../model/PropertyStore.ts';
import { menuTool, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { openSizeMenu, sizeText } from './formats.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

/** The size of the page that shows. */
function sizeButton(design: QZ_Design_ID, look: string): unknown {
  const { page, format } = design;
  // Undefined while there is no page. The preset key is present only if the page has a known
  // format, so a freely chosen size carries width and height alone.
  const present = page && { w: page.w, h: page.h, ...(format && { preset: format.key }) };
  const open = ({ currentTarget }: Event) =>
    openSizeMenu(currentTarget as HTMLElement, present, (format) => design.change('resizePage', format));
  return html`<button class=${look} aria-label="Page size" aria-haspopup="dialog" @click=${open}>
    ${icon('aspect-ratio')}${format?.label ?? (page ? sizeText(page) : 'Size')}
  </button>`;
}

export class QZ_Design_IDSettings extends PowerUpPanel<QZ_Design_ID> {
  override controls() {
    const [design, other] = this.components;
    // The button works on exactly one design; with two or more selected, an empty string is
    // rendered instead.
    return [design && !other ? sizeButton(design, 'qz-btn is-wide') : ''];
  }
}

const examples: readonly (readonly [label: string, words: string, preset: string])[] = [
  ['Invitation', 'An invitation to our summer party in the garden, Saturday at 5 pm', 'invitation'],
  ['Post about an offer', 'A post about an offer: 20 % off everything until Sunday', 'square'],
  ['Story for an event', 'A story for a concert, with place and time', 'story'],
  ['Title slide', 'The first slide of a talk about our plans for next year', 'presentation'],
  ['Poster', 'A poster that looks for helpers for the book sale', 'poster'],
];

const fromPicture = 'Make a design like the attached picture';
/** In bytes. */
const largestPicture = 10 * 1024 * 1024;

export class QZ_Design_IDQuickSettings extends PowerUpToolbar<QZ_Design_ID> {
  /** The format of the example that was taken, for a design that has no size yet. */
  private examplePreset: SizePreset | undefined;
  /** A picture of the library that goes with the prompt. */
  private attachedImage: Pick<QZ_Image, 'id' | 'name'> | undefined;

  override controls() {
    const [design, other] = this.components;
    return [design && !other ? sizeButton(design, 'qz-btn is-plain') : ''];
  }

  protected override promptOptions(isNew: boolean): unknown {
    if (!isNew) return '';
    const example = ([label, words, key]: (typeof examples)[number]) => ({
      label,
      hint: words,
      // The size is remembered here and not applied yet: it travels with the request, and only if
      // the design has no page by then.
      run: () => {
        this.examplePreset = preset(key);
        this.suggest(words);
      },
    });
    const { attachedImage } = this;
    const label = attachedImage ? `Picture attached: ${attachedImage.name} (click to remove)` : 'Attach a design or sketch to recreate';
    // The value that the toggle would write is ignored, since attach() decides from attachedImage
    // whether to remove or to pick.
    const attach = { value: attachedImage !== undefined, write: () => void this.attach() };
    return [menuTool('Example prompts', 'bulb', examples.map(example)), this.canIllustrate ? toggleButton(label, attach, 'paperclip') : ''];
  }

  protected override requestFields(prompt: string, isConversion: boolean): object {
    const { examplePreset, attachedImage, components } = this;
    // A page that exists wins over the example's size, so taking an example never sends another
    // size for a design already begun.
    const size = examplePreset && !components[0]?.page ? { page: { id: '', w: examplePreset.w, h: examplePreset.h } } : {};
    return {
      ...super.requestFields(prompt, isConversion),
      ...(!isConversion && { ...size, ...(attachedImage && { imageurl: pictureAddress(attachedImage.id) }) }),
    };
  }

  override show(items: readonly Owner[]): void {
    // Compared before the base class shows the new items. The same first item keeps the example
    // and picture, so showing it again loses nothing.
    if (items[0] !== this.items[0]) this.forget();
    super.show(items);
  }

  /** A request that failed comes back with all that went with it. */
  override close(): void {
    this.forget();
    super.close();
  }

  private forget(): void {
    Object.assign(this, { examplePreset: undefined, attachedImage: undefined });
  }

  private async attach(): Promise<void> {
    // Noted before the field is cleared: a click with a picture attached only removes it, and no
    // file dialog opens.
    const hadPicture = this.attachedImage !== undefined;
    this.attachedImage = undefined;
    const [file] = hadPicture ? [] : await pickFiles({ accept: 'image/*' });
    // The accept filter of a file dialog can be passed over by the user, so the type is tested
    // again. A file of exactly 10485760 bytes still passes the size test below.
    if (file && !file.type.startsWith('image/')) await alert('Please choose an image file (PNG, JPG or WebP).');
    else if (file && file.size > largestPicture) await alert('The picture must be under 10MB.');
    else if (file) {
      const library = await this.editor.use('imageController');
      // Without a library the whole chain gives undefined, and nothing is attached.
      this.attachedImage = (await library?.addFiles([file], ['image'])[0])?.image;
      // Words that the user has already typed stay; the suggestion only fills a prompt that is
      // empty or blank.
      if (this.attachedImage && !this.element.querySelector<HTMLInputElement>('.editor-prompt > input')?.value.trim())
        this.suggest(fromPicture);
    }
    // Reached after removal, cancelling and refusal too, so the toggle shows the present state.
    this.renderNow();
  }
}
