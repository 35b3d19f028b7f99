import * as addresses from './utils/addresses.ts';
import * as ai from './utils/ai.ts';
import * as canvasLayout from './utils/canvas-layout.ts';
import * as clipboard from './utils/clipboard.ts';
import * as colours from './utils/colours.ts';
import * as content from './utils/content.ts';
import * as cookies from './utils/cookies.ts';
import * as coordinates from './utils/coordinates.ts';
import * as escaping from './utils/escaping.ts';
import * as geometry from './utils/geometry.ts';
import * as ids from './utils/ids.ts';
import * as lists from './utils/lists.ts';
import * as loading from './utils/loading.ts';
import * as notices from './utils/notices.ts';
import * as platform from './utils/platform.ts';
import * as sanitise from './utils/sanitise.ts';
import * as text from './utils/text.ts';

/**
 * The page-wide utilities under the system's names, for the frames that a page hosts: `parent.QZ_Utils`. What opens such a frame imports this file.
 * Code of the page itself imports the functions from their topics in `utils/`.
 */
export const QZ_Utils = {
  ...addresses,
  ...ai,
  ...canvasLayout,
  ...clipboard,
  ...colours,
  ...content,
  ...cookies,
  ...coordinates,
  ...escaping,
  ...geometry,
  ...ids,
  ...lists,
  ...loading,
  ...notices,
  ...platform,
  ...sanitise,
  ...text,
};

declare global {
  interface Window {
    QZ_Utils: typeof QZ_Utils;
  }
}

window.QZ_Utils = QZ_Utils;
