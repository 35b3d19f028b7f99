/*
 * An empty list, so no device pieces come from here.
 */
import type { Piece } from '../../design/library/builders.ts';

export const devices: readonly Piece[] = [];
