/*
 * An empty list, so no lower thirds come from here.
 */
import type { Piece } from '../../design/library/builders.ts';

export const lowerThirds: readonly Piece[] = [];
