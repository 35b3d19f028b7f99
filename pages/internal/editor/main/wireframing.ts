/*
 * Puts the wireframing editor together from a controller class, a window class and a list of
 * features, and hands them to `defineEditor` in one call. Both classes are passed as they are,
 * without an instance being made here, and the features meet only as entries of one array. The
 * imports are static, so the feature modules have loaded before that call runs, and one that
 * throws while it loads leaves `wireframing` undefined. Some modules supply several features,
 * which are still listed one by one, as with the shapes, icons and illustrations of the artwork
 * module.
 */
import { EditorController } from '../canvas/EditorController.ts';
import { activity } from '../features/activity/feature.ts';
import { agents } from '../features/agents/feature.ts';
import { aiTools } from '../features/ai-tools/feature.ts';
import { icons, illustrations, shapes } from '../features/artwork/feature.ts';
import { assistant } from '../features/assistant/feature.ts';
import { automations } from '../features/automations/feature.ts';
import { chat } from '../features/chat/feature.ts';
import { choices } from '../features/choices/feature.ts';
import { clips } from '../features/clips/feature.ts';
import { codeMode } from '../features/code/feature.ts';
import { colours } from '../features/colours/feature.ts';
import { comments } from '../features/comments/feature.ts';
import { connectors } from '../features/connectors/feature.ts';
import { cursors } from '../features/cursors/feature.ts';
import { documents } from '../features/documents/feature.ts';
import { drawn } from '../features/drawn/feature.ts';
import { exporting } from '../features/export/feature.ts';
import { firstSteps } from '../features/first-steps/feature.ts';
import { focus } from '../features/focus/feature.ts';
import { fonts } from '../features/fonts/feature.ts';
import { grid } from '../features/grid/feature.ts';
import { imageLibrary } from '../features/images/feature.ts';
import { interactions } from '../features/interactions/feature.ts';
import { keyList } from '../features/keys/feature.ts';
import { launcher } from '../features/launcher/feature.ts';
import { layersPanel } from '../features/layers/feature.ts';
import { libraryPanel } from '../features/library-panel/feature.ts';
import { meetings } from '../features/meetings/feature.ts';
import { minimap } from '../features/minimap/feature.ts';
import { notices } from '../features/notices/feature.ts';
import { packs } from '../features/packs/feature.ts';
import { pageSetup } from '../features/page-setup/feature.ts';
import { pages } from '../features/pages/feature.ts';
import { palette } from '../features/palette/feature.ts';
import { pencil } from '../features/pencil/feature.ts';
import { powerups } from '../features/powerups/feature.ts';
import { preview } from '../features/preview/feature.ts';
import { promptExport } from '../features/prompt-export/feature.ts';
import { rename, trash } from '../features/rename/feature.ts';
import { revisions } from '../features/revisions/feature.ts';
import { sidebar, workspaceBar } from '../features/sidebar/feature.ts';
import { skills } from '../features/skills/feature.ts';
import { specs } from '../features/specs/feature.ts';
import { powerupStore, store, templates } from '../features/store/feature.ts';
import { styleGuide } from '../features/style-guide/feature.ts';
import { support } from '../features/support/feature.ts';
import { tables } from '../features/tables/feature.ts';
import { themes } from '../features/themes/feature.ts';
import { web } from '../features/web/feature.ts';
import { workflow } from '../features/workflow/feature.ts';
import { EditorWindow } from '../window/EditorWindow.ts';
import { defineEditor } from './EditorSetup.ts';

/**
 * The imports are sorted by path but the array follows the side rail, so neither order can be
 * taken from the other. `rename` and `trash` come from one module yet stand eight places apart,
 * and `templates`, `store` and `powerupStore` are listed the other way round than they are
 * imported. A new feature needs both an import and an entry at its place in the rail, as an import
 * alone does not hand it to `defineEditor`. Sorting the array by name would change the order that
 * is passed on.
 */
export const wireframing = defineEditor({
  Controller: EditorController,
  Window: EditorWindow,
  features: [
    // In the order of the side rail
    pages,
    palette,
    packs,
    templates,
    store,
    powerupStore,
    powerups,
    imageLibrary,
    web,
    interactions,
    cursors,
    aiTools,
    comments,
    documents,
    specs,
    codeMode,
    preview,
    choices,
    shapes,
    icons,
    illustrations,
    layersPanel,
    themes,
    fonts,
    colours,
    styleGuide,
    revisions,
    activity,
    exporting,
    notices,
    workspaceBar,
    sidebar,
    automations,
    clips,
    meetings,
    assistant,
    skills,
    agents,
    drawn,
    chat,
    minimap,
    focus,
    libraryPanel,
    rename,
    connectors,
    tables,
    pencil,
    launcher,
    pageSetup,
    grid,
    workflow,
    trash,
    promptExport,
    keyList,
    support,
    firstSteps,
  ],
});
