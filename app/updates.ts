import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Boot } from './boot.ts';
import { offerUpdaters } from './operations/updates.ts';
import type { AppWindow } from './shell/app-window.ts';
import type { PageLoad } from './shell/page-loads.ts';
import type { Shell } from './shell/shell.ts';

/** Joins the shell's updaters to the windows. */
export async function connectUpdates(shell: Shell, { code, startUpdaters, relaunchAtExit }: Boot, quit: () => void): Promise<void> {
  shell.server.useRoot(code.root);
  code.on('reverted', () => shell.server.useRoot(code.root));
  if (code.isPack) watchPages(shell, code);
  const updaters = await startUpdaters({
    share: (name, value) => shell.bridge.share(name, value),
    tell: (name, value) => shell.bridge.tell(name, value),
    // The workspace window has saved before it asks; with it the application would end before the installation.
    closeWork: () => shell.closeWindows(({ page }) => !/^dashboard\.html|[?&]workspace=true/.test(page)),
    quit,
    relaunch() {
      relaunchAtExit();
      quit();
    },
  });
  offerUpdaters(updaters);
}

/** A page that cannot load gives its pack up, and comes again from the code that takes the pack's place. */
function watchPages(shell: Shell, code: Boot['code']): void {
  let revertedAt = 0;
  code.on('reverted', () => {
    revertedAt = Date.now();
  });
  shell.on('page-loaded', (window: AppWindow, { fault, startedAt }: PageLoad) => {
    // The page still came from the former pack, and tells nothing about this one.
    const isOutdated = startedAt < revertedAt;
    if (!fault) return isOutdated || code.confirmStart();
    // A link to a page that never existed is no fault of the pack.
    const [file = ''] = window.page.split('?');
    if (!existsSync(join(code.appDir, 'pages', file)) || !(code.isPack || isOutdated)) return;
    if (!isOutdated) code.revertToFallback(`page ${file}: ${fault}`);
    window.session.send('Page.reload').catch(console.error);
  });
}
