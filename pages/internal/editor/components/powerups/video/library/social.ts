/*
 * An empty list, so no social pieces come from here.
 */
import type { Piece } from '../../design/library/builders.ts';

export const social: readonly Piece[] = [];
