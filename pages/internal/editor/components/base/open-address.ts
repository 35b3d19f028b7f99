import { webAddress } from '#common/utils/addresses.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';

/** A stored address may come from anybody: only one of the web is opened, and the user sees it first. */
export function openAddress(stored: string): void {
  const address = webAddress(stored);
  if (address) void qz_main.openURL?.(address, true);
  else display_ActionIndicator('Only http and https addresses can be opened');
}
