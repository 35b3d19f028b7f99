/*
 * An empty list, so no callout pieces come from here.
 */
import type { Piece } from '../../design/library/builders.ts';

export const callouts: readonly Piece[] = [];
