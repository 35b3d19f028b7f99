import type { PaintedBox, PaintObject } from '#contract/paint-object.ts';
import { paintedPicture } from '../../powerups/wireframe/captured/elements.ts';

const areaOf = ({ width, height }: PaintedBox) => Math.max(0, width) * Math.max(0, height);

/** A ground that fills the page says no more than one of this size. */
const largestGround = 400 * 400;
/** What the colour of a text weighs beside that. */
const textWeight = 8000;

/** The main colours of captured pages as "#RRGGBB", the heaviest first. Those that hardly differ count as one. */
export function paletteOf(objects: readonly PaintObject[], most = 8): string[] {
  const buckets = new Map<number, { readonly color: number; weight: number }>();
  const add = (color: unknown, weight: number) => {
    if (typeof color !== 'number' || weight <= 0 || (color & 0xff) < 128) return;
    const bucket = (color >>> 0) & 0xf0f0f000;
    const known = buckets.get(bucket);
    if (known) known.weight += weight;
    else buckets.set(bucket, { color, weight });
  };
  for (const { container } of objects) {
    const { bounds, styles, textNodes = [] } = container;
    add(styles.backgroundColor, Math.min(areaOf(bounds), largestGround));
    if (textNodes.length > 0) add(styles.color, textWeight);
  }
  const heaviest = [...buckets.values()].toSorted((one, other) => other.weight - one.weight).slice(0, most);
  return heaviest.map(({ color }) => `#${(color >>> 8).toString(16).padStart(6, '0').toUpperCase()}`);
}

export interface FoundPicture {
  readonly src: string;
  readonly width: number;
  readonly height: number;
}

/** Smaller ones only measure, or keep things apart. */
const leastSide = 30;

/** The largest pictures of captured pages, each once. */
export function picturesOf(objects: readonly PaintObject[], most = 6): FoundPicture[] {
  const found = new Map<string, FoundPicture>();
  for (const object of objects) {
    const { bounds } = object.container;
    const src = paintedPicture(object);
    if (!src || bounds.width < leastSide || bounds.height < leastSide) continue;
    const key = src.slice(0, 256);
    if (!found.has(key)) found.set(key, { src, width: bounds.width, height: bounds.height });
  }
  return [...found.values()].toSorted((one, other) => other.width * other.height - one.width * one.height).slice(0, most);
}

export interface Specimen {
  readonly family: string;
  readonly size: number;
  readonly weight: number;
  readonly color: string;
}

/** The letterings that captured pages use most, the largest first. */
export function specimensOf(objects: readonly PaintObject[], most = 4): Specimen[] {
  const found = new Map<string, Specimen & { letters: number }>();
  for (const { container } of objects) {
    const { fontFamily = [], fontSize, fontWeight: weight = 400, color = 0xff } = container.styles;
    const letters = (container.textNodes ?? []).reduce((count, { text }) => count + text.length, 0);
    const [family] = [fontFamily].flat();
    if (letters === 0 || !family || !fontSize) continue;
    const size = Math.round(fontSize.number);
    const key = `${family}/${size}/${weight >= 600}`;
    const known = found.get(key);
    if (known) known.letters += letters;
    else found.set(key, { family, size, weight, color: `#${(color >>> 8).toString(16).padStart(6, '0')}`, letters });
  }
  const used = [...found.values()].toSorted((one, other) => other.letters * other.size - one.letters * one.size).slice(0, most);
  return used.toSorted((one, other) => other.size - one.size);
}
