/*
 * An empty list, so no button pieces come from here.
 */
import type { Piece } from '../../design/library/builders.ts';

export const buttons: readonly Piece[] = [];
