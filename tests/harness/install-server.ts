import { once } from 'node:events';
import { chmodSync, cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished } from 'vitest';
import type { Computer } from './start-network.ts';

/** What a server has for itself. All else it shares with this machine, which stays as it is. */
const places = ['/etc', '/opt', '/root', '/usr/local/bin', '/var/backups', '/var/lib'];

/** A stand-in for systemd, which no test can start: it runs the unit of the service as written, and no Caddy. */
const systemctl = `#!/bin/sh
unit=/etc/systemd/system/quazel.service
pid=/var/lib/service.pid
case "$*" in
  stop*quazel* | restart*quazel*)
    if [ -e $pid ]; then kill "$(cat $pid)"; while kill -0 "$(cat $pid)" 2>/dev/null; do sleep 0.1; done; rm $pid; fi ;;
esac
case "$*" in
  restart*quazel*)
    sed -n 's/^ExecStartPre=+//p' $unit | sh -e
    export $(sed -n 's/^Environment=//p' $unit) $(grep -v '^#' /etc/quazel.env)
    cd /opt/quazel
    # Whoever waits for this start must not read of the one before.
    : >/var/lib/service.log
    setsid setpriv --reuid quazel --regid quazel --clear-groups $(sed -n 's/^ExecStart=//p' $unit) >/var/lib/service.log 2>&1 </dev/null &
    echo $! >$pid ;;
esac`;

/** A Debian server without anything of ours, as far as an installation sees it. */
export class EmptyServer {
  private readonly folder = mkdtempSync(join(tmpdir(), 'quazel-server-'));

  constructor(private readonly computer: Computer) {
    for (const place of places) mkdirSync(join(this.folder, place), { recursive: true });
    cpSync('/etc', join(this.folder, 'etc'), { recursive: true, verbatimSymlinks: true });
    rmSync(join(this.folder, 'etc/quazel.env'), { force: true });
    chmodSync(join(this.folder, 'root'), 0o700);
    // The server's other users must reach their own files.
    chmodSync(this.folder, 0o755);
    this.write('/usr/local/bin/systemctl', systemctl);
    this.write('/usr/local/bin/journalctl', '#!/bin/sh\ncat /var/lib/service.log');
    // The server has tens of thousands of files, which a busy disk takes its time for.
    onTestFinished(async () => {
      await this.run('systemctl stop quazel');
      rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
    }, 600_000);
  }

  /** The path on this machine of a path of the server. */
  locate(path: string): string {
    return join(this.folder, path);
  }

  write(path: string, content: string): void {
    writeFileSync(this.locate(path), content, { mode: 0o755 });
  }

  /** What root writes there into a shell; answers all that it prints. */
  async run(command: string): Promise<string> {
    const mounts = places.map((place) => `mount --rbind ${this.locate(place)} ${place}`);
    const packages = this.locate('/var/lib/dpkg');
    const script = ['mount --make-rprivate /', `mkdir -p ${packages}`, `mount --bind /var/lib/dpkg ${packages}`, ...mounts, 'cd /root'];
    const shell = this.computer.run('sh', ['-ec', `${script.join('\n')}\nexec 2>&1\n${command}`], {
      // People sign up there as they do in use, and guesses cost it as much.
      env: { PATH: '/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin', QZ_TRUSTED_MAIL_DOMAINS: '', QZ_QUICK_PASSWORDS: '' },
    });
    const said = text(shell.stdout as NodeJS.ReadableStream);
    const [code] = await once(shell, 'exit');
    expect([command, code, code === 0 || (await said)]).toEqual([command, 0, true]);
    return said;
  }
}
