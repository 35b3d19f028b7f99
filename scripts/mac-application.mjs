import { chmodSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { shellScript, write } from './desktop-entry.mjs';

const root = join(import.meta.dirname, '..');

/** Puts the application among those of a user of macOS, from where it can be dragged into the Dock. */
export function addToApplications(home = homedir()) {
  const contents = join(home, 'Applications', 'Quazel.app', 'Contents');
  const program = join(contents, 'MacOS', 'Quazel');
  if (write(program, shellScript([process.execPath, join(root, 'scripts', 'start.mjs')]))) chmodSync(program, 0o755);
  write(join(contents, 'Info.plist'), description);
  write(join(contents, 'Resources', 'quazel.icns'), icon(readFileSync(join(root, 'extension', 'icon.png'))));
}

/** It has no place of its own in the Dock while it runs: its windows are the browser's. */
const description = `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0"><dict>
  <key>CFBundleIdentifier</key><string>quazel.checkout</string>
  <key>CFBundleName</key><string>Quazel</string>
  <key>CFBundlePackageType</key><string>APPL</string>
  <key>CFBundleExecutable</key><string>Quazel</string>
  <key>CFBundleIconFile</key><string>quazel</string>
  <key>LSUIElement</key><true/>
</dict></plist>
`;

/** A picture of 128 pixels, in the container that macOS wants. @param {Buffer} picture */
function icon(picture) {
  const headers = Buffer.from('icns....ic07....');
  headers.writeUInt32BE(picture.length + 16, 4);
  headers.writeUInt32BE(picture.length + 8, 12);
  return Buffer.concat([headers, picture]);
}
