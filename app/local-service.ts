import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import type { ServiceStart } from '#contract/service-start.ts';
import { channelsFor, refuseAll, type ServiceSockets, sendSockets, takeSockets } from './service-sockets.ts';

/** The service as a child process of the application. When it ends unexpectedly it comes back at the same address. */
export class LocalService {
  private process: ChildProcess | undefined;
  private isWanted = true;

  constructor(
    private readonly profileFolder: string,
    /** Takes the address at each start. */
    private readonly announce: (url: string) => void,
    /** Takes what the user should know: why there is no service, or what has happened to its data. */
    private readonly tell: (sentence: string) => void,
    /**
     * Resolves when the service is needed. Until then it only takes its place: what it loads would compete with the first window for the
     * processor.
     */
    private readonly isNeeded: Promise<unknown>,
  ) {}

  /**
   * Resolves as soon as the service can be asked: the first answer waits until it stands. Public links hold the port, so it is kept.
   * While another program has it, any other one serves.
   */
  async startAtKeptPort(appDir: string): Promise<void> {
    const folder = join(this.profileFolder, 'service');
    const file = join(folder, 'port');
    const kept = Number(await readFile(file, 'utf8').catch(() => 0));
    const sockets = (kept && takeSockets(kept)) || takeSockets(0) || takeSockets(0);
    if (!sockets) throw new Error('The local service finds no free port.');
    await this.start(appDir, sockets);
    if (kept) return;
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await writeFile(file, String(sockets.port));
  }

  /** Always the shell's own service: a pack's would change the database, which the code that it may fall back to cannot read. */
  private async start(appDir: string, sockets: ServiceSockets): Promise<void> {
    const started = Date.now();
    const channels = channelsFor(sockets);
    const service = spawn(process.execPath, [join(appDir, 'node', 'service.js'), '--child'], {
      env: {
        ...process.env,
        // This setting is for a service that other computers reach.
        QZ_ADDRESS: undefined,
        QZ_SERVICE_PORT: String(sockets.port),
        ...channels.env,
        QZ_DATA: join(this.profileFolder, 'service'),
      },
      // The service ends when its standard input closes, and so with the application, however that ends.
      stdio: ['pipe', 'pipe', 'inherit', ...channels.stdio],
      // Windows would open a console for it where there is none.
      windowsHide: true,
    });
    this.process = service;
    sendSockets(service, sockets);
    // Writing fails if the service has already ended.
    service.stdin?.on('error', () => {});
    void this.isNeeded.then(() => service.stdin?.write('\n'));
    const lines = createInterface(service.stdout as Readable);
    let stands = false;
    let notice = 'The local service has ended.';
    lines.on('line', (line) => {
      const start: ServiceStart = JSON.parse(line);
      if (!this.isWanted) return;
      if (start.url) this.announce(start.url);
      else notice = start.notice ?? notice;
      stands = start.url !== undefined && !start.isStarting;
      if (stands && start.notice) this.tell(start.notice);
    });
    // By then all its lines have been read.
    service.once('close', () => {
      if (!this.isWanted) return;
      // One that cannot stay up for a second would end again and again.
      if (stands && Date.now() - started >= 1000) return void this.start(appDir, sockets);
      if (!stands) this.announce('');
      refuseAll(sockets);
      this.tell(`${notice} ${filesWork}`);
    });
    await Promise.race([once(lines, 'line'), once(service, 'close')]);
  }

  async end(): Promise<void> {
    this.isWanted = false;
    if (!this.process || this.process.exitCode !== null || this.process.signalCode !== null) return;
    const exited = once(this.process, 'exit');
    // Windows knows no signals: there each would kill it at once.
    if (process.platform === 'win32') this.process.stdin?.end();
    else this.process.kill('SIGTERM');
    // One that hangs must not keep the application from ending; what it has confirmed is on the disk.
    const timer = setTimeout(() => this.process?.kill('SIGKILL'), patience);
    await exited;
    clearTimeout(timer);
  }
}

/** In milliseconds. */
const patience = 5000;

const filesWork = 'Local files can still be opened.';
