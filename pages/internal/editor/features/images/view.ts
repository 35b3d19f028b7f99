/*
 * Draws the library in a side panel and in a dialog, and brings the user's choice back to whoever
 * asked for it. `library` builds the search field and the entries for both; its `choose` callback
 * and `isPicker` make the difference. `pick` settles when its dialog closes, while `pickInPanel`
 * leaves its question in `waiting` until an entry, an upload, a drop or a cancel answers it. Both
 * places draw from the same fields of the controller, such as `search` and `wanted`, so `pick`
 * sets these before its dialog opens and clears them afterwards.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { type FileKind, mediaOf } from '#common/media/media-file.ts';
import { pictureAddress, thumbnailAddress } from '#common/media/picture-address.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { rows } from '#common/templates.ts';
import { viewPictures } from '#common/utils/loading.ts';
import { searchField } from '#common/widgets/controls.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import { busyLine, progressBar, skeleton } from '#common/widgets/progress.ts';
import { withoutEnding } from '#contract/records/ImageRecord.ts';
import { draggedPicture } from './feature.ts';
import type { ImageController } from './ImageController.ts';
import { isPicture } from './placing.ts';

const panelId = 'qzNavImagesBtn';

/** The library as a side panel and as a dialog. */
export const imageViewOperations = {
  /** Asks the user for a picture or another kind of file, of the library or a new one. Nothing when they give up. */
  async pick(title = 'Choose a picture', kind: FileKind = 'image', ...others: FileKind[]): Promise<QZ_Image | undefined> {
    // The panel may have left a search behind, which would hide entries in the dialog. Both fields
    // are set before the dialog opens, as its first drawing already reads them.
    this.search = '';
    this.wanted = [kind, ...others];
    const image = await openDialog<QZ_Image>({
      title,
      width: 680,
      body: (dialog) => {
        this.dialog = dialog;
        return html`<div class="images-picker">${this.library((image) => dialog.close(image), true)}</div>`;
      },
      footer: (dialog) =>
        html`<div class="qz-grow">${this.uploadProgress()}</div>
          <button class="qz-btn" @click=${() => dialog.close()}>Cancel</button>
          <button class="qz-btn ${this.isEmpty ? 'is-main' : ''}" ?disabled=${!this.editor.EDITOR} @click=${() => this.uploadAnd((image) => dialog.close(image))}>
            ${icon('upload')}Upload
          </button>`,
    });
    // While `dialog` is set, `uploadCard` stays hidden, since the footer shows the progress.
    // Clearing it lets the card show a batch that outlasts the dialog.
    this.dialog = null;
    this.search = '';
    this.wanted = undefined;
    return image;
  },

  /** The picker beside the canvas, where the window has the side panel. */
  pickInPanel(prompt: string): Promise<QZ_Image | undefined> {
    const { editor } = this;
    if (!editor.sidePanels.some(({ id }) => id === panelId)) return this.pick(prompt);
    // There is one question at a time. The earlier one is answered with nothing, so that its
    // caller does not wait forever.
    this.waiting?.answer();
    editor.openNavBarContent(panelId);
    return new Promise((resolve) => {
      const answer = (image?: QZ_Image) => {
        this.waiting = null;
        this.redraw();
        resolve(image);
      };
      this.waiting = { prompt, answer };
      // Set before the redraw, because `panelContent` compares it with the selection and would
      // withdraw the new question at once if it still held an older item.
      this.waitsWith = editor.selectedItems[0];
      this.redraw();
    });
  },

  showLibrary(): void {
    this.editor.openNavBarContent(panelId);
  },

  /** The only file that the user uploads is also the one that they choose. */
  async uploadAnd(choose?: (image: QZ_Image) => void): Promise<void> {
    // What counts is the number stored, not the number picked. If two of three files fail, the
    // remaining one is chosen; if two are stored, neither is.
    const [image, other] = await this.openFileUploadHandler();
    if (image && !other) choose?.(image);
  },

  panelTools(): unknown {
    if (!this.editor.EDITOR) return nothing;
    return html`${this.sourcesButton()}
      <button class="qz-tool is-small" aria-label="Upload images" @click=${() => this.uploadAnd((image) => this.waiting?.answer(image))}>${icon('upload')}</button>`;
  },

  /** What offers pictures from elsewhere. */
  sourcesButton(): unknown {
    // The button is taken from the event right away, because the browser clears `currentTarget`
    // once the event has been handled, which is before the imports below are done.
    const show = async ({ currentTarget: button }: Event) => {
      const { sourceItems } = await import('./sources.ts');
      const take = async (file: File) => {
        // A refused file leaves the list of answers empty, so this is undefined. The question is
        // looked up only after storing; if it has been withdrawn by then, the picture just stays
        // in the library.
        const stored = await this.addFiles([file])[0];
        if (stored) this.waiting?.answer(stored.image);
      };
      openMenu(
        button as HTMLElement,
        await sourceItems(this.sources, { editor: this.editor, take, generate: () => this.createWithAI('') }),
      );
    };
    return qz_main.FILEMODE
      ? nothing
      : html`<button class="qz-tool is-small" aria-label="Other sources" aria-haspopup="menu" @click=${show}>${icon('world')}</button>`;
  },

  panelContent(): unknown {
    // A question is about what was selected when it was asked.
    if (this.waiting && this.waitsWith !== this.editor.selectedItems[0]) this.waiting.answer();
    // Read after the check above, since `answer` sets `waiting` to null and the old question would
    // otherwise still be drawn.
    const { waiting } = this;
    // An open question takes the picture first. Without one, it goes to the page if the editor is
    // handling a pointer, and is otherwise shown large.
    const choose = (image: QZ_Image) => {
      if (this.waiting) this.waiting.answer(image);
      else if (this.editor.isHandlingPointer) void this.addToPage(image);
      else this.viewImage(image);
    };
    const question = html`<div class="images-question" role="status">
      <span class="qz-grow">${waiting?.prompt}</span>
      <button class="qz-tool is-small" aria-label="Cancel" @click=${() => waiting?.answer()}>${icon('x')}</button>
    </div>`;
    return [waiting ? question : nothing, this.library(choose, false)];
  },

  /** Whether there is nothing to choose from yet. */
  get isEmpty(): boolean {
    // A list that is loading or has failed does not count as empty, and a search of nothing but
    // spaces counts as no search.
    return this.listing === 'done' && !this.search.trim() && this.foundImages.length === 0;
  },

  get plural(): string {
    // For `image` and `video` this gives “images or videos”, and for `audio` alone “sounds”.
    // `entries` builds its messages from it.
    return this.wanted?.map((kind) => `${kind === 'audio' ? 'sound' : kind}s`).join(' or ') ?? this.words.search;
  },

  library(choose: (image: QZ_Image) => void, isPicker: boolean): unknown {
    // Runs at each drawing and is not waited for, so `listImages` has to bear being called again
    // and again.
    void this.listImages();
    const find = (search: string) => {
      this.search = search;
      this.redraw();
    };
    // Serves both `dragover` and `drop`. Preventing the default of the first is what allows a
    // drop, and that of the second keeps the browser from opening the file, even for a user who
    // may not edit. An entry dragged out of the library is left alone, though the browser may list
    // it as a file too.
    const drop = (event: DragEvent) => {
      if (!event.dataTransfer?.types.includes('Files') || event.dataTransfer.types.includes(draggedPicture)) return;
      event.preventDefault();
      if (event.type !== 'drop' || !this.editor.EDITOR) return;
      if (!isPicker && !this.waiting) this.editor.clearSelection();
      // Refused files are missing from the answers, so one good file dropped along with a refused
      // one still counts as the only one.
      const [file, other] = this.addFiles([...event.dataTransfer.files]);
      const take = isPicker ? choose : (image: QZ_Image) => this.waiting?.answer(image);
      // As with an upload, the only file is the one that was meant.
      if (!other) void file?.then((stored) => stored && take(stored.image));
    };
    return html`<div class="qz-side-tools">${searchField(`Search ${this.plural}`, { value: this.search, write: find })}</div>
      <div class="qz-scroll images-library" @dragover=${drop} @drop=${drop}>${this.entries(choose, isPicker)}</div>`;
  },

  entries(choose: (image: QZ_Image) => void, isPicker: boolean): unknown {
    // The order of the cases matters. A failure hides even entries that were found, while found
    // entries show although the list is still loading; the skeleton is for when there are none
    // yet.
    const { foundImages: found, plural } = this;
    if (this.listing === 'failed') {
      const actions = html`<button class="qz-btn" @click=${() => this.refresh()}>Try again</button>`;
      return emptyState(`The ${plural} could not be loaded`, { icon: 'photo-off', actions });
    }
    if (found.length > 0)
      return html`<ul class="images-grid" aria-label="Images">${rows(found, (image) => this.entry(image, choose, isPicker))}</ul>`;
    if (this.listing === 'loading') return skeleton(4);
    const sought = this.search.trim();
    if (sought) {
      const hasAI = this.editor.EDITOR && this.editor.rights.mayUpload && !qz_main.FILEMODE && this.editor.hasFeature('aiToolPanels');
      const actions =
        hasAI && !isPicker && this.shownKinds.includes('image')
          ? html`<button class="qz-btn" @click=${() => this.createWithAI(sought)}>${icon('sparkles')}Create it with AI</button>`
          : undefined;
      // Each word loses its final “s”, so “images or videos” becomes “No image or video has this
      // name”.
      return emptyState(`No ${plural.replace(/s\b/g, '')} has this name`, { icon: 'search', actions });
    }
    if (!this.editor.EDITOR) return emptyState(`No ${plural} yet`, { icon: 'photo' });
    const upload = () => this.uploadAnd((image) => this.waiting?.answer(image));
    // The dialog has such a button at its foot.
    const actions = isPicker ? undefined : html`<button class="qz-btn is-main" @click=${upload}>Upload ${plural}</button>`;
    const text = plural === 'images' ? 'Drop pictures here or on the page, or paste one.' : `Drop ${plural} here to upload them.`;
    return emptyState(`No ${plural} yet`, { icon: 'photo', text, actions });
  },

  /** Words for a picture that nobody has drawn yet, which the user may change before they are sent. */
  async createWithAI(words: string): Promise<void> {
    (await this.editor.use('aiToolPanels'))?.openWith('generate_image', words);
  },

  entry(image: QZ_Image, choose: (image: QZ_Image) => void, isPicker: boolean) {
    const { EDITOR } = this.editor;
    const items = (): MenuItem[] => [
      isPicture(image) && { label: 'View', icon: 'eye', run: () => this.viewImage(image) },
      EDITOR && { label: 'Rename', icon: 'pencil', run: () => this.renameImage(image) },
      EDITOR && { label: 'Delete', icon: 'trash', danger: true, run: () => this.delImageHandler(image) },
    ];
    // A click on the button opens the menu at that button, while a right click passes on the event
    // itself. In the picker the browser's own menu is suppressed and none takes its place.
    const showMenu = (event: MouseEvent) => {
      event.preventDefault();
      if (!isPicker) openMenu(event.type === 'click' ? (event.currentTarget as HTMLElement) : event, items());
    };
    const drag = (event: DragEvent) => {
      // This type is how `drop` tells an entry of the library from files that come from outside.
      // The prefix matches the one that `dropEntry` looks the picture up with.
      event.dataTransfer?.setData(draggedPicture, `qzImgItem${image.id}`);
      if (isPicture(image)) this.showDragged(event, image);
    };
    const more = html`<button class="qz-tool is-small" aria-label="More for ${image.name}" @click=${showMenu}>${icon('dots')}</button>`;
    // The name belongs to the picture wherever one is asked for.
    const chooseByName = isPicker || this.waiting ? () => choose(image) : nothing;
    // The id is left out in the picker, because the panel may show the same picture at the same
    // time and ids must be unique in a document. The thumbnail ignores the second click of a
    // double click, whose `detail` is 2; a press of a key has 0 and passes.
    return html`<li id=${isPicker ? nothing : `qzImgItem${image.id}`} @contextmenu=${showMenu}>
      <button class="images-thumbnail" aria-label=${image.name} draggable=${EDITOR && !isPicker ? 'true' : 'false'} @dragstart=${drag} @click=${({ detail }: MouseEvent) => detail < 2 && choose(image)}>
        ${face(image)}
      </button>
      <span class="qz-clip" @click=${chooseByName}>${image.name}</span>${isPicker ? nothing : more}
    </li>`;
  },

  viewImage(image: QZ_Image): void {
    // The viewer goes through the pictures that the current search finds. Other files are dropped
    // before the index is taken, so that it fits the list that is passed on.
    const found = this.foundImages.filter(isPicture);
    const pictures = found.map(({ id, name, width, height }) => ({ src: pictureAddress(id), name, sub: `${width} × ${height}` }));
    void viewPictures(pictures, found.indexOf(image));
  },

  /** Floats over the canvas while a batch runs. */
  uploadCard(): unknown {
    if (!this.upload || this.dialog) return nothing;
    return html`<div class="qz-float images-upload">
      <div class="qz-grow">${this.uploadProgress()}</div>
      <button class="qz-btn" @click=${() => this.cancelImageUpload()}>Cancel</button>
    </div>`;
  },

  uploadProgress(): unknown {
    const { upload, totalCount } = this;
    if (!upload) return nothing;
    const title = `${upload.isConverting ? 'Converting' : 'Uploading'}: ${this.uploadCount}`;
    // All has gone out, and the service is still storing it.
    if (upload.share >= 1 && totalCount === 1) return busyLine(title);
    // The files done are those neither waiting nor running, and the running one adds its own
    // share. With four files, two waiting and the current one half sent, that is (4 - 2 - 1 + 0.5)
    // / 4 = 0.375.
    const share = (totalCount - this.uploadFiles.length - 1 + upload.share) / totalCount;
    return html`<div class="qz-clip" role="status"><b>${title}</b> <span class="qz-quiet">${upload.name}</span></div>${progressBar(title, share)}`;
  },
} satisfies ThisType<ImageController>;

/** A video shows a frame of itself, if it has one, beneath the sign of its kind. */
function face(image: QZ_Image): unknown {
  const picture = (id: string) => pictureIfAny(thumbnailAddress(id));
  if (isPicture(image)) return picture(image.id);
  // A kind that `mediaOf` does not know gets the plain file icon. The frame of a video is looked
  // up under its id without the ending, and comes first so that the sign follows it.
  const sign = html`<span class="images-sign">${icon(mediaOf(image.type)?.icon ?? 'file', 'large')}</span>`;
  return [image.type === 'video' ? picture(withoutEnding(image.id)) : nothing, sign];
}
