import { colord } from 'colord';
import type { ArtworkKind } from '../../../../../contract/artwork.ts';
import { colorButton, html, withProperties } from '../base/kind.ts';
import { type ColorMap, readColorMap, resetColorMap } from '../base/recolouring.ts';
import type { SvgFile } from '../base/svg-file.ts';
import { VectorPicture, VectorPictureSettings } from './VectorPicture.ts';

/** A picture of which every colour can be replaced. */
export class QZ_Illustration extends withProperties(VectorPicture, { currentColorsData: '{}', esize: { width: 200, height: 200 } }) {
  override readonly library: ArtworkKind = 'illustrations';

  /** Drawing stores nothing: until a colour is replaced, the map follows from the file. */
  get currentColors(): ColorMap {
    return readColorMap(this.currentColorsData, this.file?.paints);
  }

  set currentColors(map: ColorMap) {
    this.currentColorsData = JSON.stringify(map);
  }

  protected override get replacements() {
    return this.currentColors;
  }

  /** A colour that both pictures have keeps its replacement. */
  override showPicture(path: string, file: SvgFile): void {
    const before = readColorMap(this.currentColorsData);
    super.showPicture(path, file);
    this.currentColors = Object.fromEntries(Object.keys(readColorMap('', file.paints)).map((color) => [color, before[color] ?? color]));
  }
}

export class QZ_IllustrationSettings extends VectorPictureSettings<QZ_Illustration> {
  protected override sections() {
    const colors = Object.entries(Object.assign({}, ...this.components.map(({ currentColors }) => currentColors)) as ColorMap);
    if (colors.length === 0) return [];
    const reset = () => {
      this.edit((picture) => {
        picture.currentColors = resetColorMap(picture.currentColors);
      });
      this.editor.clearSelection();
    };
    return [
      this.section('Colours', [
        html`<div class="is-wide" style="display: flex; flex-wrap: wrap">${colors.map(([own, shown]) => this.colorOf(own, shown))}</div>`,
        html`<button class="qz-btn is-wide" @click=${reset}>Reset colours</button>`,
      ]),
    ];
  }

  private colorOf(own: string, shown: string) {
    const replace = (color: string) => (picture: QZ_Illustration) => {
      if (own in picture.currentColors) picture.currentColors = { ...picture.currentColors, [own]: color.toLowerCase() };
    };
    return colorButton(`Replace ${own}`, {
      value: colord(shown).isValid() ? colord(shown).toHex() : shown,
      write: (color) => this.edit(replace(color)),
      preview: (color) => this.preview(replace(color)),
    });
  }
}
