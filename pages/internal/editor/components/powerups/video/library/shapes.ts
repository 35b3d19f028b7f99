/*
 * An empty list, so no shape pieces come from here.
 */
import type { Piece } from '../../design/library/builders.ts';

export const shapes: readonly Piece[] = [];
