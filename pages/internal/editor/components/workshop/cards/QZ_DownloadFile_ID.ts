/*
 * Shows a file as a strip with an icon, a name, some details and at most one button. `fileID`
 * decides the course: a web address is opened as a page, any other ID is downloaded from storage,
 * and an empty one offers an upload to those who can edit. Name, icon and details are derived from
 * the stored fields at each drawing. The toolbar's menu either starts the same upload or writes a
 * link through setFile().
 */
import './cards.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { downloadStored } from '#common/media/download-stored.ts';
import { pictureAddress } from '#common/media/picture-address.ts';
import { sizeText } from '#common/utils/amounts.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { toolButton, withProperties } from '../../base/kind.ts';
import { askAddress, hostOf, isWebAddress, withScheme } from '../base/ask-address.ts';
import { openWebPage } from '../base/parts.ts';
import { Widget } from '../base/Widget.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';

const card = { fileID: '', fileName: '', fileSize: 0, borderColor: '#D9DBE3', esize: { width: 320, height: 76 } };

/**
 * Each key is both a group of endings and the name of an icon picture. The first group that holds
 * an ending wins, so an ending listed twice would never reach the second.
 */
const endings = {
  pdf: 'pdf',
  doc: 'doc docx odt rtf pages',
  xls: 'xls xlsx ods csv tsv numbers',
  ppt: 'ppt pptx odp key',
  txt: 'txt md log',
  image: 'png jpg jpeg gif webp svg bmp tif tiff heic avif',
  audio: 'mp3 wav ogg flac m4a aac',
  video: 'mp4 webm mov avi mkv',
  '3d': 'glb gltf obj stl fbx',
  archive: 'zip rar 7z tar gz bz2 xz',
  code: 'js ts json html css xml py java c cpp go rs sh sql yml yaml',
  font: 'ttf otf woff woff2',
};

/** Earlier versions stored the ending twice. */
export const normalizeFileID = (fileID: string): string => fileID.replace(/(\.[a-z\d]+)\1$/i, '$1');

/**
 * Object.hasOwn leaves out inherited names such as `constructor`; whatever is no key of `endings`
 * gets the `file` picture.
 */
const getMimeIconSVG = (iconType: string) =>
  html`<img class="file-icon" src="/images/common-editor/QZ_DownloadFile_ID/${Object.hasOwn(endings, iconType) ? iconType : 'file'}.svg" alt="" draggable="false" />`;

/** A card for a file of the project, or for one on the web. */
export class QZ_DownloadFile_ID extends withProperties(Widget, card) {
  override readonly kindTitle = 'Download file';
  protected override readonly layout = 'is-strip';

  get shownName(): string {
    // A stored file goes by its given name, or else by its ID with a doubled ending cut:
    // `a.pdf.pdf` shows as `a.pdf`.
    if (!isWebAddress(this.fileID)) return this.fileName || normalizeFileID(this.fileID);
    const last = URL.parse(this.fileID)?.pathname.split('/').at(-1) ?? '';
    // URLSearchParams decodes without throwing on a malformed percent sign, as decodeURIComponent
    // would. It reads `+` as a space and `&` as the end of a value, so both are escaped first:
    // `a+b%20c.pdf` becomes `a%2Bb%20c.pdf` and then `a+b c.pdf`. A path that ends in a slash
    // leaves an empty name, and the host stands in.
    return new URLSearchParams(`name=${last.replace(/[+&]/g, encodeURIComponent)}`).get('name') || hostOf(this.fileID);
  }

  override getLayerLabel(): string {
    return this.shownName || this.kindTitle;
  }

  override getSaidContent(): string {
    return this.shownName;
  }

  async download(): Promise<void> {
    if (isWebAddress(this.fileID)) return openWebPage(this.fileID);
    await downloadStored(pictureAddress(normalizeFileID(this.fileID)), this.shownName);
  }

  /** Asks for a file, and keeps it with the project. */
  async upload(): Promise<void> {
    await (await this.editor?.use('imageController'))?.replaceImageForComponent(this, 'file');
  }

  /**
   * The three fields change together. A link passes an empty name and size 0, so nothing of an
   * earlier file stays behind.
   */
  setFile({ id, name, size }: { readonly id: string; readonly name: string; readonly size: number }): void {
    this.fileID = id;
    this.fileName = name;
    this.fileSize = size;
  }

  protected content(): unknown {
    const { fileID, shownName } = this;
    // The ending comes from the shown name, not from the ID: `Plan.PDF` gives `pdf`, the `pdf`
    // icon and the detail `PDF`. Without an ending the kind is `file`.
    const [, ending = ''] = /\.([a-z\d]+)$/.exec(shownName.toLowerCase()) ?? [];
    const [kind = 'file'] = Object.entries(endings).find(([, known]) => known.split(' ').includes(ending)) ?? [];
    const details = isWebAddress(fileID)
      ? hostOf(fileID)
      : [ending.toUpperCase(), this.fileSize > 0 && sizeText(this.fileSize)].filter(Boolean).join(' · ');
    // An empty card that cannot be edited gives `false` here, which becomes `nothing` below.
    const button = fileID
      ? html`<button class="widget-button" aria-label="Download ${shownName}" @click=${() => this.download()}>${icon('download')}</button>`
      : this.canEdit &&
        html`<button class="widget-button" aria-label="Upload a file" @click=${() => this.upload()}>${icon('upload')}</button>`;
    return html`${getMimeIconSVG(kind)}
      <span class="widget-column"><b class="qz-clip">${shownName || 'No file yet'}</b><span class="widget-quiet qz-clip">${fileID ? details : 'Upload or link one'}</span></span>
      ${button || nothing}`;
  }
}

export class QZ_DownloadFile_IDQuickSettings extends WidgetToolbar<QZ_DownloadFile_ID> {
  override controls() {
    const [card] = this.components;
    // Empty text writes nothing, so the earlier file stays.
    const link = (text: string) => text && card?.edit(() => card.setFile({ id: withScheme(text), name: '', size: 0 }));
    const open = ({ currentTarget }: Event) => {
      const anchor = currentTarget as HTMLElement;
      // The field starts with the present link, but stays empty for a stored file, whose ID is no
      // address.
      const value = card && isWebAddress(card.fileID) ? card.fileID : '';
      openMenu(anchor, [
        { label: 'Upload a file', icon: 'upload', run: () => card?.upload() },
        {
          label: 'Link to a file',
          icon: 'link',
          run: () => askAddress(anchor, { label: 'Address of the file', value, action: 'Link' }, link),
        },
      ]);
    };
    return [toolButton('File', 'paperclip', open)];
  }
}

export const QZ_DownloadFile_IDSettings = panelWith(QZ_DownloadFile_IDQuickSettings);
