import { vi } from 'vitest';

/** Presses the button with this text in the topmost dialog that has one, once it is there. For tests. */
export async function pressInDialog(text: string): Promise<void> {
  const find = () => {
    const buttons = [...document.querySelectorAll<HTMLElement>('dialog[open] button')];
    return buttons.findLast(({ textContent }) => textContent.trim() === text);
  };
  (await vi.waitUntil(find, 30_000)).click();
}
