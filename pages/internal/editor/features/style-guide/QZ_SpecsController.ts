import './style-guide.css';
import { html, nothing, type TemplateResult } from 'lit';
import { getCSSFontFamily, quotedFamily } from '#common/fonts/local-fonts.ts';
import { icon } from '#common/icons.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { panelSection } from '#common/widgets/controls.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { openColorPicker } from '#common/widgets/fields/color-picker.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { notice } from '#common/widgets/notice.ts';
import { alert } from '#common/widgets/questions.ts';
import { type ArtworkKind, artworkFolders } from '#contract/artwork.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { VectorPicture } from '../../components/artwork/VectorPicture.ts';
import { assignVisibly } from '../../components/base/assign-visibly.ts';
import { inlineStyle } from '../../components/base/properties.ts';
import { isOpen } from '../../components/base/sections.ts';
import type { SvgFile } from '../../components/base/svg-file.ts';
import type { QZ_ImageComp } from '../../components/pictures/QZ_ImageComp.ts';
import { mayExport } from '../../model/may-export.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import {
  analyse,
  colorPropertiesOf,
  fontNameOf,
  getImageThumbnailUrl,
  pictureIdOf,
  type StyleGuideData,
  toGuideColor,
  type UsedPicture,
} from './analysis.ts';
import { asMarkdown, exportFormats, getFontDisplayName } from './exports.ts';

/** How many items a section shows at first. */
const limits = { Colours: 10, Fonts: 5, Images: 6, Icons: 12 };
type Section = keyof typeof limits;

/** Sums up what the open page uses. Everybody can copy and export that; a user who may edit replaces an item wherever it stands. */
export class QZ_SpecsController {
  private readonly showsAll = new Set<Section>();

  constructor(private readonly editor: EditorController) {}

  analyzePage(): StyleGuideData {
    return analyse(this.components);
  }

  /** The style guide as markdown, for a prompt. */
  get markdown(): string {
    return asMarkdown(this.analyzePage());
  }

