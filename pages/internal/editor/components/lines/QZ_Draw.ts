/*
 * Shows a pencil drawing that is kept as a picture, and answers questions about its ink. `draw`
 * puts the picture into an `img`, and the other methods read that same element: `hasInkAt` looks
 * for ink near a point through `pixels`, and `inkColor` takes a colour from it. Both need the
 * picture to have loaded, and both keep what they have read until the source changes.
 */
import { getCorner, type Point } from '#common/utils/geometry.ts';
import {
  checkBox,
  colorBox,
  colorButton,
  dropShadow,
  html,
  inlineStyle,
  numberBox,
  PropertiesPanel,
  QuickToolbar,
  QZ_Component,
  shadow,
  slider,
  toggleButton,
  toolButton,
  wholeBox,
  withProperties,
} from '../base/kind.ts';
import { asColor, inPercent } from '../base/rows.ts';

const picture = {
  /** The drawing as a picture. */
  dataUrl: '',
  originalEsize: { width: 100, height: 100 },
  /** The drawing shows in the one colour `rgb`, as in "255,0,0". */
  colorEnabled: false,
  rgb: '0,0,0',
  flip: false,
};

/** A stroke of the pencil. */
export class QZ_Draw extends withProperties(QZ_Component, { opacity: 1, maintainSize: false }, shadow(), picture) {
  override readonly kindTitle = 'Drawing';
  override readonly isMark = true;
  private ink: { readonly source: string; readonly pixels: ImageData } | undefined;
  private pen = { source: '', color: '#333333' };

  override draw() {
    // The address goes into a quoted `url("...")` below, which a quote, a backslash or a line
    // break would break, so such a text draws nothing.
    if (!/^data:image\/[^"\\\s]*$/.test(this.dataUrl)) return '';
    const tint = this.colorEnabled ? { background: `rgb(${this.rgb})`, mask: `url("${this.dataUrl}") 0 0 / 100% 100%` } : {};
    // With an own colour the picture serves as a mask over a plain ground. The `img` is hidden but
    // stays in place, because its load event and its pixels are still needed.
    const shown = inlineStyle(wholeBox, { display: 'block', visibility: this.colorEnabled ? 'hidden' : undefined });
    return html`<div style=${inlineStyle(wholeBox, dropShadow(this), { opacity: this.opacity })}>
      <div style=${inlineStyle(wholeBox, tint, { scale: this.flip ? '-1 1' : undefined })}>
        <img alt="" src=${this.dataUrl} style=${shown} @load=${() => this.onPage?.connections.updateConnection(this)} />
      </div>
    </div>`;
  }

  /**
   * Tells whether a pixel with ink lies within `reach` of a point of the page. The point itself
   * must lie in the box, and the area searched is a square, not a circle.
   */
  override hasInkAt(point: Point, reach: number): boolean {
    const { x, y, width, height } = this;
    // Turning the point back by the angle lets the rest work with an upright box.
    const own = getCorner(x + width / 2, y + height / 2, point.x, point.y, (-this.angle * Math.PI) / 180);
    // The pixels are those of the unflipped picture, so a flip mirrors the point instead.
    const [left, top] = [this.flip ? x + width - own.x : own.x - x, own.y - y];
    const pixels = left >= 0 && top >= 0 && left <= width && top <= height ? this.pixels : undefined;
    if (!pixels) return false;
    // Turns a stretch of the box into a range of pixels, cut off at the picture's edges. In a box
    // 100 wide with 200 columns, a middle of 50 and a reach of 3 give columns 94 to 106.
    const range = (middle: number, size: number, count: number) =>
      [
        Math.max(0, Math.floor(((middle - reach) / size) * count)),
        Math.min(count - 1, Math.floor(((middle + reach) / size) * count)),
      ] as const;
    const [[firstColumn, lastColumn], [firstRow, lastRow]] = [range(left, width, pixels.width), range(top, height, pixels.height)];
    for (let row = firstRow; row <= lastRow; row++) {
      // Four bytes stand for a pixel, and the last is its opacity; even the faintest ink counts.
      for (let column = firstColumn; column <= lastColumn; column++) if (pixels.data[(row * pixels.width + column) * 4 + 3]) return true;
    }
    return false;
  }

  override inkColor(): string {
    if (this.colorEnabled) return `rgb(${this.rgb})`;
    const image = this.element.querySelector('img');
    // The colour is read once for each source. Until the picture has loaded, the last known colour
    // holds, at first the dark grey.
    if (image?.complete && image.naturalWidth && this.pen.source !== image.src) this.pen = { source: image.src, color: colorIn(image) };
    return this.pen.color;
  }

  revertToOriginalSize(): void {
    // A copy, so that later changes to the size cannot reach the original one.
    if (!this.transformLock) this.esize = { ...this.originalEsize };
  }

  /** Read when they are first asked for; nothing until the picture shows. */
  private get pixels(): ImageData | undefined {
    if (this.ink?.source === this.dataUrl) return this.ink.pixels;
    const image = this.element.querySelector('img');
    // The element may still hold the picture before this one; its pixels must not be kept under
    // the new address.
    if (!image?.complete || !image.naturalWidth || image.getAttribute('src') !== this.dataUrl) return undefined;
    // Each side is capped on its own. This may distort the copy, which does no harm, as `hasInkAt`
    // converts each axis separately.
    const [width, height] = [Math.min(600, image.naturalWidth), Math.min(600, image.naturalHeight)];
    const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true }) as OffscreenCanvasRenderingContext2D;
    context.drawImage(image, 0, 0, width, height);
    this.ink = { source: this.dataUrl, pixels: context.getImageData(0, 0, width, height) };
    return this.ink.pixels;
  }
}

