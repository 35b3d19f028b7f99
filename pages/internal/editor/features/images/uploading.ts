import { QZ_Permission } from '../../../common/QZ_Permission.ts';
import { QZ_UserSession } from '../../../common/QZ_UserSession.ts';
import { QZ_Image } from '../../../common/records/QZ_Image.ts';
import { guidGenerator } from '../../../common/utils/ids.ts';
import { display_ActionIndicator } from '../../../common/utils/notices.ts';
import { alert } from '../../../common/widgets/questions.ts';
import type { ImageController } from './ImageController.ts';
import type { Stored } from './LibraryState.ts';
import { pictureTypes, readPictureFile, refusalOf } from './picture-file.ts';

const mostFiles = 20;

/** Files join the library, one after the other. */
export const uploadingOperations = {
  /** Lets the user choose files, and answers the pictures that were stored. */
  async openFileUploadHandler(): Promise<QZ_Image[]> {
    if (!this.editor.EDITOR || !this.mayUpload()) return [];
    const input = Object.assign(document.createElement('input'), { type: 'file', multiple: true, accept: pictureTypes.join() });
    await new Promise((resolve) => Object.assign(input, { onchange: resolve, oncancel: resolve }).click());
    const stored = await Promise.all(this.addFiles([...(input.files ?? [])]));
    return stored.flatMap((each) => each?.image ?? []);
  },

  mayUpload(): boolean {
    const isDenied = QZ_Permission.deny(this.editor.projectObj, 'canUploadImage');
    if (isDenied) display_ActionIndicator('Permission denied by project owner: To add images');
    return !isDenied;
  },

  /** Tells the user when it is not. */
  isValidImageFile(file: File | undefined): boolean {
    if (!file || !this.mayUpload()) return false;
    const refusal = refusalOf(file, qz_main.FILEMODE === true);
    if (refusal) void alert(refusal, { detail: file.name });
    return !refusal;
  },

  /** One answer for each file that is taken; it is empty for one that could not be stored, which the user has been told. */
  addFiles(files: readonly File[]): Promise<Stored | undefined>[] {
    if (files.length > mostFiles && !qz_main.FILEMODE) {
      void alert('Maximum of 20 images can be selected at once');
      return [];
    }
    const taken = files.filter((file) => this.isValidImageFile(file));
    const answers = taken.map((file) => new Promise<Stored | undefined>((done) => this.uploadFiles.push({ file, done })));
    this.totalCount += taken.length;
    if (!this.upload && taken.length > 0) void this.runBatch();
    this.redraw();
    return answers;
  },

  /** What is stored by now stays. */
  cancelImageUpload(): void {
    for (const { done } of this.uploadFiles.splice(0)) done();
    this.upload?.cancel.abort();
  },

  async runBatch(): Promise<void> {
    qz_main.setUnSaveState?.();
    for (let next = this.uploadFiles.shift(); next; next = this.uploadFiles.shift()) next.done(await this.storeFile(next.file));
    Object.assign(this, { upload: null, totalCount: 0 });
    if (!this.editor.hasWorkToLose) qz_main.setSaveState?.();
    this.redraw();
  },

  async storeFile(file: File): Promise<Stored | undefined> {
    const upload = { name: file.name || 'image', share: 0, cancel: new AbortController() };
    this.upload = upload;
    this.redraw();
    try {
      const picture = await readPictureFile(file);
      const { id: projectid, company: clientid } = this.editor.projectObj ?? {};
      const image = Object.assign(new QZ_Image(), {
        ...{ id: guidGenerator() + (file.type.includes('svg') ? '.svg' : ''), name: upload.name, type: 'image' },
        ...{ width: picture.width, height: picture.height },
        ...{ projectid, clientid, creator: QZ_UserSession.getUser().username, createDate: new Date() },
      });
      await this.store.add(image, picture, upload.cancel.signal, (share) => {
        upload.share = share;
        this.redraw();
      });
      this.changeList([image, ...this.imageCollection.filter(({ id }) => id !== image.id)]);
      return { ...picture, image };
    } catch (error) {
      // A cancel may have come when the service had the whole file.
      if (upload.cancel.signal.aborted) this.refresh();
      else void alert((error as Error).message, { detail: upload.name });
      return undefined;
    }
  },
} satisfies ThisType<ImageController>;
