import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';

/** What a script ends with that has reached its end. */
const done = 7;

/** Has Windows run a script, without a console; false when it could not. @param {string} file @param {string[]} lines */
export async function runWindowsScript(file, lines, options = ['//Nologo']) {
  writeFileSync(file, [...lines, `WScript.Quit(${done});`].join('\n'));
  // The language has to be named if an editor opens such files, and not every version of Windows understands it.
  for (const language of [['//E:JScript'], []]) {
    const [code] = await once(spawn('wscript', [...language, ...options, file], { stdio: 'ignore' }), 'exit');
    if (code === done) return true;
  }
  return false;
}

/** Writes a text for such a script, whose reader knows no UTF-8. @param {string} value */
export const inScript = (value) =>
  JSON.stringify(value).replace(/[^ -~]/g, (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`);
