import { icon } from '#common/icons.ts';
import type { ArtworkKind } from '#contract/artwork.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import {
  checkBox,
  dropShadow,
  html,
  inlineStyle,
  PropertiesPanel,
  QZ_Component,
  shadow,
  slider,
  tones,
  wholeBox,
  withProperties,
} from '../base/kind.ts';
import { extractColors, recolour } from '../base/recolouring.ts';
import { loadedSvg, loadSvg, type SvgFile } from '../base/svg-file.ts';

const picture = {
  /** A path of the libraries, or a whole address; empty for no picture. */
  SVGUrl: '',
  /** The picture shows in the one colour `rgb`, as in "255,0,0". */
  colorEnabled: false,
  rgb: '0,0,0',
  flip: false,
};

/** A drawn SVG file, in other colours if need be. */
export abstract class VectorPicture extends withProperties(QZ_Component, { opacity: 1, maintainSize: true }, shadow(), picture) {
  /** The library in which another picture is chosen. */
  abstract readonly library: ArtworkKind;
  private shown: { readonly key: string; readonly svg: SVGSVGElement } | undefined;
  private asked: { readonly path: string; problem?: string } | undefined;

  /** Nobody waits for a file that cannot be had. */
  get svgLoaded(): boolean {
    return Boolean(this.file ?? this.asked?.problem);
  }

  /** Asking for it fetches it, and then the component is drawn again. */
  get file(): SvgFile | undefined {
    const path = this.SVGUrl;
    const file = loadedSvg(path);
    if (file || !path || this.asked?.path === path) return file;
    const asked: NonNullable<typeof this.asked> = { path };
    this.asked = asked;
    void loadSvg(path)
      .catch(({ message }: Error) => Object.assign(asked, { problem: message }))
      .then(() => {
        this.render();
        globalThis.qz_main?.editorController?.checkLoaded();
      });
    return undefined;
  }

  /** A file that did not come is asked for again. */
  retryMissing(): void {
    if (!this.asked?.problem) return;
    this.asked = undefined;
    this.render();
  }

  /** The colour of a picture that has only one. */
  override inkColor(): string | undefined {
    if (this.colorEnabled) return `rgb(${this.rgb})`;
    const [color, second] = extractColors(loadedSvg(this.SVGUrl)?.paints ?? []);
    return color && !second ? (this.replacements[color] ?? color) : undefined;
  }

  /** Takes another picture; where it keeps its proportions, those of the new one. */
  showPicture(path: string, { width, height }: SvgFile): void {
    this.SVGUrl = path;
    if (this.maintainSize) this.height = Math.round((this.width * height) / width);
  }

  /** Lets the user choose another picture of its library. */
  async chooseOther(editor: EditorController, anchor: HTMLElement): Promise<void> {
    const take = (path: string, file: SvgFile) => QZ_ChangeManager.edit([this], () => this.showPicture(path, file));
    (await editor.use('artworkController'))?.pick(anchor, this.library, take, this.SVGUrl);
  }

  /** The colour that is drawn in the place of each of the file's own. */
  protected get replacements(): Readonly<Record<string, string>> {
    return {};
  }

  override draw(): unknown {
    const { file } = this;
    if (!file) return this.SVGUrl && this.asked?.problem ? missing(this.asked.problem) : '';
    const svg = this.svgOf(file);
    return html`<div style=${inlineStyle(wholeBox, dropShadow(this), { opacity: this.opacity })}>
      <div style=${inlineStyle(wholeBox, { scale: this.flip ? '-1 1' : undefined, pointerEvents: 'none', contain: 'paint' })}>${svg}</div>
    </div>`;
  }

  private svgOf(file: SvgFile): SVGSVGElement {
    const tint = this.colorEnabled ? `rgb(${this.rgb})` : undefined;
    const { replacements } = this;
    const key = JSON.stringify([this.SVGUrl, tint ?? replacements]);
    if (this.shown?.key === key) return this.shown.svg;
    const svg = file.create();
    recolour(svg, file.paints, (color) => tint ?? replacements[color]);
    this.shown = { key, svg };
    return svg;
  }
}

export class VectorPictureSettings<Picture extends VectorPicture> extends PropertiesPanel<Picture> {
  override controls(this: VectorPictureSettings<VectorPicture>): unknown[] {
    const [first, second] = this.components;
    const choose = ({ currentTarget }: Event) => first?.chooseOther(this.editor, currentTarget as HTMLElement);
    return [
      !second &&
        this.editor.hasFeature('artworkController') &&
        html`<button class="qz-btn is-wide" aria-haspopup="dialog" @click=${choose}>${icon('replace')}Replace</button>`,
      slider('Opacity', this.property('opacity')),
      checkBox('Flip', this.property('flip'), { width: 'wide' }),
      checkBox('Keep proportions', this.property('maintainSize'), { width: 'wide' }),
    ];
  }
}

const hint = { display: 'grid', placeItems: 'center', border: `1px dashed ${tones.line}`, color: tones.faint };

const missing = (problem: string) => html`<div title=${problem} style=${inlineStyle(wholeBox, hint)}>${icon('photo')}</div>`;
