/*
 * Builds a scene that draws and finds elements through the design and its canvas, and opens a
 * stage from it together with the tools.
 */
import type { DesignDocument } from '../../../../../../contract/powerups/design.ts';
import type { Stage } from '../../../../stage/Stage.ts';
import { openStage } from '../stage/open-stage.ts';
import type { Design } from './Design.ts';
import { DesignScene } from './DesignScene.ts';
import { DesignTools } from './tools.ts';

/** Lets the user work inside a design. */
export function openDesign(design: Design, tools = new DesignTools(design)): Stage<DesignDocument> {
  const { canvas } = design;
  const scene = new DesignScene({
    draw: (page, skip) => design.drawPage(page, skip),
    drawSome: (elements) => canvas.drawSome(elements),
    elementOf: (id) => canvas.elementOf(id),
  });
  // Pasted data given to this hook becomes text or pictures on the page through the tools.
  scene.pasteOther = (data) => tools.paste(data);
  return openStage(design as never, scene, tools);
}
