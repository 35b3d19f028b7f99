import { nothing } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { openPanelByKey } from '#editor/canvas/view/side-panels.ts';
import { aiTools } from '#editor/features/ai-tools/feature.ts';
import { shapes } from '#editor/features/artwork/feature.ts';
import { exporting } from '#editor/features/export/feature.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { layersPanel } from '#editor/features/layers/feature.ts';
import { pageSetup } from '#editor/features/page-setup/feature.ts';
import { pages } from '#editor/features/pages/feature.ts';
import { powerups } from '#editor/features/powerups/feature.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';

// Features of the wireframing editor, as a board offers them.

/** The artwork libraries of a board, which open from the pill instead of a side panel. */
export const artwork: Feature = { ...shapes, panel: undefined };

export const boardPages: Feature = { ...fromMenu(pages), parts: { barLeft: pagesButton } };
/** The page setup of a board, which opens from the panel of the pages. */
export const boardPageSetup: Feature = { ...pageSetup, menus: {} };
export const boardLayers = fromMenu(layersPanel);
export const boardPowerups: Feature = { ...fromMenu(powerups), parts: { ...powerups.parts, barLeft: powerupsButton } };

/** The AI tools of a board: what can be made of a component stays in its menu. To create with AI, a board has a box of its own. */
export const boardAITools: Feature = { ...fromMenu(aiTools), commands: [], menus: { ...aiTools.menus, ...fromMenu(aiTools).menus } };

/** Ctrl+E is the way back to editing. */
export const boardExport: Feature = { ...exporting, commands: exporting.commands?.map((command) => ({ ...command, keys: [] })) ?? [] };

/** A board shows its rail only while a panel is open, and its pill has the number keys. */
function fromMenu(feature: Feature): Feature {
  if (!feature.panel) return feature;
  const { key, ...panel } = feature.panel;
  const { id, title: label, icon, isOffered = () => true } = panel;
  const project = (editor: EditorController) => [isOffered(editor) && { label, icon, run: () => openPanelByKey(editor, id) }];
  return { ...feature, panel, menus: { project } };
}

const hasMenu = ({ EDITOR }: EditorController) => EDITOR && !qz_main.READMODE;

/** A viewer has no menu from which to reach the other pages. */
function pagesButton(editor: EditorController): unknown {
  if (hasMenu(editor) || !editor.projectObj || editor.sidebarShow || QZ_PagePool.getPages().size() < 2) return nothing;
  return toolButton('Pages', 'files', () => editor.openNavBar('qzNavPagesBtn'));
}

function powerupsButton(editor: EditorController): unknown {
  const { id = '', title = '', isOffered } = powerups.panel ?? {};
  if (hasMenu(editor) || !editor.projectObj || editor.sidebarShow || !isOffered?.(editor)) return nothing;
  return toolButton(title, 'plug', () => editor.openNavBar(id));
}
