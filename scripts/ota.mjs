import { homedir } from 'node:os';
import { join } from 'node:path';
import { setUp } from './setup.mjs';

// Only the result goes to the standard output, for the next command to read.
const print = console.log;
console.log = console.error;
const build = process.env.QZ_BUILD || (await setUp());
// Loaded late: it needs the packages that the set-up installs.
const { runnerImport } = await import('vite');
const checkout = join(import.meta.dirname, '..');
const { module } = await runnerImport(join(checkout, 'app', 'ota', 'tools', 'ota-tool.ts'), { configFile: false });
const { runPackTool: runTool } = /** @type {typeof import('../app/ota/tools/ota-tool.ts')} */ (module);

// npm starts programs in the project's folder and names the user's own here.
process.chdir(process.env.INIT_CWD ?? '.');
try {
  print(await runTool(process.argv.slice(2), { home: homedir(), appDir: build, checkout, remark: console.error }));
} catch (error) {
  console.error(/** @type {Error} */ (error).message);
  process.exitCode = 1;
}
