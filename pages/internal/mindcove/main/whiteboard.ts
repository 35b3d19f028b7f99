import { activity } from '#editor/features/activity/feature.ts';
import { agents } from '#editor/features/agents/feature.ts';
import { automations } from '#editor/features/automations/feature.ts';
import { chat } from '#editor/features/chat/feature.ts';
import { choices } from '#editor/features/choices/feature.ts';
import { clips } from '#editor/features/clips/feature.ts';
import { colours } from '#editor/features/colours/feature.ts';
import { connectors } from '#editor/features/connectors/feature.ts';
import { cursors } from '#editor/features/cursors/feature.ts';
import { drawn } from '#editor/features/drawn/feature.ts';
import { focus } from '#editor/features/focus/feature.ts';
import { fonts } from '#editor/features/fonts/feature.ts';
import { keyList } from '#editor/features/keys/feature.ts';
import { libraryPanel } from '#editor/features/library-panel/feature.ts';
import { meetings } from '#editor/features/meetings/feature.ts';
import { minimap } from '#editor/features/minimap/feature.ts';
import { notices } from '#editor/features/notices/feature.ts';
import { packs } from '#editor/features/packs/feature.ts';
import { rename, trash } from '#editor/features/rename/feature.ts';
import { revisions } from '#editor/features/revisions/feature.ts';
import { sidebar, workspaceBar } from '#editor/features/sidebar/feature.ts';
import { powerupStore } from '#editor/features/store/feature.ts';
import { tables } from '#editor/features/tables/feature.ts';
import { themes } from '#editor/features/themes/feature.ts';
import { web } from '#editor/features/web/feature.ts';
import { defineEditor } from '#editor/main/EditorSetup.ts';
import { BoardController } from '../canvas/BoardController.ts';
import { aiBox } from '../features/ai-box/feature.ts';
import { appearance } from '../features/appearance/feature.ts';
import { artifacts } from '../features/artifacts/feature.ts';
import { boardAssistant } from '../features/assistant/feature.ts';
import { autopilot } from '../features/autopilot/feature.ts';
import { brandKits } from '../features/brand-kits/feature.ts';
import { connectedApps } from '../features/connected-apps/feature.ts';
import { files } from '../features/files/feature.ts';
import { boardLibrary } from '../features/library/feature.ts';
import { ownAgent } from '../features/own-agent/feature.ts';
import { personas } from '../features/personas/feature.ts';
import { pins } from '../features/pins/feature.ts';
import { links, play } from '../features/presenting/feature.ts';
import { search } from '../features/search/feature.ts';
import { boardSkills } from '../features/skills/feature.ts';
import { starter } from '../features/starter/feature.ts';
import { boardStore, boardTemplates } from '../features/templates/feature.ts';
import { timer } from '../features/timer/feature.ts';
import { tools } from '../features/tools/feature.ts';
import { boardPencil } from '../features/tools/pencil.ts';
import { BoardWindow } from '../window/BoardWindow.ts';
import { artwork, boardAITools, boardExport, boardLayers, boardPageSetup, boardPages, boardPowerups } from './shared-features.ts';

export const whiteboard = defineEditor({
  Controller: BoardController,
  Window: BoardWindow,
  features: [
    rename,
    // In the order of the tool pill
    tools,
    boardTemplates,
    boardPencil,
    pins,
    appearance,
    boardPageSetup,
    boardPages,
    boardLibrary,
    packs,
    files,
    web,
    connectors,
    artwork,
    tables,
    themes,
    fonts,
    colours,
    boardLayers,
    revisions,
    activity,
    boardStore,
    powerupStore,
    boardPowerups,
    boardExport,
    notices,
    workspaceBar,
    sidebar,
    automations,
    clips,
    meetings,
    personas,
    artifacts,
    // Before the assistant, which takes what the board begins with
    ownAgent,
    connectedApps,
    boardAssistant,
    autopilot,
    boardSkills,
    brandKits,
    agents,
    drawn,
    boardAITools,
    chat,
    timer,
    cursors,
    aiBox,
    minimap,
    search,
    play,
    links,
    keyList,
    choices,
    focus,
    libraryPanel,
    trash,
    starter,
  ],
});
