import type { Frame } from '../components/sections/Frame.ts';
import { type CompactLayout, compactOf } from '../model/compact-form.ts';
import type { ComponentBuilder } from './AIToolsController.ts';
import { changeFrame, isPart } from './change-frame.ts';
import { fillFrame, heldBy, isFilledAnew } from './fill-frame.ts';
import { placeFreely } from './place-freely.ts';
import { croppedToBox } from './screens/reuse-pictures.ts';

/** What a new layout of each type goes into. */
const frames: Readonly<Record<string, string>> = {
  gendesigner2: 'QZ_DesignFrame_ID',
  genmoodboard: 'QZ_MoodFrame_ID',
  genwhiteboard: 'QZ_WhiteboardFrame_ID',
};

/** Places what comes in the compact form: on the board, in a frame of its own with `container`, or in the frame that asked for it. */
export const drawLayout: ComponentBuilder = async ({ editor }, { aitype, data = {} }, page) => {
  const { generatedui, container, frame: cid } = data;
  const given: CompactLayout = typeof generatedui === 'string' ? JSON.parse(generatedui) : Object(generatedui);
  const { components: _, ...rest } = given;
  const layout = { ...rest, c: compactOf(given).map(croppedToBox) };
  const frame = page.getComponentByCID(String(cid ?? '')) as Frame | null;
  if (frame && isPart(layout)) return changeFrame(editor, page, frame, layout);
  if (compactOf(layout).length === 0) return [];
  if (!frame && !container) return placeFreely(editor, page, layout);
  const goes = isFilledAnew(frame, data) ? heldBy(frame, data) : [];
  return fillFrame(editor, page, { frame, kind: frames[aitype], layout, title: layout.title ?? '', goes });
};
