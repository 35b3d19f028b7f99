/*
 * Takes files into the library through a queue that is worked off one file at a time. `addFiles`
 * checks the files, queues each with the promise that answers for it, and starts `runBatch` unless
 * an upload is under way. `storeFile` then converts a file where needed and hands it to `keep`,
 * which reads it, makes its record and adds both. The queue, the current `upload` and `totalCount`
 * are shared with the drawing of progress. `storeBeside` bypasses the queue and goes straight to
 * `keep`.
 */
import { acceptOf, endingOf, type FileKind, fileKindOf, mediaRefusal, readMediaFile } from '#common/media/media-file.ts';
import { readPictureFile } from '#common/media/picture-file.ts';
import { QZ_Permission } from '#common/QZ_Permission.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Image } from '#common/records/QZ_Image.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { alert } from '#common/widgets/questions.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { ImageController } from './ImageController.ts';
import type { Stored, Upload } from './LibraryState.ts';

/**
 * Twenty files pass; of twenty-one none is taken, rather than the first twenty. The message in
 * `addFiles` spells the number out, so the two must change together.
 */
const mostFiles = 20;

/** Files join the library, one after the other. */
export const uploadingOperations = {
  /** Lets the user choose files, and answers those that were stored. */
  async openFileUploadHandler(): Promise<QZ_Image[]> {
    return (await this.chooseFiles(this.shownKinds)).map(({ image }) => image);
  },

  async chooseFiles(kinds: readonly FileKind[], choice: { multiple?: boolean; accept?: string } = {}): Promise<Stored[]> {
    if (!this.editor.EDITOR || !this.mayUpload()) return [];
    // `choice` comes last and wins over the defaults. Even an `accept` that is present but
    // undefined would replace the computed one, so callers leave the key out instead.
    const files = await pickFiles({ multiple: true, accept: acceptOf(kinds, this.pictureTypes), ...choice });
    const stored = await Promise.all(this.addFiles(files, kinds));
    return stored.flatMap((each) => each ?? []);
  },

  get hasLimits(): boolean {
    return this.editor.store?.files.hasLimits ?? true;
  },

  mayUpload(): boolean {
    const isDenied = QZ_Permission.deny(this.editor.projectObj, 'canUploadImage');
    if (isDenied) display_ActionIndicator(`Permission denied by project owner: To add ${this.words.entry}s`);
    return !isDenied;
  },

  /** Tells the user when it is not. */
  isValidImageFile(file: File | undefined, kinds?: readonly FileKind[]): boolean {
    if (!file || !this.mayUpload()) return false;
    const refusal = mediaRefusal(file, !this.hasLimits, kinds ?? this.shownKinds, this.pictureTypes);
    if (refusal) void alert(refusal, { detail: file.name });
    return !refusal;
  },

  /** One answer for each file that is taken; it is empty for one that could not be stored, which the user has been told. */
  addFiles(files: readonly File[], kinds?: readonly FileKind[]): Promise<Stored | undefined>[] {
    if (files.length > mostFiles && (this.hasLimits || qz_main.IDEAMODE)) {
      void alert('Maximum of 20 images can be selected at once');
      return [];
    }
    // Refused files get no answer and are not counted, so the answers can be fewer than `files`
    // and their positions need not match.
    const taken = files.filter((file) => this.isValidImageFile(file, kinds));
    const answers = taken.map((file) => new Promise<Stored | undefined>((done) => this.uploadFiles.push({ file, done })));
    // Raised before the batch starts, because `storeFile` redraws at once and progress divides by
    // this count. It also sets `upload` before its first wait, so a second call of `addFiles`
    // meanwhile just lengthens the queue.
    this.totalCount += taken.length;
    if (!this.upload && taken.length > 0) void this.runBatch();
    this.redraw();
    return answers;
  },

  /** What is stored by now stays. */
  cancelImageUpload(): void {
    // The waiting files are answered with nothing first, so the batch finds an empty queue once
    // the aborted upload has ended.
    for (const { done } of this.uploadFiles.splice(0)) done();
    this.upload?.cancel.abort();
  },

  /** The others go on. */
  cancelUpload(file: File): void {
    const at = this.uploadFiles.findIndex((waiting) => waiting.file === file);
    if (at >= 0) this.uploadFiles.splice(at, 1)[0]?.done();
    else if (this.upload?.file === file) this.upload.cancel.abort();
  },

  async runBatch(): Promise<void> {
    // The queue is read anew after each file, so files added meanwhile join this batch. `upload`
    // stays set between files, which keeps a second batch from starting.
    for (let next = this.uploadFiles.shift(); next; next = this.uploadFiles.shift()) next.done(await this.storeFile(next.file));
    this.upload = null;
    this.totalCount = 0;
    if (!QZ_ChangeManager.getCHANGED()) this.editor.setSaveState();
    this.redraw();
  },

  /** A QuickTime video goes to the service as WebM; one that cannot be converted, or grows too large by it, goes as it is. */
  async converted(file: File, upload: Upload): Promise<File> {
    if (file.type !== 'video/quicktime' || !this.hasLimits) return file;
    upload.isConverting = true;
    const { convertToWebM } = await import('./convert-video.ts');
    const video = await convertToWebM(file, upload.cancel.signal, (share) => this.showShare(upload, share)).catch(() => file);
    // Converting and uploading use the same `share`, so it starts again from 0 for the upload.
    Object.assign(upload, { isConverting: false, share: 0 });
    return mediaRefusal(video, false, ['video']) ? file : video;
  },

  showShare(upload: Upload, share: number): void {
    upload.share = share;
    this.redraw();
  },

  async storeFile(chosen: File): Promise<Stored | undefined> {
    const upload = { file: chosen, name: chosen.name || 'image', share: 0, cancel: new AbortController() };
    this.upload = upload;
    this.redraw();
    try {
      const file = await this.converted(chosen, upload);
      // Awaited here so that a rejection of `keep` lands in the catch below.
      return await this.keep(file, upload.name, upload.cancel.signal, (share) => this.showShare(upload, share));
    } catch (error) {
      // A cancel may have come when the service had the whole file.
      if (upload.cancel.signal.aborted) this.refresh();
      else void alert((error as Error).message, { detail: upload.name });
      return undefined;
    }
  },

  /** Stores one of many pictures that come with something else. The caller tells progress and failures, so it rejects. */
  async storeBeside(file: File): Promise<Stored> {
    const refusal = mediaRefusal(file, !this.hasLimits, this.kinds, this.pictureTypes);
    if (refusal) throw new Error(refusal);
    this.storedBeside++;
    try {
      // Bound to the lifetime of the editor, so `cancelImageUpload` does not stop it.
      return await this.keep(file, file.name, this.editor.lifetime);
    } finally {
      this.storedBeside--;
    }
  },

  async keep(file: File, name: string, signal: AbortSignal, showShare: (share: number) => void = () => {}): Promise<Stored> {
    const type = fileKindOf(file);
    const picture = await (type === 'image' ? readPictureFile(file) : readMediaFile(file));
    const { id: projectid, company: clientid } = this.editor.projectObj ?? {};
    const image = Object.assign(new QZ_Image(), {
      id: guidGenerator() + endingOf(file),
      name: file.name || name,
      type,
      width: picture.width,
      height: picture.height,
      projectid,
      clientid,
      creator: QZ_UserSession.getUser().username,
      createDate: new Date(),
    });
    // The list changes only after this succeeds, so a failed or cancelled file leaves no entry.
    // Filtering by id then avoids a double if the list already has the record.
    await this.files.add(image, picture, signal, showShare);
    this.changeList([image, ...this.imageCollection.filter(({ id }) => id !== image.id)]);
    return { ...picture, image };
  },
} satisfies ThisType<ImageController>;
