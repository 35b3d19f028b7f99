import { uploadPromptPicture } from '#subjects/assistant/upload-prompt-picture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { drawSheetPicture, pictureFile } from '../../canvas/sheets/draw-sheet.ts';
import { itemsSheet } from '../../canvas/sheets/sheets.ts';
import type { Renderable } from '../../components/base/rendering.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';

/** The longest side of a snapshot, in pixels. A small component is drawn at twice its size. */
const SNAPSHOT_MAX = 1600;

export interface Snapshot {
  /** The address of the picture for this window. */
  readonly shown: string;
  /** The address at which the service finds it. */
  readonly url: string;
  readonly width: number;
  readonly height: number;
}

/** Draws what a component shows now, and sends it to where the AI can see it. */
export async function takeSnapshot(editor: EditorController, component: Renderable, showLabels = false): Promise<Snapshot> {
  const { onPage: page } = component;
  const { projectObj: project } = editor;
  if (!page || !project) throw new Error('The picture could not be made. Close and try again.');
  const file = component.drawSnapshot ? await component.drawSnapshot(showLabels) : await drawComponent(editor, component, page);
  const { width, height } = await createImageBitmap(file).catch(() => {
    throw new Error('The picture could not be loaded. Close and try again.');
  });
  const { imageUrl: url } = await uploadPromptPicture(new File([file], 'snapshot.png', { type: file.type }), project.id, project.company);
  return { shown: URL.createObjectURL(file), url, width, height };
}

async function drawComponent(editor: EditorController, component: Renderable, page: QZ_Page): Promise<Blob> {
  const area = component.getClipRect();
  const scale = Math.min(SNAPSHOT_MAX / Math.max(area.width, area.height), 2);
  const items = page.frames?.withContents([component]) ?? [component];
  return pictureFile(await drawSheetPicture(editor, { ...itemsSheet(items, page), area, background: '#ffffff' }, scale));
}
