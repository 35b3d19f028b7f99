import { findProgram } from './browser.mjs';
import { step } from './progress.mjs';
import { installSystemPackages } from './system-packages.mjs';

/** The programs that only tests need, each with the Debian package that has it. */
const tools = {
  'dbus-daemon': 'dbus-daemon',
  'dbus-send': 'dbus-bin',
  ffprobe: 'ffmpeg',
  'gnome-keyring-daemon': 'gnome-keyring',
  makensis: 'nsis',
  icalendar: 'python3-icalendar',
  pdftoppm: 'poppler-utils',
  pdftotext: 'poppler-utils',
  pngcheck: 'pngcheck',
  qpdf: 'qpdf',
  'rsvg-convert': 'librsvg2-bin',
  unzip: 'unzip',
  zbarimg: 'zbar-tools',
};

/** Installs those that this machine lacks. Where it cannot, it says so, and the other tests still run. */
export async function installTestTools() {
  const missing = [...new Set(Object.entries(tools).flatMap(([program, name]) => (findProgram([program]) ? [] : [name])))];
  if (missing.length === 0) return;
  const advise = (/** @type {string} */ command) => `Some tests need programs that are not here. On Debian: "${command}".`;
  try {
    await step('Installing the tools of the tests', () => installSystemPackages(missing, advise));
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
  }
}
