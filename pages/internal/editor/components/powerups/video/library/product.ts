/*
 * An empty list, so no product pieces come from here.
 */
import type { Piece } from '../../design/library/builders.ts';

export const product: readonly Piece[] = [];
