import { type ChildProcess, fork } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Browser, Page } from 'playwright';
import { expect, inject, TestRunner } from 'vitest';
import type { ScriptedAnswer } from '#app/shell/scripted-answers.ts';
import type { MainOperations } from '#contract/main/main-operations.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { connectTestClient } from '#service/connectTestClient.ts';
import { connectBrowser } from './connect-browser.ts';
import { patience, soon } from './patience.ts';
import { processesOf } from './processes.ts';
import type { Computer } from './start-network.ts';

export interface ApplicationOptions {
  /** Files that the application is started with. */
  files?: string[];
  /** The service of another application, for two people who work together. */
  serviceUrl?: string;
  /** The same as its user chooses it, who may go on to another one. */
  team?: string;
  /** Starts on the dashboard of a new user, whose record is `app.user`; a second such application has a second user. */
  signedIn?: boolean;
  /** Nobody has ever signed in on this computer: it starts with the page that makes an account. */
  isFirstStart?: boolean;
  /** Another build than that of the sources. */
  build?: string;
  /** What a user starts in place of the build itself, as the `scripts/start.mjs` of a checkout. */
  program?: string;
  /** Another computer than that of the test on which it runs, as those of `start-network.ts`. */
  computer?: Pick<Computer, 'start' | 'reach'>;
  /** Further environment settings. */
  settings?: Record<string, string>;
}

/** The real application with a fresh profile and a service of its own, without visible windows. It ends with the test. */
export async function startApplication(options: ApplicationOptions = {}): Promise<Application> {
  const application = await launchApplication(options);
  TestRunner.getCurrentTest()?.context.onTestFinished(() => application.end());
  await application.connect();
  if (options.signedIn) await application.signInNewUser();
  return application;
}

/** Who calls this connects to it, and ends it. */
export async function launchApplication(options: ApplicationOptions): Promise<Application> {
  const profileFolder = await mkdtemp(join(tmpdir(), 'quazel-test-'));
  if (!options.isFirstStart) await writeFile(join(profileFolder, 'login.json'), '{}');
  if (options.team) await writeFile(join(profileFolder, 'team.json'), JSON.stringify({ url: options.team }));
  return new Application(launch(profileFolder, options), profileFolder, options.computer);
}

function launch(
  profileFolder: string,
  {
    files = [],
    serviceUrl,
    settings,
    build = inject('build'),
    program: started = join(build, 'node', 'boot.js'),
    computer,
  }: ApplicationOptions,
): ChildProcess {
  const [program, ...options] = computer?.start ?? [];
  return fork(started, files, {
    ...(program && { execPath: program, execArgv: [...options, process.execPath] }),
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    env: {
      ...process.env,
      ...(process.env.QZ_SLOW && { NODE_OPTIONS: `--import ${new URL('slow-line.mjs', import.meta.url)}` }),
      // The keyring of the person who runs the tests stays as it is.
      DBUS_SESSION_BUS_ADDRESS: 'disabled:',
      XDG_DOWNLOAD_DIR: join(profileFolder, 'downloads'),
      QZ_PROFILE: profileFolder,
      QZ_HEADLESS: '1',
      QZ_LOCAL_ONLY: '1',
      QZ_AGENT_PORT: '0',
      QZ_DEBUGGING_PORT: '0',
      ...(serviceUrl && { QZ_SERVICE_URL: serviceUrl }),
      ...settings,
    },
  });
}

/** A browser without visible windows has the hidden ones among the others, also while they wait for their page. */
const isHidden = (page: Page) => /[/=](automation|measure|render|sheet)\.html/.test(page.url());

export class Application {
  /** All that the application has written to the console. */
  output = '';
  /** The user who was signed in with `signIn()`. */
  user: UserRecord | undefined;
  /** All whom the test has signed up. */
  readonly newUsers: UserRecord[] = [];
  private browser: Browser | undefined;
  /** What the browser has written of where it is reached: each writes another. */
  private reached = '';

  constructor(
    public process: ChildProcess,
    readonly profileFolder: string,
    private readonly computer?: ApplicationOptions['computer'],
  ) {
    this.record();
  }

  /** Signs a user in, and shows the dashboard, or the page on which the new layout lands. */
  async signIn(user: UserRecord, landing = 'dashboard'): Promise<Page> {
    const [first] = this.pages as [Page];
    await this.ask(first, 'keepLogin', { ...user }, false);
    await first.evaluate(() => location.replace('dashboard.html'));
    this.user = user;
    return this.page(landing);
  }

  async signInNewUser(): Promise<void> {
    await this.signIn(await (await this.service()).signUp(`ada.${randomUUID()}@example.com`));
  }

  /** The window that shows this page, as `launch`, once it has loaded. */
  async page(name: string): Promise<Page> {
    const shows = (page: Page) => new URL(page.url()).pathname === `/${name}.html`;
    const missing = () => new Error(`No window shows ${name}.html, but ${this.pages.map((page) => page.url()).join(', ') || 'none'}`);
    const page = await soon(() => this.pages.find(shows) ?? Promise.reject(missing()));
    // Playwright may have missed the event of a page that was loading while it connected.
    await page.waitForFunction(() => document.readyState === 'complete');
    return page;
  }

