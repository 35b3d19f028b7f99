/*
 * Shows the pictures that were offered from a web page as buttons, and puts a clicked one on the
 * board. Downloads start with the constructor and fill a map of files, which drawing only reads;
 * each picture that arrives asks the assistant's view to redraw. A click asks the user first, then
 * looks for free room and hands the file to the editor's image library.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { QZ_ImageManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { WindowCalls } from '#contract/ai/hands.ts';
import { admitsDrawing } from '../../generating/obstacle.ts';
import { roomFor } from '../../generating/place-freely.ts';
import type { AssistantController } from './AssistantController.ts';

type Offered = WindowCalls['webimages']['images'][number];

/** Pictures of a web page. The service fetches them: the page may name any address, also one that only this machine can reach. */
export class WebPictures {
  /**
   * Drawing walks the offers and looks each one up here, so the pictures keep the page's order
   * whichever download ends first.
   */
  private readonly files = new Map<Offered, File>();
  private isBusy = true;

  constructor(
    private readonly assistant: AssistantController,
    private readonly images: readonly Offered[],
  ) {
    void this.load();
  }

  draw(): TemplateResult {
    const { images, files, isBusy } = this;
    const picture = (image: Offered) => {
      const file = files.get(image);
      return file
        ? html`<button class="qzHVOWebImageItem" data-imageurl=${image.url} aria-label=${image.title || file.name} @click=${() => this.take(file)}>
            <img src=${addressOf(file)} alt="" />
          </button>`
        : nothing;
    };
    const none = !isBusy && files.size === 0;
    return html`<div class="hands-pictures" aria-busy=${isBusy}>${none ? 'None of its pictures can be had.' : images.map(picture)}</div>`;
  }

  private async load(): Promise<void> {
    const load = async (image: Offered, index: number) => {
      const answer = await QZ_ImageManager.downloadImageGenUI(image.url, 'import').catch(() => undefined);
      if (!answer) return;
      // Turns the type into a file ending: image/png gives png, and image/svg+xml gives svg.
      const ending = answer.mimeType.replace(/^image\/|\+xml$/g, '');
      this.files.set(image, new File([Uint8Array.fromBase64(answer.data)], `Picture ${index + 1}.${ending}`, { type: answer.mimeType }));
      this.assistant.view.redraw();
    };
    // The downloads run side by side. The busy state ends after them, else the message that there
    // are no pictures could show too early.
    await Promise.all(this.images.map(load));
    this.isBusy = false;
    this.assistant.view.redraw();
  }

  private async take(file: File): Promise<void> {
    if (!admitsDrawing(this.assistant.editor) || !(await confirm('Import this image to your project?', { action: 'Import' }))) return;
    try {
      const { editor } = this.assistant;
      const library = await editor.use('imageController');
      // A picture that the browser cannot decode has no size, so no room is sought and it lands in
      // view.
      const size = await createImageBitmap(file).catch(() => undefined);
      const room = size && editor.page && (await roomFor(editor, editor.page))(size.width, size.height);
      await library?.handleEditorPageFileDrop([file], room ?? library.placeInView(), null, { kinds: ['image'] });
    } catch (error) {
      tellProblem(error);
    }
  }
}

/**
 * Each redraw asks for the address again. Keeping one per file avoids a new object URL every time.
 */
const addresses = new WeakMap<File, string>();

/** The address of a file that is shown as long as the window is open. */
function addressOf(file: File): string {
  const address = addresses.get(file) ?? URL.createObjectURL(file);
  addresses.set(file, address);
  return address;
}