/** The colour of the most opaque pixel. */
function colorIn(image: HTMLImageElement): string {
  const side = 48;
  const context = new OffscreenCanvas(side, side).getContext('2d', { willReadFrequently: true }) as OffscreenCanvasRenderingContext2D;
  context.drawImage(image, 0, 0, side, side);
  const { data } = context.getImageData(0, 0, side, side);
  // Index 3 is the opacity of the first pixel, and the loop goes on from the second at 7. Among
  // equals the earliest wins; the three bytes before it are its red, green and blue.
  let best = 3;
  for (let alpha = 7; alpha < data.length; alpha += 4) if ((data[alpha] as number) > (data[best] as number)) best = alpha;
  return `rgb(${data.slice(best - 3, best).join()})`;
}

export class QZ_DrawSettings extends PropertiesPanel<QZ_Draw> {
  override controls() {
    return [
      slider('Opacity', this.property('opacity')),
      checkBox('Own colour', this.property('colorEnabled')),
      colorBox('Colour', asColor(this.property('rgb')), { disabled: !this.value('colorEnabled') }),
      checkBox('Flip', this.property('flip'), { width: 'wide' }),
      checkBox('Keep proportions', this.property('maintainSize'), { width: 'wide' }),
      html`<button class="qz-btn is-wide" @click=${() => this.edit((drawing) => drawing.revertToOriginalSize())}>Revert to original size</button>`,
    ];
  }
}

export class QZ_DrawQuickSettings extends QuickToolbar<QZ_Draw> {
  override controls() {
    // The buttons show the state of the first drawing selected, while the rest of the property
    // stays as `property` gives it.
    const ofFirst = (name: 'colorEnabled' | 'flip' | 'maintainSize') => ({ ...this.property(name), value: this.components[0]?.[name] });
    return [
      toggleButton('Own colour', ofFirst('colorEnabled'), 'droplet'),
      ofFirst('colorEnabled').value && colorButton('Colour', asColor(this.property('rgb'))),
      numberBox('Opacity', inPercent(this.property('opacity')), { icon: null, max: 100, decimals: 0, unit: '%' }),
      toggleButton('Flip', ofFirst('flip'), 'flip-vertical'),
      toggleButton('Keep proportions', ofFirst('maintainSize'), 'aspect-ratio'),
      toolButton('Revert to original size', 'restore', () => this.edit((drawing) => drawing.revertToOriginalSize())),
    ];
  }
}
