/*
 * Shows the picture of one component in its sheet and lets the user preview, open or download it.
 * Each drawing takes the address from the component anew; once the image has loaded, its file is
 * fetched and its five largest colours go into the palette. Download state and palette live in the
 * object, and the redraw callback tells the owner to draw again whenever either changes.
 */
import { html, type TemplateResult } from 'lit';
import { addressOnWeb } from '#common/media/outside-picture.ts';
import { fetchFile, pictureAddress } from '#common/media/picture-address.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { openOutside } from '#common/utils/open-outside.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { mayExport } from '../../model/may-export.ts';
import type { ColorEntry } from './colors.ts';

/** A component with a picture, as far as this part reads it. */
export interface Pictured {
  readonly imageID?: string;
  readonly dataUrl?: string;
  readonly isSVG?: boolean;
  readonly svgTxt?: string;
  readonly element: HTMLElement;
}

/** The picture of a component in its sheet: its main colours, and ways to open it and to take it away. */
export class QZ_ImageContentSpecs {
  /** Follows the component's own colours, once the picture has loaded. */
  palette: ColorEntry[] = [];
  private isDownloading = false;

  constructor(
    private readonly component: Pictured,
    private readonly redraw: () => void,
  ) {}

  get imageURL(): string {
    const { element, dataUrl, svgTxt, imageID = '' } = this.component;
    // The src of an image without one is an empty text, so || moves on to the stored data where ??
    // would stop.
    const shown = element.querySelector('img')?.src || dataUrl;
    // One that could not be loaded here still has its address.
    return shown || (svgTxt ? `data:image/svg+xml,${encodeURIComponent(svgTxt)}` : pictureAddress(imageID));
  }

  content(): TemplateResult {
    return html`<button class="specs-image is-wide" aria-label="Preview" @click=${() => this.preview()}>
        <img src=${this.imageURL} alt="" @load=${() => this.readPalette().catch(reportError)} />
      </button>
      <button class="qz-btn is-wide" @click=${() => this.open()}>Open</button>
      <button class="qz-btn is-wide" ?disabled=${this.isDownloading} @click=${() => this.download()}>
        ${this.isDownloading ? 'Downloading...' : 'Download Image'}
      </button>`;
  }

  /** A second call while one runs does nothing. */
  async download(): Promise<void> {
    const { isSVG, svgTxt } = this.component;
    if (this.isDownloading || !mayExport(qz_main.editorController?.projectObj ?? null)) return;
    this.isDownloading = true;
    this.redraw();
    try {
      // A drawing is saved from its own source text, without fetching anything. In FILEMODE it is
      // fetched like other pictures.
      const isDrawing = isSVG && svgTxt && !qz_main.FILEMODE;
      const file = isDrawing ? new Blob([svgTxt], { type: 'image/svg+xml;charset=utf-8' }) : await this.fetchImage();
      const name = qz_main.FILEMODE ? getDefaultSaveFileName(this.imageURL, isSVG) : fileNameOf(file.type);
      downloadWithNotice(file, isDrawing ? 'image.svg' : name);
    } catch (error) {
      console.error('Error downloading image:', error);
      display_ActionIndicator('The image could not be downloaded');
    }
    // Failures are caught above, so this is reached either way and the button works again.
    this.isDownloading = false;
    this.redraw();
  }

  private preview(): Promise<unknown> {
    return openDialog({ title: 'Image', width: 880, body: () => html`<img class="specs-preview" src=${this.imageURL} alt="" />` });
  }

  /** The system's browser is not signed in, so a picture of the project shows here. That of a file is saved as a copy. */
  private open(): Promise<unknown> {
    if (qz_main.FILEMODE) return this.download();
    const address = addressOnWeb(this.imageURL);
    return /^https?:/.test(address) && !address.startsWith(QZ_Global.getS3CdnURL()) ? openOutside(address) : this.preview();
  }

  private async fetchImage(): Promise<Blob> {
    // Stored data goes before the address on show, the reverse of the order in imageURL.
    const address = this.component.dataUrl || this.imageURL;
    const response = await fetchFile(address);
    if (!response.ok) throw new Error(`The answer was ${response.status}`);
    return response.blob();
  }

  /**
   * Runs on each load of the image. The redraw at the end starts no loop, since lit leaves an
   * unchanged src alone.
   */
  private async readPalette(): Promise<void> {
    const [{ extractColors }, file] = await Promise.all([import('extract-colors'), this.fetchImage()]);
    const address = URL.createObjectURL(file);
    // The object URL keeps the file in memory until it is revoked, so that happens after a failure
    // too.
    const colors = await extractColors(address).finally(() => URL.revokeObjectURL(address));
    const largest = colors.toSorted((one, other) => other.area - one.area).slice(0, 5);
    this.palette = largest.map(({ hex }, index) => ({ style: `Color  ${index + 1}`, value: hex.toUpperCase() }));
    this.redraw();
  }
}

export function getDefaultSaveFileName(imageURL: string, isSVG = false): string {
  const [path = ''] = imageURL.split(/[?#]/);
  // 'photo.JPG?v=2' gives 'jpg', and 'data:image/svg+xml,...' gives 'svg', as the match ends at
  // the plus sign. An address without an ending of one to five letters or digits falls back to
  // 'png', and isSVG overrules them all.
  const stated = imageURL.startsWith('data:') ? subtypeOf(imageURL.slice(5)) : /\.([a-z0-9]{1,5})$/i.exec(path)?.[1]?.toLowerCase();
  return `${guidGenerator()}.${isSVG ? 'svg' : (stated ?? 'png')}`;
}

/**
 * For a type that is no image, flat() removes the empty array, so the name is the bare id without
 * a trailing dot.
 */
const fileNameOf = (mediaType: string) => [guidGenerator(), ...[subtypeOf(mediaType) ?? []].flat()].join('.');

const subtypeOf = (mediaType: string) => /^image\/([\w.-]+)/.exec(mediaType)?.[1];
