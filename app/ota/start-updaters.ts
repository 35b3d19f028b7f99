/*
 * Builds the updater of the packs and that of the application from the same settings, then starts
 * both. The application's updater is given the one for packs, so that one has to exist first.
 */
import { AppUpdater } from './AppUpdater.ts';
import type { CodeRoot } from './CodeRoot.ts';
import { MacUpdates } from './MacUpdates.ts';
import { type PackSettings, PackUpdater } from './PackUpdater.ts';
import { systemInstaller } from './system-installer.ts';
import type { UpdateHost } from './UpdateHost.ts';

export interface UpdateSettings extends PackSettings {
  isStoreBuild: boolean;
  updateFeeds: string[];
  /** The host of the installers; where it is missing, that of the first feed. */
  downloadHost?: string | undefined;
}

export interface Updaters {
  application: AppUpdater;
  packs: PackUpdater;
}

export function startUpdaters(code: CodeRoot, host: UpdateHost, settings: UpdateSettings): Updaters {
  // A store build gets no feeds. Malformed addresses are dropped here, so `new URL` in the next
  // line cannot throw on one.
  const feeds = settings.isStoreBuild ? [] : settings.updateFeeds.filter((address) => URL.canParse(address));
  const downloadHost = settings.downloadHost || (feeds[0] ? new URL(feeds[0]).origin : '');
  const release = { version: code.shellVersion, platform: process.platform, arch: process.arch, feeds, downloadHost };
  const packs = new PackUpdater(code, host, settings);
  const mayUpdate = code.isPackaged && !settings.isStoreBuild;
  // Cuts the path after the bundle: `/Applications/A.app/Contents/Resources/app` gives
  // `/Applications/A.app`. Outside a bundle, as in a checkout, there is no match and hence no
  // framework.
  const bundle = process.platform === 'darwin' ? /^.*\.app(?=\/Contents\/)/.exec(code.appDir)?.[0] : undefined;
  const framework = bundle ? new MacUpdates(bundle, () => host.quit()) : undefined;
  const application = new AppUpdater(packs, host, { release, mayUpdate, system: { ...systemInstaller, framework } });
  host.share('release', release);
  packs.initOta();
  application.start();
  return { application, packs };
}
