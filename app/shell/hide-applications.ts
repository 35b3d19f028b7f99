import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { Hidden } from '#contract/main/windows.ts';

/** Does on macOS what the menu of every application offers there. Our windows belong to the process `browser`. */
export async function hideApplications(hidden: Hidden, browser?: number): Promise<void> {
  if (process.platform !== 'darwin') throw new Error('Only macOS hides whole applications');
  await promisify(execFile)('osascript', ['-l', 'JavaScript', '-e', hidingScript, hidden, String(browser)]);
}

/** Only those with a place in the Dock count, not what works in the background. In this language a method without arguments is called by its name. */
export const hidingScript = `
ObjC.import('AppKit');
function run([hidden, browser]) {
  for (const application of ObjC.unwrap($.NSWorkspace.sharedWorkspace.runningApplications)) {
    if (Number(application.activationPolicy) !== 0) continue;
    const isOurs = Number(application.processIdentifier) === Number(browser);
    if (hidden === 'none') application.unhide;
    else if (isOurs === (hidden === 'own')) application.hide;
  }
}`;
