import { clamp } from '#contract/clamp.ts';
import type { Placeable } from '../../canvas/input/start-placing.ts';
import { miniature } from './miniature.ts';

/** How long the pointer rests on an item before its preview shows, in milliseconds. */
const delay = 500;

/** Shows beside the palette how an item will look, and the key that draws it, until the pointer leaves it or presses. */
export function previewOnHover({ currentTarget }: PointerEvent, load: () => Promise<Placeable | null>, key?: string): void {
  const item = currentTarget as HTMLElement;
  const over = new AbortController();
  const { signal } = over;
  // An item that is no longer listed hears nothing of its own.
  const leave = ({ target }: Event) => item.contains(target as Node) || over.abort();
  document.addEventListener('pointerover', leave, { signal });
  document.addEventListener('pointerdown', () => over.abort(), { signal });
  setTimeout(async () => {
    const placeable = signal.aborted || !item.isConnected ? null : await load();
    if (!placeable || signal.aborted) return;
    const preview = Object.assign(document.createElement('div'), { className: 'palette-preview', popover: 'manual' });
    preview.dataset.theme = 'light';
    preview.append(miniature(placeable, 240, 200));
    if (key) preview.append(Object.assign(document.createElement('p'), { textContent: `Press ${key.toUpperCase()} to draw it` }));
    document.body.append(preview);
    preview.showPopover();
    signal.addEventListener('abort', () => preview.remove());
    const { top, height } = item.getBoundingClientRect();
    const side = (item.closest('.palette') as Element).getBoundingClientRect();
    const highest = innerHeight - preview.offsetHeight - 8;
    preview.style.left = `${side.right + 8}px`;
    preview.style.top = `${clamp(top + height / 2 - preview.offsetHeight / 2, 8, highest)}px`;
  }, delay);
}
