import { startTheme } from './theme.ts';
import { startTextMenu } from './widgets/text-menu.ts';

/** What every window that a user sees has: the chosen theme, and the menu of text fields. */
export function startWindow(lifetime: AbortSignal = new AbortController().signal): void {
  startTheme(lifetime);
  startTextMenu(lifetime);
}
