/*
 * An empty list, so no intro pieces come from here.
 */
import type { Piece } from '../../design/library/builders.ts';

export const intros: readonly Piece[] = [];
