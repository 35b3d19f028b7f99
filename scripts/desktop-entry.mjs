import { chmodSync, copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { findBrowser, findProgram, windowClass } from './browser.mjs';
import { run } from './progress.mjs';
import { projectKinds } from './project-kinds.mjs';

const root = join(import.meta.dirname, '..');

/** Brings the command that boards tell whoever brings an agent to start in a terminal. Written anew when the clone or its Node has moved. */
export function addCommand() {
  const command = join(homedir(), '.local', 'bin', 'quazel-bridge');
  if (write(command, shellScript([process.execPath, join(root, 'scripts', 'bridge.mjs')]))) chmodSync(command, 0o755);
}

/** Puts the application into the menu of a Linux desktop, and has its project files and links open there. */
export async function addToDesktop() {
  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
  const [applications, types] = [join(data, 'applications'), join(data, 'mime')];
  const program = [process.execPath, join(root, 'scripts', 'start.mjs')].map(quote).join(' ');
  const isNew = [
    write(join(applications, 'quazel.desktop'), entry(program)),
    write(join(types, 'packages', 'quazel.xml'), fileType),
  ].includes(true);
  if (!isNew) return;
  const icon = join(data, 'icons', 'hicolor', '128x128', 'apps', 'quazel.png');
  mkdirSync(dirname(icon), { recursive: true });
  copyFileSync(join(root, 'extension', 'icon.png'), icon);
  const updates = { 'update-mime-database': types, 'update-desktop-database': applications };
  for (const [name, folder] of Object.entries(updates)) if (findProgram([name])) await run(name, [folder]);
}

/** Starts this program with what it is given. @param {string[]} program */
export const shellScript = (program) => `#!/bin/sh
exec ${program.map((path) => `'${path.replaceAll("'", `'\\''`)}'`).join(' ')} "$@"
`;

/** @param {string} program */
const entry = (program) => `[Desktop Entry]
Type=Application
Name=Quazel
Comment=Design screens and draw boards together
Exec=${program} %U
Icon=quazel
StartupWMClass=${windowClass(findBrowser())}
Categories=Graphics;
MimeType=application/x-quazel;x-scheme-handler/quazel;
`;

const fileType = `<?xml version="1.0" encoding="UTF-8"?>
<mime-info xmlns="http://www.freedesktop.org/standards/shared-mime-info">
  <mime-type type="application/x-quazel">
    <comment>Quazel project</comment>
    <icon name="quazel"/>
${projectKinds.map((extension) => `    <glob pattern="*.${extension}"/>`).join('\n')}
  </mime-type>
</mime-info>
`;

/** Quotes a path as desktop entries want it: for its own reader, and for the one of the command. @param {string} path */
const quote = (path) =>
  `"${path
    .replace(/["`$\\]/g, '\\$&')
    .replaceAll('\\', '\\\\')
    .replaceAll('%', '%%')}"`;

/** True when the file was another one. @param {string} path @param {string | Buffer} content */
export function write(path, content) {
  if (existsSync(path) && readFileSync(path).equals(Buffer.from(content))) return false;
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
  return true;
}
