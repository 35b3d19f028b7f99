import { clamp } from '#contract/clamp.ts';

interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/** The position of a toolbar for what is selected: above it, or below if it would reach over the upper edge of the text. */
export function placeBar(selected: Box, text: Pick<Box, 'top'>, bar: Size, window: Size): { left: number; top: number } {
  const left = (selected.left + selected.right - bar.width) / 2;
  const above = selected.top - 10 - bar.height;
  const top = above < Math.max(text.top, 0) ? selected.bottom + 10 : above;
  return {
    left: left < 0 ? 5 : Math.min(left, window.width - bar.width - 10),
    top: clamp(top, 0, window.height - bar.height - 10),
  };
}
