import { afterPaint } from '#common/utils/next-frame.ts';

/** How many parts of a page come back with one frame. */
const atOnce = 4;

/**
 * Hides the parts of a page of thousands, for a dialog that covers the window: as that comes and goes, the browser would style and paint anew
 * each thing that shows behind it. Answers how to bring them back.
 */
export function stepBack(): () => Promise<void> {
  // What has the focus would lose it, and not get it back from the dialog.
  const around = [...document.querySelectorAll<HTMLElement>('.layer-part:not(:focus-within)')];
  // Else the browser would look through all others as each comes back.
  for (const { style } of around) style.contain = 'layout size';
  const parts = around.flatMap(({ children }) => [...children] as HTMLElement[]);
  for (const { style } of parts) style.contentVisibility = 'hidden';
  return async () => {
    for (const [index, { style }] of parts.entries()) {
      style.contentVisibility = '';
      if (index % atOnce === atOnce - 1) await afterPaint();
    }
  };
}
