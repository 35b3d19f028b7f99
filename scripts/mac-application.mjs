import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { shellScript, write } from './desktop-entry.mjs';
import { run } from './progress.mjs';
import { projectKinds } from './project-kinds.mjs';

const root = join(import.meta.dirname, '..');

/** Puts the application among those of a user of macOS, from where it can be dragged into the Dock, and has its project files and links open there. */
export async function addToApplications(home = homedir()) {
  const bundle = join(home, 'Applications', 'Quazel.app');
  const resources = join(bundle, 'Contents', 'Resources');
  const program = join(resources, 'start');
  const start = shellScript([process.execPath, join(root, 'scripts', 'start.mjs')]);
  if (existsSync(program) && readFileSync(program, 'utf8') === start) return;
  rmSync(bundle, { recursive: true, force: true });
  mkdirSync(dirname(bundle), { recursive: true });
  try {
    await run('osacompile', ['-o', bundle, ...opener.split('\n').flatMap((line) => ['-e', line])]);
    write(program, start);
    chmodSync(program, 0o755);
    write(join(resources, 'quazel.icns'), icon(readFileSync(join(root, 'extension', 'icon.png'))));
    // The icons that the bundle comes with would win.
    rmSync(join(resources, 'Assets.car'), { force: true });
    for (const change of description) await run('plutil', ['-replace', ...change, join(bundle, 'Contents', 'Info.plist')]);
    await run('codesign', ['--force', '--sign', '-', bundle]);
    // Otherwise files may open there only after the system has found the application by itself.
    await run(register, ['-f', bundle]).catch(() => {});
  } catch (error) {
    // The next start tries again.
    rmSync(bundle, { recursive: true, force: true });
    throw error;
  }
}

const register = '/System/Library/Frameworks/CoreServices.framework/Frameworks/LaunchServices.framework/Support/lsregister';

/** The system tells which files and links to open by events, which a shell script does not hear. */
const opener = `on run
  startQuazel("")
end run
on open theFiles
  set theWords to ""
  repeat with theFile in theFiles
    set theWords to theWords & space & quoted form of (POSIX path of theFile)
  end repeat
  startQuazel(theWords)
end open
on open location theLink
  startQuazel(space & quoted form of theLink)
end open location
on startQuazel(theWords)
  set theProgram to (POSIX path of (path to me)) & "Contents/Resources/start"
  do shell script (quoted form of theProgram) & theWords & " > /dev/null 2>&1 &"
end startQuazel`;

const description = [
  ['CFBundleIdentifier', '-string', 'quazel.checkout'],
  ['CFBundleIconFile', '-string', 'quazel'],
  [
    'CFBundleDocumentTypes',
    '-json',
    JSON.stringify([{ CFBundleTypeName: 'Quazel project', CFBundleTypeRole: 'Editor', CFBundleTypeExtensions: projectKinds }]),
  ],
  ['CFBundleURLTypes', '-json', JSON.stringify([{ CFBundleURLName: 'Quazel', CFBundleURLSchemes: ['quazel'] }])],
  // The system asks in the name of what has started the browser, and ends a program that gives no reason.
  ['NSCameraUsageDescription', '-string', 'For meetings.'],
  ['NSMicrophoneUsageDescription', '-string', 'For meetings and spoken comments.'],
  // Hides the program from the Dock: it ends at once, and the windows are the browser's. Installed as a web app they would have a place
  // there, but so would an entry that opens the pages without the application, and keeps the profile from it.
  ['LSUIElement', '-bool', 'true'],
];

/** A picture of 128 pixels, in the container that macOS wants. @param {Buffer} picture */
function icon(picture) {
  const headers = Buffer.from('icns....ic07....');
  headers.writeUInt32BE(picture.length + 16, 4);
  headers.writeUInt32BE(picture.length + 8, 12);
  return Buffer.concat([headers, picture]);
}
