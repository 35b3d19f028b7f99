import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import type { ServiceStart } from '../contract/service-start.ts';
import { type ServiceSockets, takeSockets } from './service-sockets.ts';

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
  ) {}

  /** Public links hold the port, so it is kept. While another program has it, any other one serves. */
  async startAtKeptPort(appDir: string): Promise<void> {
    const file = join(this.profileFolder, 'service', 'port');
    const kept = Number(await readFile(file, 'utf8').catch(() => 0));
    const sockets = (kept && takeSockets(kept)) || takeSockets(0) || takeSockets(0);
    if (!sockets) throw new Error('The local service finds no free port.');
    await this.start(appDir, sockets);
    if (!kept) await writeFile(file, String(sockets.port));
  }

  /** Always the shell's own service: a pack's would change the database, which the code that it may fall back to cannot read. */
  private async start(appDir: string, sockets: ServiceSockets): Promise<void> {
    const started = Date.now();
    const service = spawn(process.execPath, [join(appDir, 'node', 'service.js'), '--child'], {
      env: {
        ...process.env,
        QZ_SERVICE_PORT: '0',
        QZ_SERVICE_SOCKETS: sockets.handles.map((_, index) => index + 3).join(' '),
        QZ_DATA: join(this.profileFolder, 'service'),
      },
      // The service ends when its standard input closes, and so with the application, however that ends.
      stdio: ['pipe', 'pipe', 'inherit', ...sockets.handles],
    });
    this.process = service;
    const [line] = await Promise.race([once(createInterface(service.stdout as Readable), 'line'), once(service, 'exit')]);
    if (!this.isWanted) return;
    const { url, notice }: ServiceStart = typeof line === 'string' ? JSON.parse(line) : { notice: 'The local service has ended.' };
    if (notice) this.tell(url ? notice : `${notice} ${filesWork}`);
    if (!url) return;
    this.announce(url);
    service.once('exit', () => {
      if (!this.isWanted) return;
      // One that cannot stay up for a second would end again and again.
      if (Date.now() - started < 1000) return this.tell(`The local service has ended. ${filesWork}`);
      void this.start(appDir, sockets);
    });
  }

  async end(): Promise<void> {
    this.isWanted = false;
    if (!this.process || this.process.exitCode !== null || this.process.signalCode !== null) return;
    const exited = once(this.process, 'exit');
    this.process.kill('SIGTERM');
    // One that hangs must not keep the application from ending; what it has confirmed is on the disk.
    const timer = setTimeout(() => this.process?.kill('SIGKILL'), patience);
    await exited;
    clearTimeout(timer);
  }
}

/** In milliseconds. */
const patience = 5000;

const filesWork = 'Local files can still be opened.';
