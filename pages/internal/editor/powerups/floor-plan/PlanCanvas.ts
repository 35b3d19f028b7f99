/*
 * Keeps one SVG element in step with a floor plan as it changes. Each layer has a group and a map
 * from id to the markup and node drawn last. A new drawing is compared with that map, so unchanged
 * markup keeps its node and other nodes are replaced. The same maps tell which nodes stand for an
 * id, an answer that holds only until its markup changes.
 */
import type { PlanRect } from '#contract/powerups/floor-plan.ts';
import { U } from '#contract/powerups/floor-plan.ts';
import { assignAttribute } from '#stage/morph.ts';
import { LAYERS, type LayerName, type PlanDrawing } from './drawing/draw-plan.ts';
import type { FloorPlanTheme } from './drawing/look.ts';

interface Part {
  readonly markup: string;
  readonly node: SVGElement | undefined;
}

const make = (name: string) => document.createElementNS('http://www.w3.org/2000/svg', name);

/** The drawn plan. Only what has changed is drawn anew. */
export class PlanCanvas {
  readonly svg = make('svg') as SVGSVGElement;
  private readonly ground = make('rect');
  /** A line for each metre, while somebody works on the plan. */
  private readonly grid = make('path');
  private readonly layers = new Map<LayerName, { readonly group: SVGElement; parts: ReadonlyMap<string, Part> }>();

  constructor() {
    this.svg.classList.add('plan');
    this.svg.append(this.ground, this.grid);
    // SVG paints in document order, so a later layer covers an earlier one, and all of them cover
    // the ground and the grid.
    for (const name of LAYERS) {
      const group = make('g');
      this.svg.append(group);
      this.layers.set(name, { group, parts: new Map() });
    }
  }

  draw(drawing: PlanDrawing, frame: Readonly<PlanRect>, { bg, grid }: FloorPlanTheme, hasGrid: boolean): void {
    const [x, y, width, height] = [frame.x * U, frame.y * U, frame.w * U, frame.h * U];
    assignAttribute(this.svg, 'viewBox', `${x} ${y} ${width} ${height}`);
    for (const [name, value] of Object.entries({ x, y, width, height, fill: bg })) assignAttribute(this.ground, name, String(value));
    assignAttribute(this.grid, 'd', hasGrid ? gridIn(frame) : '');
    assignAttribute(this.grid, 'stroke', grid);
    for (const [name, layer] of this.layers) {
      const before = layer.parts;
      layer.parts = new Map(drawing[name].map(([id, markup]) => [id, partOf(markup, before.get(id))]));
      // Nodes are compared, not ids: an id with new markup has a new node, and its old one must go
      // before the walk below.
      for (const [id, { node }] of before) if (layer.parts.get(id)?.node !== node) node?.remove();
      // `next` is the first child not yet matched. From A B C to C A B, C is moved before A, then
      // A and B match where they stand. At the end `next` is null, and inserting appends.
      let next = layer.group.firstElementChild;
      for (const { node } of layer.parts.values()) {
        if (node === next) next = next?.nextElementSibling ?? null;
        else if (node) layer.group.insertBefore(node, next);
      }
    }
  }

  /** All that is drawn of a thing, in every layer. */
  elementsOf(id: string): SVGElement[] {
    return [...this.layers.values()].flatMap(({ parts }) => parts.get(id)?.node ?? []);
  }
}

function gridIn({ x, y, w, h }: Readonly<PlanRect>): string {
  // Lines fall on even grid units, ends included: from 1 with length 6 gives 2, 4 and 6, times
  // `U`.
  const lines = (from: number, length: number) =>
    Array.from({ length: Math.floor((from + length) / 2) - Math.ceil(from / 2) + 1 }, (_, index) => (Math.ceil(from / 2) + index) * 2 * U);
  const across = lines(y, h).map((at) => `M${x * U} ${at}h${w * U}`);
  return [...across, ...lines(x, w).map((at) => `M${at} ${y * U}v${h * U}`)].join('');
}

function partOf(markup: string, before: Part | undefined): Part {
  if (before?.markup === markup) return before;
  const holder = make('g');
  // Only the first element of the markup is kept, so a part needs a single root. Markup without an
  // element leaves the part without a node.
  holder.innerHTML = markup;
  return { markup, node: (holder.firstElementChild as SVGElement | null) ?? undefined };
}