  render(): TemplateResult {
    const { colors, fonts, images, icons } = this.analyzePage();
    const formats = Object.entries(exportFormats).map(([format, { label }]) => ({ label, run: () => this.exportStyleGuide(format) }));
    const offer = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, formats);
    return html`<header class="qz-side-head">
        <h2 class="qz-heading qz-grow">Style Guide</h2>
        <button class="qz-btn" aria-haspopup="menu" @click=${offer}>${icon('download')}Export</button>
      </header>
      <div class="qz-scroll style-guide">
        <p class="qz-quiet">Click a component to see its position, size, colours, font and CSS.</p>
        ${this.section('Colours', colors, ({ hex, count }) => this.color(hex, count))}
        ${this.section('Fonts', fonts, ({ fontType, count }) => this.font(fontType, count))}
        ${this.section('Images', images, (picture) => this.picture(picture))}
        ${this.section('Icons', icons, (picture) => this.picture(picture))}
      </div>`;
  }

  exportStyleGuide(format: string): void {
    if (!Object.hasOwn(exportFormats, format) || !mayExport(this.editor.projectObj)) return;
    const { file, write } = exportFormats[format as keyof typeof exportFormats];
    const address = URL.createObjectURL(new Blob([write(this.analyzePage())], { type: 'text/plain' }));
    download(address, file);
    URL.revokeObjectURL(address);
    display_ActionIndicator(`Exported as ${format.toUpperCase()}`);
  }

  private get components(): QZ_Component[] {
    return this.editor.page?.childComponents.data ?? [];
  }

  private get canReplace(): boolean {
    return this.editor.EDITOR && !this.editor.pageEditorLocked;
  }

  private redraw(): void {
    qz_main.specController?.renderNow();
  }

  private section<Item>(title: Section, items: readonly Item[], draw: (item: Item) => unknown): unknown {
    if (items.length === 0) return nothing;
    const showsAll = this.showsAll.has(title);
    const toggle = () => {
      if (!this.showsAll.delete(title)) this.showsAll.add(title);
      this.redraw();
    };
    const hidden = items.length - limits[title];
    return panelSection(title, isOpen(this.editor, `StyleGuide ${title}`), [
      html`<div class="is-wide" data-items=${title}>${(showsAll ? items : items.slice(0, limits[title])).map(draw)}</div>`,
      hidden > 0 ? html`<button class="qz-btn is-wide" @click=${toggle}>${showsAll ? 'Show less' : `+ ${hidden} more`}</button>` : nothing,
    ]);
  }

  private color(hex: string, count: number): TemplateResult {
    const replace = ({ currentTarget }: Event) => this.replaceColor(currentTarget as HTMLElement, hex);
    const button = html`<button class="qz-tool" aria-label="Replace ${hex} on this page" @click=${replace}>${icon('replace')}</button>`;
    return html`<div class="qz-line">
      <button class="qz-row" data-color=${hex} @click=${() => copy(hex)}>
        <i class="qz-swatch" style="--color: ${hex}"></i>${hex}<span class="qz-count">${count}</span>
      </button>
      ${this.canReplace ? button : nothing}
    </div>`;
  }

  /** The places are those that had the colour when the picker opened, however often another one is tried. */
  private replaceColor(anchor: HTMLElement, hex: string): void {
    const places = this.components.flatMap((component) =>
      colorPropertiesOf(component)
        .filter(({ shown }) => shown.includes(hex))
        .map(({ name }) => ({ component, name, old: Reflect.get(component, name) as unknown })),
    );
    const assign = (color: string) => () => {
      const swap = (value: unknown) => (toGuideColor(value) === hex ? color : value);
      for (const { component, name, old } of places) assignVisibly(component, name, Array.isArray(old) ? old.map(swap) : swap(old));
    };
    const offerUndo = this.undoOffer(hex);
    const write = (color: string) => {
      QZ_ChangeManager.edit([color], assign(color));
      offerUndo();
    };
    const preview = (color: string) => QZ_ChangeManager.preview(this.components.slice(0, 1), assign(color));
    openColorPicker(anchor, `Replace ${hex}`, { value: hex, write, preview });
  }

  private font(fontType: string, count: number): TemplateResult {
    const name = getFontDisplayName(fontType);
    const press = async ({ currentTarget }: Event) => {
      const fonts = this.canReplace && (await this.editor.use('fontController'));
      const targets = this.components.filter((component) => fontNameOf(component) === fontType);
      if (fonts) fonts.openPanel(currentTarget as HTMLElement, targets, this.undoOffer(name));
      else await copy(name);
    };
    const face = inlineStyle({ fontFamily: `${quotedFamily(getCSSFontFamily(fontType))}, sans-serif` });
    return html`<button class="qz-row" data-font=${fontType} title=${this.canReplace ? 'Replace on this page' : 'Copy the name'} @click=${press}>
      <span class="qz-clip style-guide-font" style=${face}>${name}</span><span class="qz-count">${count}</span>
    </button>`;
  }

  private picture(picture: UsedPicture): TemplateResult {
    const { imageID, url } = picture;
    const name = imageID.slice(imageID.lastIndexOf('/') + 1);
    const kind = (Object.keys(artworkFolders) as ArtworkKind[]).find((each) => imageID.startsWith(`/${artworkFolders[each]}/`));
    const press = ({ currentTarget }: Event) => {
      if (!this.canReplace) return open(url, name);
      return kind ? this.replaceArtwork(currentTarget as HTMLElement, kind, imageID) : this.replaceImage(imageID);
    };
    return html`<button data-image=${imageID} data-theme="light" data-tooltip aria-label="${this.canReplace ? 'Replace' : 'Open'} ${name}" @click=${press}>
      <img alt="" src=${getImageThumbnailUrl(picture)} />
    </button>`;
  }

  private async replaceArtwork(anchor: HTMLElement, kind: ArtworkKind, old: string): Promise<void> {
    if (qz_main.OFFLINE)
      return alert(kind === 'icons' ? 'Icons are not available in file mode' : 'Illustrations are not available in file mode');
    const take = (id: string, file: SvgFile) =>
      this.replacePicture(old, (picture) =>
        'showPicture' in picture ? picture.showPicture(id, file) : picture.setPicture({ ...file, id }, true),
      );
    (await this.editor.use('artworkController'))?.pick(anchor, kind, take, old);
  }

  private async replaceImage(old: string): Promise<void> {
    const image = await (await this.editor.use('imageController'))?.pick();
    if (image) this.replacePicture(old, (picture) => 'setPicture' in picture && picture.setPicture(image, true));
  }

  private replacePicture(old: string, show: (picture: VectorPicture | QZ_ImageComp) => void): void {
    const pictures = this.components.filter((component) => pictureIdOf(component) === old);
    const offerUndo = this.undoOffer('The picture');
    QZ_ChangeManager.edit(pictures as (VectorPicture | QZ_ImageComp)[], show);
    offerUndo();
  }

  /** To be called after each change. The canvas undoes nothing while the user inspects it, so that what is said of the change does. */
  private undoOffer(what: string): () => void {
    const { page } = this.editor;
    let known = page?.undo.at(-1);
    return () => {
      this.redraw();
      if (!page || page.undo.at(-1) === known) return;
      const run = () => {
        QZ_ChangeManager.takeBack(page, page.undo.slice(-1));
        known = page.undo.at(-1);
        this.redraw();
      };
      known = page.undo.at(-1);
      notice(`${what} was replaced on this page`, { action: 'Undo', run });
    };
  }
}

const copy = (text: string) => copyText(text, `Copied: ${text}`);

/** A picture of a project file is saved; any other opens in a window. */
function open(url: string, name: string): void {
  if (qz_main.FILEMODE && url.startsWith(`${qz_main.fileProjDir}/`)) download(url, name);
  else if (/^https?:/.test(url)) window.open(url, '_blank', 'noopener');
}

const download = (href: string, name: string) => Object.assign(document.createElement('a'), { href, download: name }).click();

declare global {
  interface QZ_Main {
    specsController?: QZ_SpecsController;
  }
}