  /**
   * The managers of this application's service, and new accounts: `await (await app.service()).signUp('ada@example.com')`. They have chosen the
   * classic layout, whose dashboard most tests begin on.
   */
  async service(): Promise<ReturnType<typeof connectTestClient>> {
    const client = connectTestClient(await this.serviceUrl());
    const signUp: typeof client.signUp = async (...given) => {
      const user = await client.signUp(...given);
      this.newUsers.push(user);
      await client.manager<QZ_DerezManager>('QZ_DerezManager').setWorkspaceLayout(user, 'old');
      return user;
    };
    return { ...client, signUp };
  }

  /** The address of the service, for a second application that works with it. */
  async serviceUrl(): Promise<string> {
    const read = () => this.pages[0]?.evaluate(() => Reflect.get(globalThis, 'shared').service.url);
    return soon(async () => (await read()) ?? Promise.reject(new Error('No page has loaded')));
  }

  /** The service writes mails into its outbox. */
  async lastMail(to = ''): Promise<string> {
    const outbox = join(this.profileFolder, 'service', 'outbox');
    const mails = await Promise.all((await readdir(outbox)).sort().map((name) => readFile(join(outbox, name), 'utf8')));
    return mails.findLast((mail) => mail.includes(to)) ?? '';
  }

  /** All windows that a user would see. */
  get pages(): Page[] {
    return this.browser?.contexts().flatMap((context) => context.pages().filter((page) => !isHidden(page))) ?? [];
  }

  /** Asks the main process as the page does by `shell`. */
  ask<Name extends keyof MainOperations>(
    page: Page,
    name: Name,
    ...given: Parameters<MainOperations[Name]>
  ): ReturnType<MainOperations[Name]> {
    const ask = ({ name, given }: { name: string; given: unknown }) => Reflect.get(globalThis, 'shell')[name](...(given as unknown[]));
    return page.evaluate(ask, { name, given }) as ReturnType<MainOperations[Name]>;
  }

  /** Answers the next dialog of its kind in place of the user. Wait for it: a question travels another way, and could be faster. */
  async answer<Kind extends ScriptedAnswer['dialog']>(
    dialog: Kind,
    answer: Extract<ScriptedAnswer, { dialog: Kind }>['answer'],
  ): Promise<void> {
    const taken = once(this.process, 'message');
    this.process.send({ dialog, answer });
    await taken;
  }

  /** What a further start of the same program does. */
  startAgain(files: string[] = [], options: ApplicationOptions = {}): ChildProcess {
    return launch(this.profileFolder, { ...options, files, ...(this.computer && { computer: this.computer }) });
  }

  /** Ends the application and starts it anew with the same profile. */
  async restart(options: ApplicationOptions = {}): Promise<void> {
    await this.quit();
    await this.startAnew(options);
  }

  /** Kills all of it at once, as a power cut does, and starts it anew. */
  async crash(options: ApplicationOptions = {}): Promise<void> {
    const exited = once(this.process, 'exit');
    const { browser, service } = await processesOf(this.profileFolder);
    for (const id of [this.process.pid, browser, service]) if (id) process.kill(id, 'SIGKILL');
    await exited;
    await soon(async () => expect(await processesOf(this.profileFolder)).toEqual({}));
    await this.startAnew(options);
  }

  private async startAnew(options: ApplicationOptions): Promise<void> {
    this.process = launch(this.profileFolder, { ...(this.computer && { computer: this.computer }), ...options });
    this.record();
    await this.connect();
  }

  /** Ends the application as closing its last window does, and removes its profile. */
  async end(): Promise<void> {
    await this.quit();
    await rm(this.profileFolder, { recursive: true, force: true, maxRetries: 5 });
  }

  private async quit(): Promise<void> {
    if (this.process.exitCode !== null || this.process.signalCode !== null) return;
    const exited = once(this.process, 'exit');
    this.process.kill('SIGTERM');
    await exited;
  }

  private record(): void {
    for (const output of [this.process.stdout, this.process.stderr]) {
      output?.on('data', (text) => {
        this.output += text;
      });
    }
  }

  /** Sizes, routes and listeners end with the connection. The application goes on, for another `connect()`. */
  async disconnect(): Promise<void> {
    await this.browser?.close();
    this.reached = '';
  }

  /** `isOwnStart`: the application has started itself anew, so that the process that we know has ended. */
  async connect({ isOwnStart = false } = {}): Promise<void> {
    const file = join(this.profileFolder, 'browser', 'DevToolsActivePort');
    const port = await soon(async () => {
      if (this.process.exitCode !== null && !isOwnStart) return undefined;
      const written = await readFile(file, 'utf8');
      // The browser makes the file before it writes the port into it. That of the one before is still there.
      const [port] = /^\d+(?=\n\S)/.exec(written) ?? [];
      if (!port || written === this.reached) throw new Error('The browser has not started');
      this.reached = written;
      return port;
    });
    // The last output may still be on its way.
    if (!port) await wait(100);
    if (!port) throw new Error(`The application has ended:\n${this.output}`);
    const reached = this.computer ? await this.computer.reach(Number(port)) : port;
    this.browser = await connectBrowser(reached, { noDefaults: true });
    for (const context of this.browser.contexts()) {
      context.setDefaultTimeout(patience);
      // The program that drives the test answers questions by itself if nobody listens, at times before the application does.
      context.on('dialog', () => {});
    }
    // A launch page goes on by itself, also while a test leads the window elsewhere.
    await soon(() => expect(this.pages[0]?.url()).toMatch(/\/(?!launch)[\w-]+\.html/));
  }
}
