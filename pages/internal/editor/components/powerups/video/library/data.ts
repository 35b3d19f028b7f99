/*
 * An empty list, so no data pieces come from here.
 */
import type { Piece } from '../../design/library/builders.ts';

export const data: readonly Piece[] = [];
