import { type ColorMap, readColorMap, recolour } from '../base/recolouring.ts';
import { loadedSvg, loadSvg } from '../base/svg-file.ts';

/** An SVG picture in the colours that its component gives it. It is shown as an image, where nothing of it can run. */
export class Vector {
  /** Empty until the file is there. */
  private drawn = { colors: '', source: '' };
  private isUnreadable = false;
  private readonly file: string;

  constructor(
    readonly address: string,
    arrived: () => void,
  ) {
    this.file = new URL(address, location.href).href;
    if (loadedSvg(this.file)) return;
    loadSvg(this.file).then(arrived, () => {
      this.isUnreadable = true;
      arrived();
    });
  }

  colorsBy(currentColorsData: string): ColorMap {
    return readColorMap(currentColorsData, loadedSvg(this.file)?.paints);
  }

  /** Empty while the file is on its way. One that its host does not let us read shows as it is. */
  sourceBy(currentColorsData: string): string {
    const file = loadedSvg(this.file);
    if (!file) return this.isUnreadable ? this.address : '';
    if (this.drawn.source && this.drawn.colors === currentColorsData) return this.drawn.source;
    const svg = file.create();
    const colors = this.colorsBy(currentColorsData);
    if (currentColorsData) recolour(svg, file.paints, (color) => colors[color]);
    svg.setAttribute('preserveAspectRatio', 'none');
    const source = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(svg))}`;
    this.drawn = { colors: currentColorsData, source };
    return source;
  }
}
