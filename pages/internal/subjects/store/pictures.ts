import './pictures.css';
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { fetchFromService, uploadFile } from '#common/remote.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { alert } from '#common/widgets/questions.ts';
import type { StorePicture } from '#contract/store.ts';

/** A picture field of a form: the stored one, until the user chooses a file or clears it. */
export class PictureChoice {
  file: File | undefined;
  isCleared = false;

  constructor(
    readonly label: string,
    /** An address, or empty. */
    public shown: string,
    private readonly redraw: () => void,
  ) {}

  /** `standIn` shows while it has no picture. */
  draw({ canClear = true, standIn = icon('photo', 'large') as unknown } = {}): TemplateResult {
    const choose = async ({ currentTarget }: Event) => {
      const input = currentTarget as HTMLInputElement;
      const [file] = input.files ?? [];
      input.value = '';
      if (file) await this.take(file);
    };
    const clear = () => {
      this.file = undefined;
      this.shown = '';
      this.isCleared = true;
      this.redraw();
    };
    return html`<div class="store-picture">
      <label>
        <span class="store-frame">${this.shown ? html`<img src=${this.shown} alt="" />` : standIn}</span>${this.label}
        <input class="qz-unseen" type="file" accept="image/png,image/jpeg,image/webp,image/gif" @change=${choose} />
      </label>
      ${canClear && this.shown ? toolButton(`Remove ${this.label.toLowerCase()}`, 'x', clear) : nothing}
    </div>`;
  }

  /** Sends what the user has changed, if anything; rejects with the service's refusal. */
  async store(id: string, imagecategory: StorePicture): Promise<void> {
    if (this.file) await uploadStorePicture(id, imagecategory, this.file);
    else if (this.isCleared) {
      const response = await fetchFromService('uipackimagedelete', { method: 'POST', body: new URLSearchParams({ id, imagecategory }) });
      if (!response.ok) throw new Error(await response.text());
    }
  }

  private async take(file: File): Promise<void> {
    const picture = await createImageBitmap(file).catch(() => undefined);
    if (!picture) return alert('This file is no picture, or a damaged one.');
    picture.close();
    URL.revokeObjectURL(this.shown);
    this.file = file;
    this.shown = URL.createObjectURL(file);
    this.isCleared = false;
    this.redraw();
  }
}

/** The icon goes under the id of its pack, any other picture under that of its store item. */
export function uploadStorePicture(id: string, imagecategory: StorePicture, file: File, more: { template?: 'true' } = {}): Promise<string> {
  const { username } = QZ_UserSession.getUser();
  // The file takes the place of its empty field.
  const fields = { id, size: String(Math.floor(file.size / 1024)), name: 'Html 5 File API/FormData', fileToUpload: '' };
  return uploadFile('uipackimageupload', { ...fields, mime: file.type, username, imagecategory, ...more }, file);
}
