/*
 * An empty list, so no background pieces come from here.
 */
import type { Piece } from '../../design/library/builders.ts';

export const backgrounds: readonly Piece[] = [];
