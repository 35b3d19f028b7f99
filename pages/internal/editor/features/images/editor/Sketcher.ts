import { clamp } from '#contract/clamp.ts';

type Colour = { red: number; green: number; blue: number };

/** Textures are squares of this side, laid like tiles. */
const tile = 256;
/** How far one tile fades into the next, in pixels. */
const overlap = 24;

/** Turns the picture on a canvas into a pencil drawing. It takes long: `sketch-worker.ts` runs it beside the window. */
export class Sketcher {
  /** How many levels each channel has. Lowered until the colours of a picture need at most `maxTextures`. */
  levelSteps = 6;
  maxTextures = 400;
  /** The levels of red, green and blue, joined by ":". */
  readonly requiredColours = new Set<string>();
  edgeBlurAmount = 2;
  edgeAmount = 2;
  /** How much a single stroke shows, from 0 to 1. */
  strokeAlpha = 0.25;
  /** The textures of all levels: how light the paper stays under their strokes. All channels share them, so that grey stays grey. */
  private textures: Uint8ClampedArray[] = [];
  private width = 0;

  constructor(private readonly sendProgressUpdate: (value: number, text: string) => void = () => {}) {}

  transformCanvas(canvas: OffscreenCanvas, greyscale: boolean): this {
    const context = contextOf(canvas);
    const picture = context.getImageData(0, 0, canvas.width, canvas.height);
    this.sendProgressUpdate(0, 'Calculating required textures');
    this.chooseLevels(picture.data);
    this.createTextures();
    this.transformCanvasInner(picture, greyscale);
    context.putImageData(picture, 0, 0);
    return this;
  }

  private chooseLevels(pixels: Uint8ClampedArray): void {
    const isSeen = new Uint8Array(2 ** 24);
    const colours: number[] = [];
    for (const pixel of new Uint32Array(pixels.buffer)) {
      const colour = pixel & 0xffffff;
      if (!isSeen[colour]) colours.push(colour);
      isSeen[colour] = 1;
    }
    for (; ; this.levelSteps--) {
      const level = (colour: number, shift: number) => Math.round((((colour >> shift) & 255) / 255) * (this.levelSteps - 1)) << shift;
      this.requiredColours.clear();
      for (const levels of new Set(colours.map((colour) => level(colour, 0) | level(colour, 8) | level(colour, 16)))) {
        const around = (shift: number) => [-1, 0, 1].map((step) => ((levels >> shift) & 255) + step);
        for (const red of around(0))
          for (const green of around(8)) for (const blue of around(16)) this.requiredColours.add(`${red}:${green}:${blue}`);
      }
      if (this.requiredColours.size <= this.maxTextures || this.levelSteps <= 2) return;
    }
  }

  private createTextures(): void {
    const needed = new Set([...this.requiredColours].flatMap((key) => key.split(':').map(Number)));
    const length = 36;
    this.textures = Array.from({ length: this.levelSteps }, (_, level) => {
      if (!needed.has(level)) return new Uint8ClampedArray();
      const density = -Math.log(Math.max(0.15, level / (this.levelSteps - 1)));
      // Near its edge a canvas gets fewer strokes, which would show as seams.
      const side = tile + overlap + 2 * length;
      const strokes = directionalStrokes(side, side, -Math.PI / 4 + level * 0.12, 0.3, 1, length, density, '#000', this.strokeAlpha);
      return seamless(contextOf(strokes).getImageData(length, length, tile + overlap, tile + overlap).data);
    });
  }

