let count = 0;

/** While the pointer rests on a tile that has a moving picture, that shows. It begins anew each time. */
export function followMotion(grid: HTMLElement): void {
  let shown: HTMLImageElement | undefined;
  const rest = () => {
    if (shown) shown.src = shown.dataset.still ?? '';
    shown = undefined;
  };
  grid.addEventListener('pointerover', ({ target }) => {
    const image = (target as Element).closest('.qz-tile')?.querySelector<HTMLImageElement>('img[data-motion]') ?? undefined;
    if (image === shown) return;
    rest();
    const { motion = '' } = image?.dataset ?? {};
    if (!image || !motion || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    image.dataset.still = image.src;
    // A comment behind the root of the picture draws nothing, and makes another address of it.
    image.src = motion.startsWith('data:') ? motion + encodeURIComponent(`<!--${++count}-->`) : motion;
    shown = image;
  });
  grid.addEventListener('pointerleave', rest);
}
