import { inNextFrame } from '#common/utils/next-frame.ts';
import type { PartMenu } from '../PartMenu.ts';

/** Does work of a menu. If that closes the menu, the focus returns to its part of the sentence. */
export async function inMenu(menu: PartMenu, work: () => unknown): Promise<void> {
  const { part } = menu;
  await work();
  if (!menu.part) inNextFrame(() => document.querySelector<HTMLElement>(`[data-slot="${part}"]`)?.focus({ preventScroll: true }));
}
