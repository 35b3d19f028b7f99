import type { PowerUp } from '../base/PowerUp.ts';

/** Kept free around what is brought into view, in screen pixels. */
const margin = 40;

type Sides = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

/** The least that the holder must scroll to show a box. */
export function wayToShow(box: Sides, holder: Sides, free = margin): { left: number; top: number } {
  const way = (from: number, to: number, start: number, end: number) =>
    to > end - free ? to - end + free : from < start + free ? from - start - free : 0;
  return { left: way(box.left, box.right, holder.left, holder.right), top: way(box.top, box.bottom, holder.top, holder.bottom) };
}

/** How far the holder must scroll to show a whole frame. Of one that is larger than the holder it shows the top left corner. */
export function wayToFrame(frame: DOMRect, holder: DOMRect): { left: number; top: number } {
  const way = (from: number, size: number, start: number, room: number) => {
    const end = start + room;
    if (size > room - 2 * margin || from < start + margin) return from - start - margin;
    return from + size > end - margin ? from + size - end + margin : 0;
  };
  return {
    left: way(frame.left, frame.width, holder.left, holder.width),
    top: way(frame.top, frame.height, holder.top, holder.height),
  };
}

/** A part of a power-up comes into view: in focus mode within the component, else on the board. */
export function revealInside({ presence, editor, ground }: PowerUp, element: HTMLElement): void {
  const scroller = presence.isFocused ? ground.querySelector<HTMLElement>('.qz-scroll') : editor.canvas.holder;
  if (!scroller) return;
  const { left, top } = scroller.getBoundingClientRect();
  // What lies under its scrollbars does not show.
  const seen = { left, top, right: left + scroller.clientWidth, bottom: top + scroller.clientHeight };
  const way = wayToShow(element.getBoundingClientRect(), seen, presence.isFocused ? 0 : margin);
  if (way.left || way.top) scroller.scrollBy({ ...way, behavior: 'instant' });
}

export function revealFrame({ editor, ground }: PowerUp): void {
  const { holder } = editor.canvas;
  const way = wayToFrame(ground.getBoundingClientRect(), holder.getBoundingClientRect());
  if (way.left || way.top) holder.scrollBy({ ...way, behavior: 'instant' });
}
