// In which texts are written that have no font of their own: letters that come later would change under the reader's eyes.
import '@fontsource/source-sans-pro/400.css';
import { bringKinds } from '../components/base/kinds.ts';
import * as drawing from '../components/lines/QZ_Draw.ts';
import * as note from '../components/notes/QZ_Note2.ts';
import * as connector from '../components/paths/QZ_ConnectorPath.ts';
import * as picture from '../components/pictures/QZ_ImageComp.ts';
import * as section from '../components/sections/QZ_Section.ts';
import * as rectangle from '../components/shapes/QZ_Rectangle2.ts';
import * as text from '../components/shapes/QZ_Text.ts';
import * as table from '../powerups/boardtable/QZ_BoardTable_ID.ts';
import * as kanban from '../powerups/kanban/QZ_Kanban_ID.ts';

/** The build runs this file right before an editor's own: most boards have nothing else, and then show with the window's first frame. */
bringKinds({
  QZ_BoardTable_ID: table,
  QZ_ConnectorPath: connector,
  QZ_Draw: drawing,
  QZ_ImageComp: picture,
  QZ_Kanban_ID: kanban,
  QZ_Note2: note,
  QZ_Rectangle2: rectangle,
  QZ_Section: section,
  QZ_Text: text,
});
