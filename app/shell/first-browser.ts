import { join } from 'node:path';
import { type BrowserSettings, type RunningBrowser, startBrowser } from './browser-process.ts';
import { PageServer } from './page-server.ts';

export interface ShellSettings extends BrowserSettings {
  pagesFolder: string;
  downloadsFolder?: string | undefined;
}

/** The browser of the visible windows, on its way, with its first window waiting at the server's gate. */
export interface FirstBrowser {
  settings: ShellSettings;
  server: PageServer;
  running: Promise<RunningBrowser>;
}

/** Apart from the shell, so that this little can run before the rest of the application is loaded. */
export async function startFirstBrowser(settings: ShellSettings): Promise<FirstBrowser> {
  const server = new PageServer(settings.pagesFolder, settings.pageSources);
  await server.listen();
  const running = startBrowser(inFolder(settings, 'browser'), server.port, server.gateAddress(firstTicket));
  // The shell waits for `running` later, and hears of a failure then.
  running.catch(() => {});
  return { settings, server, running };
}

/** Each browser has a profile of its own. */
export const inFolder = <Settings extends BrowserSettings>(settings: Settings, folder: string): Settings => ({
  ...settings,
  profileFolder: join(settings.profileFolder, folder),
});

/** Names the window that the browser starts with. */
export const firstTicket = 'first';
