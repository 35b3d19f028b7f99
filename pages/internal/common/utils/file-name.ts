import { cutText } from '#contract/cut-text.ts';
/** A name that every system takes for a file. */
export function sanitizeFilename(filename: string, fallbackname: string): string {
  const name = filename
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is replaced.
    .replace(/[<>:"/\\|?*\x00-\x1f]/g, '_')
    .replace(/^\.+/, '')
    .replace(/^(con|prn|aux|nul|com\d|lpt\d)$/i, '_$&')
    .trim();
  return cutText(name || fallbackname, 255);
}
