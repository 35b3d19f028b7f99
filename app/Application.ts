import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { startAgents } from './agents/start-agents.ts';
import type { Boot } from './boot.ts';
import { findLeftDrafts } from './files/left-drafts.ts';
import { closeProjectFolders, removeOldProjectFolders } from './files/project-folders.ts';
import { handOverLaunchFile } from './launch-files.ts';
import { LocalService } from './local-service.ts';
import { findFirstPage, signedInUser } from './login/login.ts';
import { readStoredLogin } from './login/stored-login.ts';
import { operate } from './operations/operations.ts';
import { finishPictures } from './operations/pictures.ts';
import { offerServices } from './operations/services.ts';
import { ServiceChoice, teamService } from './ServiceChoice.ts';
import { settings } from './settings.ts';
import type { FirstBrowser } from './shell/first-browser.ts';
import { receiveScriptedAnswers } from './shell/scripted-answers.ts';
import { Shell } from './shell/shell.ts';
import type { Launch } from './shell/single-instance.ts';
import { findUserLocale } from './shell/user-locale.ts';
import { connectUpdates } from './updates.ts';

/** The windows, the local service, and what joins them to the machine. */
export class Application {
  private readonly shell: Shell;
  private readonly service: LocalService;
  private readonly services: ServiceChoice;
  /** The address of the local service; undefined until that has been started. */
  private ownService: string | undefined;
  private isEnding = false;
  private showNotices = () => {};
  private readonly windowsShown = new Promise<void>((resolve) => {
    this.showNotices = resolve;
  });

  constructor(
    private readonly boot: Boot,
    browser: FirstBrowser,
  ) {
    this.shell = new Shell(browser, operate);
    this.shell.bridge.findUser = () => signedInUser;
    const share = (url: string) => {
      const given = settings.serviceUrl ? { hosts: settings.serviceHosts } : { isTeams: teamService !== '' };
      this.shell.bridge.share('service', { url, ...given });
    };
    const announce = (url: string) => {
      this.ownService = url;
      if (!teamService) share(url);
    };
    this.service = new LocalService(settings.profileFolder, announce, (sentence) => this.tellUser(sentence), this.needsService());
    this.services = new ServiceChoice(async () => {
      if (this.ownService === undefined) await this.service.startAtKeptPort(boot.code.appDir);
      else share(this.ownService);
    }, share);
    offerServices(this.services);
  }

  async start(): Promise<void> {
    const { shell, boot } = this;
    const serviceFound = this.findService();
    const firstPage = serviceFound.then(() => findFirstPage(shell));
    const localeFound = findUserLocale().then((locale) => shell.bridge.share('locale', locale));
    const updatesConnected = connectUpdates(shell, boot, () => this.end(0));
    void removeOldProjectFolders();
    void findLeftDrafts();
    receiveScriptedAnswers();
    shell.bridge.share('flavour', { QZ_ISMAS: settings.isStoreBuild, QZ_ISWAS: settings.isSecondStore, QZ_MODE: settings.storeMode });
    if (settings.bridgePort) shell.bridge.share('bridgePort', settings.bridgePort);
    shell.once('closed', (code) => this.end(code));
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP', 'SIGBREAK'] as const) process.once(signal, () => this.end(0));
    // The windows hold unsaved work: a background task that fails must not close them.
    for (const failure of ['unhandledRejection', 'uncaughtException']) process.on(failure, (error) => console.error(error));
    await Promise.all([shell.start(), serviceFound, updatesConnected, localeFound]);
    // The stored login was read while the browser started. Where that takes much longer, the launch page waits for it.
    shell.openPages(await Promise.race([firstPage, wait(500, 'launch.html')]));
    shell.bridge.share('appopen', { prop: true });
    if (!settings.isStoreBuild && settings.agentPort) startAgents(shell, settings.agentPort);
    this.showNotices();
    this.open(boot.launch);
    const { release, qzota } = shell.bridge.values;
    const mismatch = await this.services.compareVersions(qzota.codeVersion ?? release.version);
    if (mismatch) void this.tellUser(mismatch);
  }

  /** Takes over a launch; false while the application ends. */
  open({ files }: Launch): boolean {
    if (this.isEnding) return false;
    for (const file of files) void handOverLaunchFile(this.shell, file);
    if (!files.length) void this.shell.showMainWindow();
    return true;
  }

  async end(code: number): Promise<void> {
    if (this.isEnding) return;
    this.isEnding = true;
    await this.shell.putWorkAside();
    await finishPictures();
    await Promise.all([this.shell.quit(), this.service.end()]);
    await closeProjectFolders();
    process.exit(code);
  }

  /** Resolves when the first page is there. One that shows what a user has needs it from the start. */
  private async needsService(): Promise<void> {
    const firstPage = once(this.shell, 'page-loaded');
    const { userObj } = await readStoredLogin();
    if (!userObj) await firstPage;
  }

  private async findService(): Promise<void> {
    try {
      await this.services.find();
    } catch (error) {
      // Local files and the last login work without it.
      console.error((error as Error).message);
    }
  }

  /** Once there is a window to tell it in. */
  private async tellUser(sentence: string): Promise<void> {
    console.error(sentence);
    await this.windowsShown;
    const [message = '', detail] = sentence.split(/(?<=\.) (.*)/s);
    await this.shell.dialogs.showMessageBox(this.shell.mainWindow, { type: 'warning', message, detail });
  }
}
