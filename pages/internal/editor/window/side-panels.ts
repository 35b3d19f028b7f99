import type { IconName } from '../../common/icons.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { pagesPanel } from '../features/pages/panel.ts';
import { palettePanel } from '../features/palette/panel.ts';

/** One panel of the side rail. */
export interface SidePanel {
  /** The id of its button: `openNavBarContent('qzNavElementBtn')` opens it. */
  readonly id: string;
  readonly title: string;
  readonly icon: IconName;
  /** Only for those who edit. */
  readonly isForEditors?: boolean;
  /** Small buttons beside the title. */
  readonly tools?: (editor: EditorController) => unknown;
  /** Drawn whenever the window is; a long list answers an element that it keeps up to date itself. */
  readonly content: (editor: EditorController) => unknown;
}

/** From top to bottom. Each panel is a file of its own. */
export const sidePanels: readonly SidePanel[] = [pagesPanel, palettePanel];
