/** The name, or the nearest one that this system takes for a file. */
export function possibleName(name: string, system: string = process.platform): string {
  if (system !== 'win32') return name;
  return (
    name
      // What follows a colon would vanish in a stream of the file.
      // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is replaced.
      .replace(/[<>:"/\\|?*\x00-\x1f]/g, '_')
      // Windows cuts them off.
      .replace(/[. ]+$/, '')
      // Windows keeps these names for devices, with any ending.
      .replace(/^(?:con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i, '_$&')
  );
}
