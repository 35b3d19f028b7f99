import { afterPaint } from '#common/utils/next-frame.ts';

/** How many parts of a page change with one frame. */
const atOnce = 10;

/**
 * Makes a page of thousands inert in turns, as a dialog makes all that lies behind it: at once, the browser would paint each thing anew in the
 * frame in which the dialog comes. Answers how to end it, which costs little while the dialog is open.
 */
export async function stepBack(): Promise<() => Promise<void>> {
  // What has the focus would lose it, and not get it back from the dialog.
  const parts = [...document.querySelectorAll<HTMLElement>('.layer-part:not(:focus-within)')];
  const setInert = async (isInert: boolean) => {
    for (const [index, part] of parts.entries()) {
      part.inert = isInert;
      if (index % atOnce === atOnce - 1) await afterPaint();
    }
  };
  await setInert(true);
  return () => setInert(false);
}