  private transformCanvasInner({ data, width }: ImageData, greyscale: boolean): void {
    this.width = width;
    this.sendProgressUpdate(1, 'Calculating edges');
    const edges = this.calculateStandardDeviation(data, this.edgeBlurAmount);
    this.sendProgressUpdate(1, 'Assembling final image');
    for (let index = 0; index < edges.length; index++) {
      const at = index * 4;
      const { red, green, blue } = this.getPixel(index, data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0);
      const grey = Math.round((red + green + blue) / 3);
      const factor = clamp(Math.max(0, (255 - (edges[index] ?? 0) * this.edgeAmount) / 255) ** 2, 0.5, 1);
      data[at] = Math.round((greyscale ? grey : red) * factor);
      data[at + 1] = Math.round((greyscale ? grey : green) * factor);
      data[at + 2] = Math.round((greyscale ? grey : blue) * factor);
    }
  }

  /** How much the lightness varies over each pixel and the eight that lie `amount` away. */
  private calculateStandardDeviation(pixels: Uint8ClampedArray, amount: number): Uint8ClampedArray {
    const { width } = this;
    const light = new Uint32Array(pixels.buffer).map((pixel) => ((pixel & 255) + ((pixel >> 8) & 255) + ((pixel >> 16) & 255)) / 3);
    return new Uint8ClampedArray(light.length).map((_, index) => {
      const [column, own] = [index % width, light[index] ?? 0];
      let [sum, squares] = [0, 0];
      for (let down = -amount; down <= amount; down += amount) {
        for (let across = -amount; across <= amount; across += amount) {
          const value = column + across < 0 || column + across >= width ? own : (light[index + down * width + across] ?? own);
          sum += value;
          squares += value * value;
        }
      }
      return Math.sqrt(Math.max(0, squares / 9 - (sum / 9) ** 2));
    });
  }

  private getPixel(index: number, red: number, green: number, blue: number): Colour {
    const at = (Math.floor(index / this.width) % tile) * tile + ((index % this.width) % tile);
    return { red: this.textured(red, at), green: this.textured(green, at), blue: this.textured(blue, at) };
  }

  /** The value between the textures of the two levels next to it. */
  private textured(value: number, at: number): number {
    const exact = (value / 255) * (this.levelSteps - 1);
    const lower = Math.floor(exact);
    const [dark = 255, light = 255] = [this.textures[lower]?.[at], this.textures[lower + 1]?.[at]];
    return dark + (light - dark) * (exact - lower);
  }
}

/** One value for each pixel of a tile; what was drawn beyond its ends fades out over its beginnings. */
function seamless(pixels: Uint8ClampedArray): Uint8ClampedArray {
  const fade = (at: number, read: (at: number) => number) =>
    at < overlap ? read(at + tile) + ((read(at) - read(at + tile)) * at) / overlap : read(at);
  return new Uint8ClampedArray(tile * tile).map((_, index) =>
    fade(Math.floor(index / tile), (row) => fade(index % tile, (column) => pixels[(row * (tile + overlap) + column) * 4] ?? 255)),
  );
}

/** White paper with strokes that run nearly side by side. Angles are in radians. */
export function directionalStrokes(
  width: number,
  height: number,
  angle: number,
  angleVariation: number,
  thickness: number,
  length: number,
  density: number,
  lineStyle: string,
  alpha: number,
): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height);
  const context = Object.assign(contextOf(canvas), { fillStyle: '#fff' });
  context.fillRect(0, 0, width, height);
  Object.assign(context, { strokeStyle: lineStyle, globalAlpha: alpha, lineWidth: thickness });
  for (let count = 0; count < (density * width * height) / length / thickness / alpha; count++) {
    const direction = angle + (Math.round(Math.random() * 2 - 1) / 2) * angleVariation;
    const [x, y] = [Math.random() * width, Math.random() * height];
    const [dx, dy] = [(length / 2) * Math.cos(direction), (length / 2) * Math.sin(direction)];
    context.beginPath();
    context.moveTo(x + dx, y + dy);
    context.lineTo(x - dx, y - dy);
    context.stroke();
  }
  return canvas;
}

export const contextOf = (canvas: OffscreenCanvas): OffscreenCanvasRenderingContext2D =>
  canvas.getContext('2d', { willReadFrequently: true }) as OffscreenCanvasRenderingContext2D;
