import { type FileKind, mediaOf } from '#common/media/media-file.ts';
import { pictureAddress } from '#common/media/picture-address.ts';
import { QZ_Image } from '#common/records/QZ_Image.ts';
import type { Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { kindNames } from '../../components/base/kinds.ts';
import { isPresent } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { ImageController } from './ImageController.ts';

export interface StoredMedia {
  readonly id: string;
  readonly name: string;
  /** In bytes; the library does not keep it. */
  readonly size?: number;
}

/** The kind for files that no player plays: it offers the download. */
const downloadCard = 'QZ_DownloadFile_ID';

/** The files of the library that are no pictures, and the components that have one. */
export const mediaOperations = {
  /** @public */
  getFileURL: pictureAddress,

  /** Lets the user choose one file, and stores it. */
  async chooseAndStore(kind: FileKind, accept?: string): Promise<Required<StoredMedia> | undefined> {
    const [stored] = await this.chooseFiles([kind], { multiple: false, ...(accept && { accept }) });
    return stored && { id: stored.image.id, name: stored.image.name, size: stored.file.size };
  },

  /** The file that the user chooses next becomes that of the component. */
  async replaceImageForComponent(component: QZ_Component & { setFile?(file: Required<StoredMedia>): void }, kind: FileKind): Promise<void> {
    const file = await this.chooseAndStore(kind);
    if (!file || !isPresent(component) || component.onPage !== this.editor.editManager.page) return;
    QZ_ChangeManager.edit([component], () =>
      component.setFile ? component.setFile(file) : Object.assign(component, valuesOf(kind, file)),
    );
  },

  /** The callback hears only of a file that was chosen. */
  async selectFileCallBack(
    _component: unknown,
    kind: FileKind | readonly [FileKind],
    callback: (file: QZ_Image & { imageURL: string }) => unknown,
  ): Promise<void> {
    this.editor.disableCropMode();
    const file = await this.pick('Choose a file', typeof kind === 'string' ? kind : kind[0]);
    if (file) callback(Object.assign(new QZ_Image(), file, { imageURL: pictureAddress(file.id) }));
  },

  /** Adds a component for a file, with its corner at a point of the open page. */
  async addUploadedMediaComponent(
    file: StoredMedia & Pick<QZ_Image, 'type' | 'width' | 'height'>,
    { x, y }: Point,
    isAside = false,
  ): Promise<QZ_Component | null> {
    const { editor } = this;
    const type = [mediaOf(file.type)?.player, downloadCard].find((name) => name && kindNames.includes(name));
    if (!type) {
      display_ActionIndicator(`“${file.name}” is kept with the uploaded files`);
      return null;
    }
    if (!isAside) editor.closeCompMode();
    const values = { ...valuesOf(type === downloadCard ? 'file' : file.type, file), ...(file.type === 'video' && boxFor(file)) };
    return editor.invokeComponent(type, 'new', Math.round(x), Math.round(y), { values, noselectcomp: isAside });
  },
} satisfies ThisType<ImageController>;

/** The longer side of a video that comes to a page, in page units. */
const longerSide = 480;

/** A video whose size is known comes in its own proportions. */
function boxFor({ width, height }: Pick<QZ_Image, 'width' | 'height'>): object {
  if (!(width > 0 && height > 0)) return {};
  const scale = longerSide / Math.max(width, height);
  return { esize: { width: Math.round(width * scale), height: Math.round(height * scale) } };
}

function valuesOf(kind: string, { id: fileID, name: fileName, size: fileSize }: StoredMedia): object {
  const source = mediaOf(kind)?.sourceProperty;
  return source ? { fileID, [source]: 'upload' } : { fileID, fileName, ...(fileSize && { fileSize }) };
}
