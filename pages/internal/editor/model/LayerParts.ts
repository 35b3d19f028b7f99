import { afterPaint } from '#common/utils/next-frame.ts';
import type { QZ_Component } from './QZ_Component.ts';

/** From so many components on, a layer has parts; and about how many lie in each. */
const [many, inEach] = [5000, 500];
/** How many elements come to their parts in one frame: a large table has thousands, which the browser lays out anew. */
const elementsAtOnce = 1500;

export interface LayerPart {
  readonly element: HTMLElement;
  /** Has its place in the stack, and can keep the layout of the part to itself. */
  readonly around: HTMLElement;
  readonly position: number;
  count: number;
}

/**
 * The parts of a layer with thousands of components. Each holds those that follow one another in the stack: where one of them changes, the
 * browser lays out and paints its part anew, and has the others as they were.
 */
export class LayerParts {
  private readonly parts: LayerPart[] = [];

  private constructor(private readonly layer: HTMLElement) {}

  /** None for fewer components, and in browsers of some visitors, where a frame would load anew whenever it leaves its part. */
  static of(layer: HTMLElement, order: readonly QZ_Component[]): LayerParts | null {
    const parts = order.length < many || !('moveBefore' in layer) ? null : new LayerParts(layer);
    for (const [index, component] of order.entries()) component.layerPart = parts?.partFor(order[index - 1]) ?? null;
    return parts;
  }

  /** The same for a layer that has grown so far. What is in it comes to its part with the next frames, so that none has to paint all of it anew. */
  static ofGrown(layer: HTMLElement, order: readonly QZ_Component[]): LayerParts | null {
    const parts = order.length < many ? null : LayerParts.of(layer, order);
    void parts?.gather(order);
    return parts;
  }

  /** The highest first: a part lies above all that has not come to one yet. */
  private async gather(order: readonly QZ_Component[]): Promise<void> {
    let left = 0;
    for (const component of order.toReversed()) {
      if (left <= 0) {
        await afterPaint();
        left = elementsAtOnce;
      }
      component.lieInLayer();
      left -= 1 + component.elementCount;
    }
  }

  /** Where a component belongs that has just come to lie between these two. */
  partFor(below: QZ_Component | undefined, above?: QZ_Component): LayerPart {
    const around = below?.layerPart ?? above?.layerPart ?? this.parts[0];
    const isFull = around === this.parts.at(-1) && (around?.count ?? inEach) >= inEach;
    const part = around && !isFull ? around : this.addPart();
    part.count++;
    return part;
  }

  /** Follows the order of the components: only those move that lie elsewhere in it than the others of their part. */
  arrange(order: readonly QZ_Component[]): void {
    if (order.some((component, index) => positionOf(component) < positionOf(order[index - 1]))) {
      const staying = longestRise(order.map(positionOf));
      let part = order[staying.values().next().value ?? 0]?.layerPart ?? null;
      for (const [index, component] of order.entries()) {
        if (staying.has(index)) part = component.layerPart;
        else component.moveToPart(part);
      }
    }
    // Whatever is carried apart from them lies among them by its own place.
    for (const [index, { layerPart: part, level }] of order.entries())
      if (part && part !== order[index + 1]?.layerPart) part.around.style.zIndex = String(level);
  }

  private addPart(): LayerPart {
    const [around, element] = [document.createElement('div'), document.createElement('div')];
    around.className = 'layer-part';
    around.append(element);
    const part = { element, around, position: this.parts.length, count: 0 };
    this.parts.push(part);
    this.layer.append(around);
    return part;
  }
}

const positionOf = (component: QZ_Component | undefined): number => component?.layerPart?.position ?? 0;

/** The indexes of as many numbers as possible of which none is smaller than the one before. */
export function longestRise(numbers: readonly number[]): Set<number> {
  /** Where the rise of each length ends that ends lowest, and what comes before each number in its own. */
  const ends: number[] = [];
  const before: number[] = [];
  for (const [index, number] of numbers.entries()) {
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((numbers[ends[middle] as number] as number) <= number) low = middle + 1;
      else high = middle;
    }
    before.push(ends[low - 1] ?? -1);
    ends[low] = index;
  }
  const rise: number[] = [];
  for (let index = ends.at(-1) ?? -1; index >= 0; index = before[index] as number) rise.push(index);
  return new Set(rise.reverse());
}
