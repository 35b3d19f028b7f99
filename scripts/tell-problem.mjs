import { spawn } from 'node:child_process';

/**
 * Says why there is no Quazel: in the terminal, and to whoever has started it from a menu in a window of the system's own.
 * Resolves when that has been read. @param {string} sentence
 */
export async function tellProblem(sentence) {
  console.error(sentence);
  const { npm_lifecycle_event, QZ_HEADLESS } = process.env;
  const [program, ...options] = messageBox(sentence)[process.platform] ?? [];
  if (process.stderr.isTTY || npm_lifecycle_event || QZ_HEADLESS || !program) return;
  const box = spawn(program, options, { stdio: 'ignore', windowsHide: true, env: { ...process.env, PROBLEM: sentence } });
  await new Promise((resolve) => box.once('exit', resolve).once('error', resolve));
}

/** None of them reads the sentence as a command. @param {string} sentence @returns {Partial<Record<NodeJS.Platform, string[]>>} */
const messageBox = (sentence) => ({
  darwin: ['osascript', '-e', 'on run theWords', '-e', 'display alert "Quazel" message (item 1 of theWords)', '-e', 'end run', sentence],
  linux: ['zenity', '--error', '--title=Quazel', '--no-markup', `--text=${sentence}`],
  win32: [
    'powershell',
    '-NoProfile',
    '-Command',
    "Add-Type -AssemblyName System.Windows.Forms; [System.Windows.Forms.MessageBox]::Show($env:PROBLEM, 'Quazel')",
  ],
});
