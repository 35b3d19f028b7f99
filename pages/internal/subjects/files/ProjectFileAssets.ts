/*
 * Keeps pictures and their companion files under `images/` in the project folder, together with
 * the listing that names the pictures. Content goes through `store`, while the listing is read and
 * written by the controller, and `changeListing` is the one path here that alters it. New files
 * are stored before their entry is added, so a store that fails has put nothing into the listing.
 * Fonts, tracks and recordings get no entry.
 */
import { fetchFile, pictureAddress } from '#common/media/picture-address.ts';
import { QZ_Image } from '#common/records/QZ_Image.ts';
import { fetchFromService } from '#common/remote.ts';
import { shell } from '#common/shell.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { CopiedFile } from '#contract/main/files.ts';
import { trackFileOf, withoutEnding } from '#contract/records/ImageRecord.ts';
import { type MediaType, recordingFileOf } from '#contract/records/PinEntry.ts';
import type { DBComponentRecord } from '#contract/records/SavedComponentRecord.ts';
import { taskQueue } from '#contract/task-queue.ts';
import type { FileController } from './FileController.ts';

/** The pictures, other files and fonts inside the open project file. They are in the file itself once that is saved. */
export class ProjectFileAssets {
  readonly hasLimits = false;
  private readonly inTurn = taskQueue();

  constructor(private readonly controller: FileController) {}

  list(): Promise<QZ_Image[]> {
    return this.controller.loadImageListing();
  }

  async add(image: QZ_Image, { file, thumbnail }: { readonly file: Blob; readonly thumbnail?: Blob }): Promise<void> {
    try {
      await store(`images/${image.id}`, file);
      if (thumbnail) await store(`images/thumbnails/${withoutEnding(image.id)}`, thumbnail);
    } catch (cause) {
      // Clears what was stored before the failure. An error of the cleanup is only reported, so
      // the caller still gets the one below with its cause.
      await this.controller.delImageHandler(image.id).catch(reportError);
      throw new Error('The picture could not be added to the file.', { cause });
    }
    await this.changeListing((images) => [image, ...images]);
  }

  addTrack(recording: string, track: Blob): Promise<void> {
    return store(`images/${trackFileOf(recording)}`, track);
  }

  addRecording(commentid: string, type: MediaType, content: Blob): Promise<void> {
    return store(`images/${recordingFileOf(commentid, type)}`, content);
  }

  /**
   * Replaces the whole entry with the same id; an id that is not listed changes nothing.
   */
  rename(image: QZ_Image): Promise<void> {
    return this.changeListing((images) => images.map((each) => (each.id === image.id ? image : each)));
  }

  async delete({ id }: QZ_Image): Promise<void> {
    await this.changeListing((images) => images.filter((each) => each.id !== id));
    await this.controller.delImageHandler(id);
    // For an id without an ending, the handler above has already removed the thumbnail, as both
    // names are the same.
    if (id === withoutEnding(id)) return;
    await shell.removeFromProject(`images/thumbnails/${withoutEnding(id)}`);
    await shell.removeFromProject(`images/${trackFileOf(id)}`);
  }

  /** Stores a font beside the pictures. */
  async addFont(file: File): Promise<string> {
    const id = guidGenerator();
    await store(`images/${id}`, file);
    return id;
  }

  async readFont({ id }: { readonly id: string | null }): Promise<ArrayBuffer> {
    return (await fetchFile(pictureAddress(id))).arrayBuffer();
  }

  deleteFont({ id }: { readonly id: string | null }): Promise<void> {
    return shell.removeFromProject(`images/${id}`);
  }

  /** Gives copied files to the main process, which every window reaches. */
  handOver(files: CopiedFile[]): Promise<void> {
    return shell.keepCopiedFiles(files);
  }

  async take({
    images = [],
    customFonts = [],
    recordings = [],
  }: Pick<DBComponentRecord, 'images' | 'customFonts' | 'recordings'>): Promise<void> {
    const listed = new Set((await this.list()).map(({ id }) => id));
    // A picture already listed is neither downloaded nor listed again; fonts and recordings are
    // stored each time.
    const added = images.filter(({ id }) => !listed.has(id));
    // A download that fails here ends the method before the listing changes.
    for (const { id, url } of [...added, ...customFonts, ...recordings]) await store(`images/${id}`, await download(url));
    for (const { id, url, type } of added) {
      // Swaps the last part of the address: for `media/a1.png`, the name `thumbnails/a1.png` gives
      // `media/thumbnails/a1.png`.
      const beside = (name: string) => download(url.replace(/[^/]+$/, name));
      // Without a thumbnail at the source, the full picture serves as one.
      if (type === 'image' && !id.endsWith('.svg'))
        await store(`images/thumbnails/${id}`, await beside(`thumbnails/${id}`).catch(() => download(url)));
      // A video need not have them.
      for (const name of type === 'video' ? ([`thumbnails/${withoutEnding(id)}`, trackFileOf(id)] as const) : []) {
        const file = await beside(name).catch(() => undefined);
        if (file) await store(`images/${name}`, file);
      }
    }
    // Recordings have no entry, so `changeListing` would not report them when no picture is new.
    if (recordings.length > 0) this.controller.noteChange();
    if (added.length === 0) return;
    // Drops `url`, which was needed only for the download.
    const entries = added.map(({ url, ...image }) => Object.assign(new QZ_Image(), image));
    await this.changeListing((known) => [...entries, ...known]);
  }

  /** One after the other: each writes the whole list. */
  private changeListing(change: (images: QZ_Image[]) => QZ_Image[]): Promise<void> {
    return this.inTurn(async () => {
      // The list is read inside the turn; read earlier, it could lack the entry of a change still
      // in the queue, and writing it back would lose that entry.
      await this.controller.saveImageListing(change(await this.list()));
      this.controller.noteChange();
    });
  }
}

async function store(path: `images/${string}`, content: Blob): Promise<void> {
  await shell.storeProjectPicture(path, new Uint8Array(await content.arrayBuffer()));
}

async function download(url: string): Promise<Blob> {
  const response = await fetchFromService(url);
  // Makes an error status a failure, so that `take` can fall back for a thumbnail or skip a
  // missing track.
  if (!response.ok) throw new Error('One of its files is gone.');
  return response.blob();
}
