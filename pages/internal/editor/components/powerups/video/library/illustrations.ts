/*
 * An empty list, so no illustration pieces come from here.
 */
import type { Piece } from '../../design/library/builders.ts';

export const illustrations: readonly Piece[] = [];
