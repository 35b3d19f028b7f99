import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { TITLEBAR } from '#editor/powerups/base/TitleBar.ts';
import type { Design } from '#editor/powerups/design/Design.ts';
import type { Markup } from '#editor/powerups/design/drawing/markup.ts';
import { makeSvg } from '#editor/powerups/design/files/file-maker.ts';
import { FigmaFrame, type FigmaNode } from './nodes.ts';

/** A design or a video, whose page is a drawing already. */
export const isDrawn = (component: QZ_Component): component is Design =>
  /^QZ_(Design|VideoMaker)_ID$/.test(component.NAME) && (component as Design).page !== undefined;

/** The page that shows, below its title. Only an SVG can hold it. */
export async function drawnPage(design: Design): Promise<FigmaNode | undefined> {
  const { page, x, y, width, height, eid } = design;
  if (!page) return undefined;
  const { svg } = await makeSvg(page, { prefix: eid, hasFonts: false });
  const box = { x, y: y + TITLEBAR, width, height: height - TITLEBAR };
  const drawing = svg.replace(/ width="\d+" height="\d+"/, ` width="${box.width}" height="${box.height}"`) as Markup;
  return { ...FigmaFrame({ name: design.getFrameTitle(), ...box }), drawing };
}
