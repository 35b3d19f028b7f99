/*
 * Works out device, size, place and stored record of a new prototype from the chosen frames,
 * creates it through the editor and starts the generation at once. The order matters: generate
 * finds the frames through the record that is already stored.
 */
import { requireAI } from '#common/utils/ai.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { DEVICES, deviceFromFrames } from '#contract/powerups/prototype.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { outerBox } from '#editor/model/box-around.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { freeSpotBeside } from '../../components/sections/designs/free-spot.ts';
import { TITLEBAR } from '../base/TitleBar.ts';
import type { QZ_PrototypeLite_ID } from './QZ_PrototypeLite_ID.ts';

/** Puts a prototype beside the last of these frames, for the device that they are drawn for, and has it made of them. */
export async function makePrototype(editor: EditorController, frames: readonly QZ_Component[], prompt: string): Promise<void> {
  const last = frames.at(-1);
  if (!last || !requireAI()) return;
  const deviceType = deviceFromFrames(frames)?.type ?? 'mobile';
  // The height of the device is for the screen alone, so the title bar comes on top of it.
  const esize = { width: DEVICES[deviceType].w, height: DEVICES[deviceType].h + TITLEBAR };
  const { x, y } = freeSpotBeside(outerBox(last), esize, (editor.page?.childComponents.data ?? []).map(outerBox));
  // Only the cids are stored, in the order of the frames, so their content is read later.
  const prototypeData = encodeDocument({ deviceType, frameRefs: frames.map(({ cid }) => cid) });
  const made = await editor.invokeComponent('QZ_PrototypeLite_ID', 'new', x, y, { values: { prototypeData, deviceType, esize } });
  // Without a component there is nothing to scroll to or to generate.
  if (!made) return;
  editor.scrollToComponent(made);
  await (made as QZ_PrototypeLite_ID).generate(prompt || 'Make these wireframes clickable');
}
