import { followTyping } from './kept/typing.ts';
import { startTheme } from './theme.ts';
import { startKeys } from './utils/keys.ts';
import { startTextMenu } from './widgets/text-menu.ts';

/**
 * Sets up what all windows have: the chosen theme, the menu of text fields, keys that miss nothing, typing that is not lost, and a "select
 * all" that leaves the window's own words alone.
 */
export function startWindow(lifetime: AbortSignal = new AbortController().signal): void {
  startTheme(lifetime);
  startTextMenu(lifetime);
  startKeys(lifetime);
  followTyping(lifetime);
  // All that one writes, and what a drag marks, begins at an element of its own.
  document.addEventListener('selectstart', (event) => event.target === document.body && event.preventDefault(), { signal: lifetime });
}
