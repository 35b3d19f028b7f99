import { spawn } from 'node:child_process';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { inScript, runWindowsScript } from './windows-script.mjs';

/**
 * Says why there is no Quazel: in the terminal, and to whoever has started it from a menu in a window of the system's own.
 * Resolves when that has been read. @param {string} sentence
 */
export async function tellProblem(sentence) {
  console.error(sentence);
  const { npm_lifecycle_event, QZ_HEADLESS } = process.env;
  if (process.stderr.isTTY || npm_lifecycle_event || QZ_HEADLESS) return;
  if (process.platform === 'win32') return showOnWindows(sentence);
  const [program, ...options] = messageBox(sentence)[process.platform] ?? [];
  if (!program) return;
  const box = spawn(program, options, { stdio: 'ignore' });
  await new Promise((resolve) => box.once('exit', resolve).once('error', resolve));
}

/** Neither reads the sentence as a command. @param {string} sentence @returns {Partial<Record<NodeJS.Platform, string[]>>} */
const messageBox = (sentence) => ({
  darwin: ['osascript', '-e', 'on run theWords', '-e', 'display alert "Quazel" message (item 1 of theWords)', '-e', 'end run', sentence],
  linux: ['zenity', '--error', '--title=Quazel', '--no-markup', `--text=${sentence}`],
});

/** Shows the sentence with the sign of an error, above all other windows. @param {string} sentence */
async function showOnWindows(sentence) {
  const show = `new ActiveXObject('WScript.Shell').Popup(${inScript(sentence)}, 0, 'Quazel', 0x1010);`;
  await runWindowsScript(join(tmpdir(), 'quazel-problem.js'), [show]).catch((error) => console.error(error.message));
}
