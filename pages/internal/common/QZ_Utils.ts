import * as colours from './utils/colours.ts';
import * as escaping from './utils/escaping.ts';
import * as ids from './utils/ids.ts';

/** The page-wide utilities under the system's names. New code imports the functions from their topics in `utils/`. */
export const QZ_Utils = { ...colours, ...escaping, ...ids };
