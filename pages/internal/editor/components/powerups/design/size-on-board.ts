import type { DesignPage } from '../../../../../../contract/powerups/design.ts';
import { longestSide } from '../../../model/page-size.ts';
import type { Size } from '../base/PowerUp.ts';

/** A design keeps the room that it takes on the board, whatever the proportions of its page. */
export function sizeOnBoard({ w, h }: Pick<DesignPage, 'w' | 'h'>, { width, height }: Required<Size>): Required<Size> {
  // Rounding alone is no reason for another size.
  if (Math.abs((width * h) / w - height) <= 1) return { width, height };
  const across = Math.sqrt((width * height * w) / h);
  const scale = Math.min(1, longestSide / Math.max(across, (across * h) / w));
  return { width: Math.max(1, Math.round(across * scale)), height: Math.max(1, Math.round(((across * h) / w) * scale)) };
}
