import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setUp } from './setup.mjs';
import { installTestTools } from './test-tools.mjs';

await setUp();
await installTestTools();
const folder = mkdtempSync(join(tmpdir(), 'quazel-results-'));
const results = join(folder, 'results.json');

const checks = [await run('tsc'), await run('biome', 'check', '--error-on-warnings')];
// What is out of its place, or in no list, is found by no test of its own.
if (process.argv.length > 2) checks.push(await run('vitest', 'run', '--reporter=dot', 'tests/rooms.test.ts'));
// Further words name the test files to run, as "npm test zoom".
const reports = ['--reporter=default', '--reporter=json', `--outputFile.json=${results}`];
const areTestsGood = await run('vitest', 'run', ...reports, ...process.argv.slice(2));

const { numPassedTests: passed, numFailedTests: failed } = readResults();
const failedChecks = checks.filter((isGood) => !isGood).length;
// A test file that cannot even be loaded has no failed test.
const allFailed = failedChecks + (areTestsGood ? 0 : Math.max(failed, 1));
rmSync(folder, { recursive: true });
console.log(`${passed + checks.length - failedChecks} passed, ${allFailed} failed`);
process.exitCode = allFailed ? 1 : 0;

/** @param {string} tool @param {string[]} options @returns {Promise<boolean>} */
async function run(tool, ...options) {
  const program = join(import.meta.dirname, '..', 'node_modules', '.bin', tool);
  const [code] = await once(spawn(program, options, { cwd: join(import.meta.dirname, '..'), stdio: 'inherit' }), 'exit');
  return code === 0;
}

function readResults() {
  try {
    return JSON.parse(readFileSync(results, 'utf8'));
  } catch {
    return { numPassedTests: 0, numFailedTests: 0 };
  }
}
