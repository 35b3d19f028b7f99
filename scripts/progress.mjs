import { spawn } from 'node:child_process';

/**
 * Names a step of the set-up, and shows that it goes on: a terminal counts its seconds, a log gets a dot now and then.
 * @template Result @param {string} what @param {() => Promise<Result>} work @returns {Promise<Result>}
 */
export async function step(what, work) {
  const { stdout } = process;
  const started = Date.now();
  const seconds = () => `${Math.round((Date.now() - started) / 1000)} s`;
  let ticks = 0;
  const tick = () => stdout.write(stdout.isTTY ? `\r${what} ${spinner[ticks++ % spinner.length]} ${seconds()}` : '.');
  stdout.write(`${what} `);
  const timer = setInterval(tick, stdout.isTTY ? 120 : 2000);
  let ending = 'failed';
  try {
    const result = await work();
    ending = `done in ${seconds()}`;
    return result;
  } finally {
    clearInterval(timer);
    stdout.write(stdout.isTTY ? `\r${what}: ${ending}\n` : ` ${ending}\n`);
  }
}

const spinner = '⠋⠙⠹⠸⠼⠴⠦⠧⠇⠏';

/**
 * Answers what the program has written, which would tear the step's line apart; a failure rejects with it.
 * @param {string} program @param {string[]} given @param {import('node:child_process').SpawnOptions} options @returns {Promise<string>}
 */
export function run(program, given, options = {}) {
  return new Promise((resolve, reject) => {
    // Windows would open a console for it where there is none.
    const child = spawn(program, given, { windowsHide: !process.stdout.isTTY, ...options, stdio: ['ignore', 'pipe', 'pipe'] });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream?.on('data', (text) => {
        output += text;
      });
    }
    child.once('error', reject);
    child.once('close', (code, signal) =>
      code === 0 ? resolve(output) : reject(new Error(`${output}"${program} ${given.join(' ')}" has failed.`, { cause: signal })),
    );
  });
}
