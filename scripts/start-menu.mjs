import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { run } from './progress.mjs';
import { projectKinds } from './project-kinds.mjs';
import { inScript, runWindowsScript } from './windows-script.mjs';
import { withoutConsole } from './without-console.mjs';

const root = join(import.meta.dirname, '..');

/** Puts the application into the start menu of Windows, and has its project files and links open there. */
export async function addToStartMenu() {
  const { APPDATA = '', LOCALAPPDATA = '' } = process.env;
  const folder = join(LOCALAPPDATA, 'Quazel');
  const program = join(folder, 'Quazel.exe');
  // The entry in the start menu has started this process, so it is there.
  if (process.execPath === program) return;
  const start = `"${join(root, 'scripts', 'start.mjs')}"`;
  const types = join(folder, 'file-types.reg');
  const list = `${fileTypes(`"${program}" ${start} "%1"`)}\r\n; Node ${process.version}\r\n`;
  if (existsSync(types) && readFileSync(types, 'utf16le') === list) return;
  mkdirSync(folder, { recursive: true });
  writeFileSync(program, withoutConsole(readFileSync(process.execPath)));
  await writeShortcut(join(APPDATA, 'Microsoft', 'Windows', 'Start Menu', 'Programs'), program, start);
  writeFileSync(types, list, 'utf16le');
  try {
    await run('reg', ['import', types]);
  } catch (error) {
    // The next start tries again.
    rmSync(types);
    throw error;
  }
}

const icon = join(root, 'pages', 'public', 'favicon.ico');

/** A list as Windows imports it. @param {string} command */
function fileTypes(command) {
  const values = [
    ['Quazel.Project', '@', 'Quazel project'],
    ['Quazel.Project\\DefaultIcon', '@', icon],
    ['Quazel.Project\\shell\\open', '"FriendlyAppName"', 'Quazel'],
    ['Quazel.Project\\shell\\open\\command', '@', command],
    ...projectKinds.map((kind) => [`.${kind}`, '@', 'Quazel.Project']),
    ['quazel', '@', 'URL:Quazel'],
    ['quazel', '"URL Protocol"', ''],
    ['quazel\\shell\\open\\command', '@', command],
  ];
  const lines = values.map(([key, name, value]) => `[HKEY_CURRENT_USER\\Software\\Classes\\${key}]\r\n${name}=${JSON.stringify(value)}`);
  return ['\uFEFFWindows Registry Editor Version 5.00', ...lines].join('\r\n\r\n');
}

/** @param {string} menu @param {string} program @param {string} start */
async function writeShortcut(menu, program, start) {
  const file = join(menu, 'Quazel.lnk');
  rmSync(file, { force: true });
  // The usual way to make one loses letters that are not of the system's own language. The other way changes one that is there.
  if (/[^ -~]/.test(file + program + start)) writeFileSync(file, emptyShortcut);
  const script = [
    'var link;',
    'try {',
    `  link = new ActiveXObject('Shell.Application').NameSpace(${inScript(menu)}).ParseName('Quazel.lnk').GetLink;`,
    `  link.Path = ${inScript(program)};`,
    `  link.SetIconLocation(${inScript(icon)}, 0);`,
    '} catch (error) {',
    `  link = new ActiveXObject('WScript.Shell').CreateShortcut(${inScript(file)});`,
    `  link.TargetPath = ${inScript(program)};`,
    `  link.IconLocation = ${inScript(`${icon},0`)};`,
    '}',
    `link.Arguments = ${inScript(start)};`,
    "link.Description = 'Design screens and draw boards together';",
    'link.Save();',
  ];
  if (!(await runWindowsScript(join(program, '..', 'start-menu.js'), script, ['//B']))) throw new Error(`Windows did not make ${file}`);
}

/** A header that names nothing. */
const emptyShortcut = Buffer.alloc(80);
emptyShortcut.write('4c0000000114020000000000c00000000000004680', 'hex');
emptyShortcut.writeUInt8(1, 60);
