import { execFile, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { TestRunner } from 'vitest';
import { soon } from './patience.ts';

const programs = ['dbus-daemon', 'dbus-send', 'gnome-keyring-daemon'];

/** Whether this machine has what an unlocked keyring needs. */
export const canHaveKeyring = programs.every((program) => !spawnSync(program, ['--version']).error);

/** An empty, unlocked keyring of its own, which ends with the test. Answers the settings by which an application finds it. */
export async function startKeyring(): Promise<Record<string, string>> {
  const folder = await mkdtemp(join(tmpdir(), 'quazel-keyring-'));
  const bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], { stdio: ['ignore', 'pipe', 'ignore'] });
  const address = String(await once(bus.stdout, 'data')).trim();
  const keyring = spawn('gnome-keyring-daemon', ['--foreground', '--unlock', '--components=secrets'], {
    stdio: ['pipe', 'ignore', 'ignore'],
    env: { ...process.env, DBUS_SESSION_BUS_ADDRESS: address, HOME: folder, XDG_DATA_HOME: folder, XDG_RUNTIME_DIR: folder },
  });
  keyring.stdin.end('password of the keyring');
  TestRunner.getCurrentTest()?.context.onTestFinished(async () => {
    for (const program of [keyring, bus]) program.kill();
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  });
  // The bus is asked, not the keyring: a message that came too early would make the bus start another one, which is locked.
  const owner = ['--dest=org.freedesktop.DBus', '/', 'org.freedesktop.DBus.GetNameOwner', 'string:org.freedesktop.secrets'];
  await soon(() => promisify(execFile)('dbus-send', [`--bus=${address}`, '--print-reply', ...owner]));
  return { DBUS_SESSION_BUS_ADDRESS: address };
}
