import { longestSide } from '#editor/model/page-size.ts';
import type { ContentSize } from './PowerUp.ts';

/** Whether something that grows with its content is too long to be read on one page of a PDF, which can only be so high. */
export const isLongRead = ({ autoSize, height }: { readonly autoSize?: boolean; readonly height: number }): boolean =>
  autoSize === true && height > longestSide;

/** The size of the pages on which it follows. */
export const paperFor = ({ width }: { readonly width: number }): Required<ContentSize> => ({
  width,
  height: Math.round(Math.max(700, width) * Math.SQRT2),
});

/** Lays a copy out there, as wide as it is on its page. */
export function layCopy(paper: HTMLElement, copy: HTMLElement, { width }: { readonly width: number }): void {
  copy.style.width = `${width}px`;
  paper.append(copy);
}
