import { debuglog } from 'node:util';

/** Writes what went well, or will be tried again, when `NODE_DEBUG` names the area. */
const logOf =
  (area: string) =>
  (...words: unknown[]): void => {
    if (debuglog(area).enabled) console.log(`[${area}]`, ...words);
  };

export const packLog = logOf('ota');
export const updaterLog = logOf('autoupdate');

export const errorMessage = (error: unknown): string => (error instanceof Error ? error.message : String(error));
