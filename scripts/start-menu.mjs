import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { projectKinds } from './project-kinds.mjs';
import { withoutConsole } from './without-console.mjs';

const root = join(import.meta.dirname, '..');

/** Puts the application into the start menu of Windows, and has its project files and links open there. */
export async function addToStartMenu() {
  const { APPDATA = '', LOCALAPPDATA = '' } = process.env;
  const folder = join(LOCALAPPDATA, 'Quazel');
  const program = join(folder, 'Quazel.exe');
  // Its own start menu has started it.
  if (process.execPath === program) return;
  const file = join(folder, 'start-menu.js');
  const link = join(APPDATA, 'Microsoft', 'Windows', 'Start Menu', 'Programs', 'Quazel.lnk');
  const script = `// Node ${process.version}\n${entries(program, link)}`;
  if (existsSync(file) && readFileSync(file, 'utf8') === script) return;
  mkdirSync(folder, { recursive: true });
  writeFileSync(program, withoutConsole(readFileSync(process.execPath)));
  writeFileSync(file, script);
  rmSync(link, { force: true });
  // Where an editor has taken such files over, their language must be named, which not every version understands.
  for (const language of [[], ['//E:JScript']]) {
    await once(spawn('cscript', [...language, '//Nologo', '//B', file], { stdio: 'ignore', windowsHide: true }), 'exit');
    if (existsSync(link)) return;
  }
  // The next start tries again.
  rmSync(file);
  throw new Error(`Windows did not make ${link}`);
}

/** A script that Windows runs. @param {string} program @param {string} link */
function entries(program, link) {
  const start = `"${join(root, 'scripts', 'start.mjs')}"`;
  const icon = join(root, 'pages', 'public', 'favicon.ico');
  const command = `"${program}" ${start} "%1"`;
  const values = {
    'Quazel.Project\\': 'Quazel project',
    'Quazel.Project\\DefaultIcon\\': icon,
    'Quazel.Project\\shell\\open\\FriendlyAppName': 'Quazel',
    'Quazel.Project\\shell\\open\\command\\': command,
    ...Object.fromEntries(projectKinds.map((kind) => [`.${kind}\\`, 'Quazel.Project'])),
    'quazel\\': 'URL:Quazel',
    'quazel\\URL Protocol': '',
    'quazel\\shell\\open\\command\\': command,
  };
  const shortcut = {
    TargetPath: program,
    Arguments: start,
    IconLocation: `${icon},0`,
    Description: 'Design screens and draw boards together',
  };
  return [
    "var shell = new ActiveXObject('WScript.Shell');",
    ...Object.entries(values).map(([name, value]) => `shell.RegWrite(${text(`HKCU\\Software\\Classes\\${name}`)}, ${text(value)});`),
    `var shortcut = shell.CreateShortcut(${text(link)});`,
    ...Object.entries(shortcut).map(([name, value]) => `shortcut.${name} = ${text(value)};`),
    'shortcut.Save();',
  ].join('\n');
}

/** Its reader knows no UTF-8. @param {string} value */
const text = (value) => JSON.stringify(value).replace(/[^ -~]/g, (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`);
