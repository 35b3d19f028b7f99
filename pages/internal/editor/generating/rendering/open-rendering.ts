/*
 * Opens the dialog in which a picture is rendered from a component's snapshot, and puts the
 * accepted picture on the page as a new component. The page is read before the dialog opens and
 * passed on to the placing, since the component may be gone by then.
 */
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Renderable } from '../../components/base/rendering.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { addBeside } from './add-beside.ts';
import { RenderDialog } from './RenderDialog.ts';
import { takeSnapshot } from './take-snapshot.ts';

/** Lets the user have a finished picture made of a component, which can be put beside it. */
export async function openRendering(editor: EditorController, component: Renderable, models: readonly string[]): Promise<void> {
  const { onPage: page } = component;
  const place = (picture: Rendered) => putBeside(editor, component, page, picture);
  const retake = (showLabels: boolean) => takeSnapshot(editor, component, showLabels);
  // The snapshot goes in as a promise that is not awaited, so the dialog itself handles both the
  // wait and a failure.
  await new RenderDialog({ component, models, snapshot: retake(component.lastRenderOpts?.showLabels === true), retake, place }).open();
}

interface Rendered {
  readonly imageID: string;
  readonly width: number;
  readonly height: number;
}

/** Puts a rendered picture beside its component, not counting the title above that. */
export async function putBeside(
  editor: EditorController,
  component: Renderable,
  before: QZ_Page | null,
  { imageID, width, height }: Rendered,
): Promise<void> {
  const shown = component.getClipRect();
  // A size of 0 falls back to the shown one, side by side.
  const natural = { width: width || shown.width, height: height || shown.height };
  // The picture takes the component's width and keeps its own proportions: 600 × 300 beside a
  // width of 300 becomes 300 × 150.
  const esize = { width: Math.round(shown.width), height: Math.round((shown.width * natural.height) / natural.width) };
  const values = { imageID, esize, originalEsize: natural, text: '' };
  const box = { ...shown, x: component.x, width: component.width };
  if (await addBeside(editor, 'QZ_ImageComp', values, { component, before, box })) return;
  if (!editor.EDITOR) display_ActionIndicator('You can only look at this project now. The picture is in its library.', 6000);
}
