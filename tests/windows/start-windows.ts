import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { vi } from 'vitest';
import { windowsPackages } from '../../scripts/test-tools.mjs';

const run = promisify(execFile);

/** A Windows of its own, made by Wine, on which `startApplication()` starts the application as on another computer. */
export async function startWindows() {
  // As the folders of users are called.
  const folder = await mkdtemp(join(tmpdir(), "Zoë Søn's & Co "));
  // There lie the profiles too. Wine finds its running programs by this setting.
  vi.stubEnv('TMPDIR', folder);
  const settings = {
    WINEPREFIX: folder,
    WINEDEBUG: '-all',
    // The menu and the folders of the user who runs the tests stay as they are.
    WINEDLLOVERRIDES: 'mscoree,mshtml,winemenubuilder.exe=',
    HOME: folder,
    NODE_PATH: `Z:${windowsPackages.replaceAll('/', '\\')}`,
    QZ_BROWSER: '',
    // No terminal has started what runs there.
    npm_lifecycle_event: '',
    TOLD: 'C:\\told',
  };
  const env = { ...process.env, ...settings };
  // The first program that runs there makes it. By itself it would be Windows 7.
  await run('wine', ['reg', 'add', 'HKCU\\Software\\Wine', '/v', 'Version', '/d', 'win10'], { env });
  // The program's windows need no display.
  await run('wine', ['reg', 'add', 'HKCU\\Software\\Wine\\Drivers', '/v', 'Graphics', '/d', 'null'], { env });
  const compile = (source: string, target: string, ...options: string[]) => {
    const file = join(folder, 'drive_c', target);
    mkdirSync(dirname(file), { recursive: true });
    return run('x86_64-w64-mingw32-gcc', ['-O1', '-o', file, join(import.meta.dirname, source), ...options]);
  };
  await Promise.all([
    compile('browser.c', 'Program Files (x86)/Microsoft/Edge/Application/msedge.exe', '-municode', '-lws2_32'),
    compile('console.c', 'console.exe', '-municode'),
    compile('tell.c', 'tell.exe'),
    compile('read-box.c', 'read-box.exe'),
    compile('kill-service.c', 'kill-service.exe'),
    compile('random.c', 'windows/system32/bcryptprimitives.dll', '-shared', '-ladvapi32'),
  ]);
  const given = Object.entries(settings).map(([name, value]) => `${name}=${value}`);
  const start = ['env', ...given, process.execPath, join(import.meta.dirname, 'run.mjs')];
  return {
    computer: { start, reach: async (port: number) => port },
    drive: join(folder, 'drive_c'),
    /** Runs a program there, and answers the code that it ends with. What it writes goes nowhere. */
    async run(...words: string[]): Promise<number> {
      const [code] = await once(spawn('wine', words, { env, stdio: 'ignore' }), 'exit');
      return code;
    },
    async end() {
      await run('wineserver', ['--kill'], { env }).catch(() => {});
      await run('wineserver', ['--wait'], { env });
      await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
