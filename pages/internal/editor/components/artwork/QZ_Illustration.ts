import type { ArtworkKind } from '#contract/artwork.ts';
import { colorMapRows } from '../base/color-map-rows.ts';
import { withProperties } from '../base/kind.ts';
import { type ColorMap, readColorMap } from '../base/recolouring.ts';
import type { SvgFile } from '../base/svg-file.ts';
import { VectorPicture, VectorPictureSettings } from './VectorPicture.ts';

/** A picture of which every colour can be replaced. */
export class QZ_Illustration extends withProperties(VectorPicture, { currentColorsData: '{}', esize: { width: 200, height: 200 } }) {
  override readonly library: ArtworkKind = 'illustrations';
  override readonly mergedTexts = ['currentColorsData'];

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
    const rows = colorMapRows(this);
    return [rows ? this.section('Colours', rows) : ''];
  }
}
