import type { DesignPage } from '#contract/powerups/design.ts';
import { longestSide } from '#editor/model/page-size.ts';
import type { ContentSize } from '../base/PowerUp.ts';
import { TITLEBAR } from '../base/TitleBar.ts';

/** The component around a page of these proportions. The page keeps the room that it takes on the board. */
export function sizeOnBoard({ w, h }: Pick<DesignPage, 'w' | 'h'>, { width, height }: Required<ContentSize>): Required<ContentSize> {
  const down = Math.max(1, height - TITLEBAR);
  // Rounding alone is no reason for another size.
  if (Math.abs((width * h) / w - down) <= 1) return { width, height };
  const across = Math.sqrt((width * down * w) / h);
  const scale = Math.min(1, (longestSide - TITLEBAR) / Math.max(across, (across * h) / w));
  return { width: Math.max(1, Math.round(across * scale)), height: Math.max(1, Math.round(((across * h) / w) * scale)) + TITLEBAR };
}
