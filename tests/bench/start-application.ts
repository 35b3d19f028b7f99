import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright';
import { inject, TestRunner, vi } from 'vitest';
import type { ScriptedAnswer } from '../../app/shell/scripted-answers.ts';
import type { MainOperations } from '../../contract/main/main-operations.ts';

export interface ApplicationOptions {
  /** Files that the application is started with. */
  files?: string[];
  /** The service of another application, for two people who work together. */
  serviceUrl?: string;
  /** Further environment settings. */
  settings?: Record<string, string>;
}

/** The real application with a fresh profile and a service of its own, without visible windows. It ends with the test. */
export async function startApplication(options: ApplicationOptions = {}): Promise<Application> {
  const profileFolder = await mkdtemp(join(tmpdir(), 'quazel-test-'));
  const process = launch(profileFolder, options);
  const application = new Application(process, profileFolder);
  TestRunner.getCurrentTest()?.context.onTestFinished(() => application.end());
  await application.connect();
  return application;
}

function launch(profileFolder: string, { files = [], serviceUrl, settings }: ApplicationOptions): ChildProcess {
  return fork(join(inject('build'), 'node', 'main.js'), files, {
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    env: {
      ...process.env,
      XDG_DOWNLOAD_DIR: join(profileFolder, 'downloads'),
      QZ_PROFILE: profileFolder,
      QZ_HEADLESS: '1',
      QZ_LOCAL_ONLY: '1',
      QZ_DEBUGGING_PORT: '0',
      ...(serviceUrl && { QZ_SERVICE_URL: serviceUrl }),
      ...settings,
    },
  });
}

export class Application {
  /** All that the application has written to the console. */
  output = '';
  private browser: Browser | undefined;

  constructor(
    readonly process: ChildProcess,
    readonly profileFolder: string,
  ) {
    const record = (text: string) => {
      this.output += text;
    };
    process.stdout?.on('data', record);
    process.stderr?.on('data', record);
  }

  /** The window that shows this page, as `launch`, once it has loaded. */
  async page(name: string): Promise<Page> {
    const shows = (page: Page) => new URL(page.url()).pathname === `/${name}.html`;
    const page = await vi.waitFor(() => this.pages.find(shows) ?? Promise.reject(new Error(`No window shows ${name}.html`)), 20_000);
    await page.waitForLoadState();
    return page;
  }

  get pages(): Page[] {
    return this.browser?.contexts().flatMap((context) => context.pages()) ?? [];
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

  /** Answers the next dialog of its kind in place of the user. */
  answer<Kind extends ScriptedAnswer['dialog']>(dialog: Kind, answer: Extract<ScriptedAnswer, { dialog: Kind }>['answer']): void {
    this.process.send({ dialog, answer });
  }

  /** What a further start of the same program does. */
  startAgain(files: string[] = []): ChildProcess {
    return launch(this.profileFolder, { files });
  }

  /** Ends the application as closing its last window does, and removes its profile. */
  async end(): Promise<void> {
    if (this.process.exitCode === null && this.process.signalCode === null) {
      const exited = once(this.process, 'exit');
      this.process.kill('SIGTERM');
      await exited;
    }
    await rm(this.profileFolder, { recursive: true, force: true, maxRetries: 5 });
  }

  async connect(): Promise<void> {
    const port = await vi.waitFor(async () => {
      if (this.process.exitCode !== null) return '';
      const [port] = (await readFile(join(this.profileFolder, 'browser', 'DevToolsActivePort'), 'utf8')).split('\n');
      return port;
    }, 20_000);
    if (!port) throw new Error(`The application has ended:\n${this.output}`);
    this.browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
  }
}
