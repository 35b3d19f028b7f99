import { pictureAddress } from '#common/media/picture-address.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { toggleButton } from '#common/widgets/controls.ts';
import { alert } from '#common/widgets/questions.ts';
import type { Owner } from '#editor/model/PropertyStore.ts';
import { type Controlled, PowerUpToolbar } from './PowerUpToolbar.ts';

/** In bytes. */
const largestPicture = 10 * 1024 * 1024;

/** Lets the user give the AI a picture of what it is to make. */
export abstract class AttachingToolbar<C extends Controlled> extends PowerUpToolbar<C> {
  /** What its button says while there is none, and the prompt that goes with one. */
  protected abstract readonly attaching: { readonly label: string; readonly words: string };
  /** A picture of the library that goes with the prompt. */
  private attachedImage: Pick<QZ_Image, 'id' | 'name'> | undefined;

  protected attachTool(): unknown {
    if (!this.canIllustrate) return '';
    const { attachedImage, attaching } = this;
    const label = attachedImage ? `Picture attached: ${attachedImage.name} (click to remove)` : attaching.label;
    return toggleButton(label, { value: attachedImage !== undefined, write: () => void this.attach() }, 'paperclip');
  }

  protected override requestFields(prompt: string, isConversion: boolean): object {
    const { attachedImage } = this;
    return {
      ...super.requestFields(prompt, isConversion),
      ...(!isConversion && attachedImage && { imageurl: pictureAddress(attachedImage.id) }),
    };
  }

  override show(items: readonly Owner[]): void {
    if (items[0] !== this.items[0]) this.forget();
    super.show(items);
  }

  /** A request that failed comes back with all that went with it. */
  override close(): void {
    this.forget();
    super.close();
  }

  protected forget(): void {
    this.attachedImage = undefined;
  }

  private async attach(): Promise<void> {
    const hadPicture = this.attachedImage !== undefined;
    this.attachedImage = undefined;
    const [file] = hadPicture ? [] : await pickFiles({ accept: 'image/*' });
    if (file && !file.type.startsWith('image/')) await alert('Please choose an image file (PNG, JPG or WebP).');
    else if (file && file.size > largestPicture) await alert('The picture must be under 10MB.');
    else if (file) {
      const [item] = this.items;
      const library = await this.editor.use('imageController');
      const stored = await library?.addFiles([file], ['image'])[0];
      // The user may have selected something else meanwhile, and asks about that.
      if (item !== this.items[0]) return;
      this.attachedImage = stored?.image;
      if (this.attachedImage && !this.element.querySelector<HTMLInputElement>('.editor-prompt > input')?.value.trim())
        this.suggest(this.attaching.words);
    }
    this.renderNow();
  }
}
