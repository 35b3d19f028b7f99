import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';

/** The service as a child process of the application. When it ends unexpectedly it comes back, at the same address if it can. */
export class LocalService {
  private process: ChildProcess | undefined;
  private isWanted = true;
  private port = '';

  constructor(
    private readonly profileFolder: string,
    /** Takes the address at each start. */
    private readonly announce: (url: string) => void,
  ) {}

  /** Public links hold the port, so it is kept. While another program has it, any other one serves. */
  async startAtKeptPort(appDir: string): Promise<void> {
    const file = join(this.profileFolder, 'service', 'port');
    const kept = (await readFile(file, 'utf8').catch(() => '')).trim();
    if (/^\d+$/.test(kept)) return this.start(appDir, kept).catch(() => this.start(appDir));
    await this.start(appDir);
    if (this.port) await writeFile(file, this.port);
  }

  /**
   * Always the shell's own service: a pack's would change the database, which the code that it may fall back to cannot read.
   * Rejects when it cannot start, after the service has said why on the console.
   */
  private async start(appDir: string, port = '0'): Promise<void> {
    const started = Date.now();
    const service = spawn(process.execPath, [join(appDir, 'node', 'service.js'), '--child'], {
      env: { ...process.env, QZ_SERVICE_PORT: port, QZ_DATA: join(this.profileFolder, 'service') },
      // The service ends when its standard input closes, and so with the application, however that ends.
      stdio: ['pipe', 'pipe', 'inherit'],
    });
    this.process = service;
    const [line] = await Promise.race([once(createInterface(service.stdout), 'line'), once(service, 'exit')]);
    if (!this.isWanted) return;
    if (typeof line !== 'string') throw new Error('The local service could not start. Local files can still be opened.');
    const { url } = JSON.parse(line);
    this.port = new URL(url).port;
    this.announce(url);
    service.once('exit', () => {
      if (!this.isWanted) return;
      // One that cannot stay up for a second would end again and again.
      if (Date.now() - started < 1000) return console.error('The local service has ended. Local files can still be opened.');
      this.start(appDir, this.port)
        .catch(() => this.start(appDir))
        .catch((error) => console.error(error.message));
    });
  }

  async end(): Promise<void> {
    this.isWanted = false;
    if (!this.process || this.process.exitCode !== null || this.process.signalCode !== null) return;
    const exited = once(this.process, 'exit');
    this.process.kill('SIGTERM');
    await exited;
  }
}
