import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';

/** The service as a child process of the application. When it ends unexpectedly it comes back at the same address. */
export class LocalService {
  private process: ChildProcess | undefined;
  private isWanted = true;

  constructor(private readonly profileFolder: string) {}

  /** Resolves with the address; rejects with the service's own words when it cannot start. */
  async start(port = '0'): Promise<string> {
    const started = Date.now();
    const service = spawn(process.execPath, [join(import.meta.dirname, 'service.js')], {
      env: { ...process.env, QZ_SERVICE_PORT: port, QZ_DATA: join(this.profileFolder, 'service') },
      // The service ends when its standard input closes, and so with the application, however that ends.
      stdio: ['pipe', 'pipe', 'pipe'],
    });
    this.process = service;
    let complaints = '';
    service.stderr.on('data', (text) => {
      complaints = (complaints + text).slice(-4000);
      process.stderr.write(text);
    });
    const output = createInterface(service.stdout);
    const [first] = await Promise.race([once(output, 'line'), once(service, 'exit')]);
    if (typeof first !== 'string') throw new Error(`The local service could not start. ${complaints.trim()}`);
    output.on('line', (line) => console.log(line));
    const { url } = JSON.parse(first);
    service.once('exit', () => {
      // One that cannot stay up for a second would end again and again.
      if (this.isWanted && Date.now() - started > 1000) this.start(new URL(url).port).catch((error) => console.error(error.message));
    });
    return url;
  }

  async end(): Promise<void> {
    this.isWanted = false;
    if (!this.process || this.process.exitCode !== null || this.process.signalCode !== null) return;
    const exited = once(this.process, 'exit');
    this.process.kill('SIGTERM');
    await exited;
  }
}
