import { shownAddress } from '#common/media/picture-address.ts';
import type { DesignElement, ElementOf } from '#contract/powerups/design.ts';
import type { Markup } from './markup.ts';

/** The state of one page's drawing: what it collects, and what it is told. */
export interface DrawingContext {
  /** Starts every id that it defines: two drawings in one document need different ones. */
  readonly prefix: string;
  /** Gradients, patterns, clip paths and filters, in the order in which they were made. */
  readonly defs: Markup[];
  /** Other addresses for pictures, by the stored ones. */
  readonly previews?: ReadonlyMap<string, string>;
  /** False leaves out the signs of pictures and recordings that are still to come. */
  readonly placeholders?: boolean;
  /** Pixels for a unit of the page, for a tile, which nobody enlarges: what cannot be seen there is left out. */
  readonly tileScale?: number;
  /** Draws what plays a recording over its first picture. */
  readonly recording?: ((element: ElementOf<'clip'>, drawing: DrawingContext) => Markup) | undefined;
}

export const newDrawing = (prefix: string, options: Partial<DrawingContext> = {}): DrawingContext => ({ ...options, prefix, defs: [] });

/** The id of something that an element defines. */
export const idOf = ({ prefix }: DrawingContext, element: DesignElement, kind: string): string => `${prefix}${element.id}-${kind}`;

export const drawnPictureAddress = ({ previews }: DrawingContext, src: string): string => previews?.get(src) ?? shownAddress(src);
