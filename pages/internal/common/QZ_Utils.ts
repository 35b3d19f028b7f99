import * as addresses from './utils/addresses.ts';
import * as colours from './utils/colours.ts';
import * as cookies from './utils/cookies.ts';
import * as coordinates from './utils/coordinates.ts';
import * as escaping from './utils/escaping.ts';
import * as geometry from './utils/geometry.ts';
import * as ids from './utils/ids.ts';
import * as lists from './utils/lists.ts';
import * as sanitise from './utils/sanitise.ts';
import * as text from './utils/text.ts';

/** The page-wide utilities under the system's names. New code imports the functions from their topics in `utils/`. */
export const QZ_Utils = {
  ...addresses,
  ...colours,
  ...cookies,
  ...coordinates,
  ...escaping,
  ...geometry,
  ...ids,
  ...lists,
  ...sanitise,
  ...text,
};
