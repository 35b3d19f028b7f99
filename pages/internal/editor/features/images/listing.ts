/*
 * Keeps the library's list of pictures in step with the store while entries are renamed, deleted
 * or changed by others. The methods work on the ImageController as this. A change is shown at once
 * and sent to the store afterwards; if that fails, the list is fetched again. The counter changes
 * tells a list that was still loading that it has been overtaken.
 */
import { QZ_Permission } from '#common/QZ_Permission.ts';
import { QZ_Image } from '#common/records/QZ_Image.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { askText, confirm } from '#common/widgets/questions.ts';
import { matchesSearch } from '#contract/search.ts';
import type { ImageController } from './ImageController.ts';
import { isImage } from './placing.ts';

/** The list of the library, and what changes it. */
export const imageListingOperations = {
  /** Fetches the list unless that has been done. */
  async listImages(): Promise<void> {
    // Set before the fetch, so that further calls during it don't start another. It stays set
    // after a failure too, until refresh clears it.
    if (this.listed) return;
    this.listed = true;
    const changes = ++this.changes;
    const images = await this.files.list().catch(() => undefined);
    // If the counter has moved on, the answer may lack a change made here, so it is dropped and
    // the list marked out of date. A failed fetch keeps the entries shown so far.
    if (changes === this.changes) {
      this.listing = images ? 'done' : 'failed';
      this.applyTemplate(images ?? this.imageCollection);
    } else this.refresh();
  },

  /** The list is out of date. */
  refresh(): void {
    this.listed = false;
    this.redraw();
  },

  applyTemplate(images: readonly QZ_Image[]): void {
    this.imageCollection = images;
    this.redraw();
  },

  /** Shows another list after a change here, which a list that is still loading may lack. */
  changeList(images: readonly QZ_Image[]): void {
    this.changes++;
    this.applyTemplate(images);
  },

  getImageByID(prefix: string, elementId: string): QZ_Image | undefined {
    return this.imageCollection.find(({ id }) => prefix + id === elementId);
  },

  /** The entries that the search finds. A library of more than pictures lists all its files. */
  get foundImages(): QZ_Image[] {
    const words = this.search.trim();
    const [only, other] = this.shownKinds;
    // With two shown kinds every type passes, and so it does for "file" alone. An entry without a
    // type counts as an image.
    return this.imageCollection.filter(
      ({ name, type }) => (other || only === 'file' || (type || 'image') === only) && matchesSearch(name, words),
    );
  },

  async renameImage(image: QZ_Image): Promise<void> {
    const { entry } = this.words;
    const name = (await askText(`Rename ${entry}`, { label: 'Name', value: image.name, action: 'Rename', longest: 200 }))?.trim();
    // A cancelled question, a blank name and an unchanged one all end here, before anything is
    // sent.
    if (!name || name === image.name) return;
    this.showRenamed(image.id, name);
    await this.files.rename(renamed(image, name)).catch(() => this.takeBack(`The ${entry} could not be renamed. Try again`));
  },

  async delImageHandler(image: QZ_Image): Promise<void> {
    const { entry, project } = this.words;
    if (QZ_Permission.deny(this.editor.projectObj, 'canDeleteImage')) {
      display_ActionIndicator(`Permission denied by project owner: To delete ${entry}`);
      return;
    }
    const detail = `Note: This will also permanently remove this ${entry} and it won't show in the ${project} if used.`;
    if (!qz_main.INTEGRATION && !(await confirm(`Delete selected ${entry}?`, { detail, action: 'Delete', danger: true }))) return;
    // The entry goes at once, but components show their picture as missing only after the store
    // has deleted it.
    this.changeList(this.imageCollection.filter(({ id }) => id !== image.id));
    await this.files.delete(image).then(
      () => this.showDeleted(image.id),
      () => this.takeBack(`The ${entry} could not be deleted. Try again`),
    );
  },

  showRenamed(id: string, name: string): void {
    this.changeList(this.imageCollection.map((image) => (image.id === id ? renamed(image, name) : image)));
  },

  /** Components keep the id, and show that their picture is gone. */
  showDeleted(id: string): void {
    // Filters again even after a deletion made here, because the list may have been fetched anew
    // in the meantime.
    this.changeList(this.imageCollection.filter((image) => image.id !== id));
    for (const image of this.editor.getAllImages().filter(isImage)) if (image.imageID === id) image.showMissing();
  },

  takeBack(sentence: string): void {
    display_ActionIndicator(sentence);
    this.refresh();
  },
} satisfies ThisType<ImageController>;

/**
 * Copies the entry, so the one passed in keeps its old name.
 */
const renamed = (image: QZ_Image, name: string) => Object.assign(new QZ_Image(), image, { name });
