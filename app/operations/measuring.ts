import type { MeasuringOperations } from '#contract/main/measuring.ts';
import type { Shell } from '../shell/shell.ts';
import type { Implementation } from './asker.ts';

/** A page whose pictures do not come is measured without them; one that still takes longer hangs. */
const longest = 60_000;
/** What runs on this machine is no business of a page that somebody else wrote. */
const ownAddresses = ['*://localhost*', '*://*.localhost*', '*://127.*', '*://0.0.0.0*', '*://[*'];

export const measuringOperations: Implementation<MeasuringOperations> = {
  htmlToPaintObjectsJson: ({ shell }, html, width) => measureInWindow(shell, html, width),
};

/** Answers the JSON text of its `PaintObject`s. */
export async function measureInWindow(shell: Shell, html: string, width = 1280): Promise<string> {
  const window = await shell.openWindow('measure.html', { hidden: true });
  const ending = setTimeout(() => void window.destroy().catch(console.error), longest);
  try {
    await window.whenTrue(`'measureHTML' in globalThis`);
    await window.evaluate(`fetchFonts(${JSON.stringify(html)})`);
    await window.session.send('Network.enable');
    await window.session.send('Network.setBlockedURLs', { urls: ownAddresses });
    return String(await window.evaluate(`measureHTML(${JSON.stringify(html)}, ${Number(width)})`));
  } finally {
    clearTimeout(ending);
    if (!window.isClosed) await window.destroy().catch(console.error);
  }
}
