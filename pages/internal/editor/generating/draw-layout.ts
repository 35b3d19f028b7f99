import type { Frame } from '../components/sections/Frame.ts';
import { compactOf, type Layout } from '../model/compact-form.ts';
import type { Builder } from './AIToolsController.ts';
import { fillFrame, isFilledAnew } from './fill-frame.ts';
import { placeFreely } from './place-freely.ts';

/** Places what comes in the compact form: on the board, in a frame of its own with `container`, or in the frame that asked for it. */
export const drawLayout: Builder = async ({ editor }, { data = {} }, page) => {
  const { generatedui, container, frame: cid } = data;
  const layout: Layout = typeof generatedui === 'string' ? JSON.parse(generatedui) : Object(generatedui);
  if (compactOf(layout).length === 0) return [];
  const frame = page.getComponentByCID(String(cid ?? '')) as Frame | null;
  if (!frame && !container) return placeFreely(editor, page, layout);
  return fillFrame(editor, page, { frame, layout, title: layout.title ?? '', goes: isFilledAnew(frame, data) ? frame.children : [] });
};
