/*
 * Opens a stage on a design by joining three parts: the design that draws and keeps the pages, the
 * scene that handles them, and the tools.
 */
import type { DesignDocument } from '#contract/powerups/design.ts';
import type { Stage } from '#stage/Stage.ts';
import { openStage } from '../stage/open-stage.ts';
import type { Design } from './Design.ts';
import { DesignScene, type PageDrawing } from './DesignScene.ts';
import { DesignTools } from './tools.ts';

/** Lets the user work inside a design. */
export function openDesign(design: Design, tools = new DesignTools(design)): Stage<DesignDocument> {
  // The arrows look up the design's canvas at the time of the call, so a canvas that is replaced
  // later is still found.
  const drawing: PageDrawing = {
    draw: (page, skip) => design.drawPage(page, skip),
    drawSome: (elements) => design.drawSome(elements),
    elementOf: (id) => design.canvas.elementOf(id),
  };
  const scene = new DesignScene(drawing, design.changes);
  // These hooks are set before the stage opens, so the scene has them from the start.
  scene.pasteOther = (data) => tools.paste(data);
  scene.fillSlot = (id) => void design.pictures.pick([id]);
  scene.addText = () => tools.addText();
  scene.press = (event, at, stage, written) => tools.pressBeside(event, at, stage, written);
  return openStage(design as never, scene, tools);
}
