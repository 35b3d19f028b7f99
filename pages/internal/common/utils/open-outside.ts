import { shell } from '../shell.ts';

/** Shows an address of the web in the user's own browser, where a visitor is already. */
export async function openOutside(address: string): Promise<void> {
  if (!qz_main.PUBLIC) await shell.openInSystemBrowser(address);
  else if (/^(https?|mailto):/i.test(address)) open(address, '_blank', 'noopener');
}
