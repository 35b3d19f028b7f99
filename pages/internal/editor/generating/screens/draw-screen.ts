import { fetchWebFamilies } from '#common/fonts/web-fonts.ts';
import { shell } from '#common/shell.ts';
import { htmlEncode } from '#common/utils/escaping.ts';
import type { PaintObject } from '#contract/paint-object.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_WireframeLite_ID } from '../../components/sections/designs/QZ_WireframeLite_ID.ts';
import type { Frame } from '../../components/sections/Frame.ts';
import type { CompactComponent, CompactLayout } from '../../model/compact-form.ts';
import type { ComponentBuilder, Envelope } from '../AIToolsController.ts';
import { drawLayout } from '../draw-layout.ts';
import { fillFrame, heldBy } from '../fill-frame.ts';
import { placeFreely } from '../place-freely.ts';
import { componentsOf } from './components-of.ts';
import { inTurn } from './in-turn.ts';
import { keepPictures } from './keep-pictures.ts';
import { reusePictures } from './reuse-pictures.ts';

/** The width of a screen where nobody says it, in pixels. */
const widths: Readonly<Record<string, number>> = { mobile: 390, tablet: 820, desktop: 1280 };

/** Makes components of a screen that was measured, or that comes as HTML. Each can be edited by itself; all are one group. */
export const drawScreen: ComponentBuilder = async ({ editor }, gdata, page) => {
  const found = await componentsIn(editor, gdata, widthOf(gdata));
  if (found.length === 0) return [];
  const c = reusePictures(found, gdata.data?.reference as CompactLayout | undefined);
  const frame = page.getComponentByCID(String(gdata.data?.frame ?? '')) as Frame | null;
  return frame ? fillFrame(editor, page, { frame, layout: { c }, title: '' }) : placeFreely(editor, page, { c });
};

/** Draws a screen into a wireframe frame: the one that asked for it, one beside its sibling, or one that stands by itself. */
export const drawWireframe: ComponentBuilder = async (tools, gdata, page) => {
  const { editor } = tools;
  const { data = {} } = gdata;
  if (data.generatedui !== undefined) return drawLayout(tools, gdata, page);
  const width = widthOf(gdata);
  // One that was measured elsewhere says itself whether its width is that of a device.
  const isPinned = gdata.paintObjects === undefined || viewportOf(gdata) > 0;
  // Screens that arrive together go in one after the other.
  return inTurn(async () => {
    const named = (cid: unknown) => page.getComponentByCID(String(cid ?? '')) as QZ_WireframeLite_ID | null;
    const [frame, sibling] = [named(data.frame), named(data.beside)];
    const found = await componentsIn(editor, gdata, width);
    if (found.length === 0 || (data.frame && !frame)) return [];
    const reference = sibling?.generatedContent as CompactLayout | undefined;
    // In a frame everything can be taken by itself, and the ground needs no edge.
    const [ground, ...rest] = reusePictures(found, reference).map(({ g: _, ...component }) => component);
    const c = [{ ...ground, bw: [0] } as CompactComponent, ...rest];
    return fillFrame(editor, page, {
      frame,
      kind: 'QZ_WireframeLite_ID',
      ...(isPinned && { width }),
      layout: { c },
      beside: sibling ?? undefined,
      title: htmlEncode(String(data.wireframeTitle ?? '')),
      goes: frame ? heldBy(frame, data) : [],
    });
  });
};

const viewportOf = ({ viewportWidth, data }: Envelope): number => Number(viewportWidth ?? data?.viewportWidth) || 0;
const widthOf = (gdata: Envelope): number => viewportOf(gdata) || (widths[String(gdata.apptype ?? 'desktop')] ?? 1280);

async function componentsIn(editor: EditorController, gdata: Envelope, width: number): Promise<CompactComponent[]> {
  const { data = {}, isSketchy } = gdata;
  const measured: readonly PaintObject[] =
    gdata.paintObjects ?? JSON.parse(await shell.htmlToPaintObjectsJson(String(data.html ?? ''), width));
  if (!Array.isArray(measured) || measured.length === 0) return [];
  const objects = await keepPictures(editor, data.includeImages === false ? measured.flatMap(withoutPicture) : measured);
  const hasIcons = objects.some(({ container }) => container.type === 'icon');
  const artwork = hasIcons && (await editor.use('artworkController'));
  // A screen does without icons that cannot be had.
  const icons = (artwork && (await artwork.packs.list('icons', 'default').catch(() => []))) || [];
  const families = await fetchWebFamilies().catch(() => []);
  const webFonts = new Set(families.map(({ family }) => family));
  const wantsHand = /\b(sketchy|hand-?drawn|rough)\b/i.test(String(data.userPrompt ?? data.prompt ?? ''));
  return componentsOf(objects, { isSketchy: isSketchy === true || wantsHand || editor.isSketchy, icons, webFonts });
}

/** The place of a picture stays, and says what belongs there. An icon goes. */
function withoutPicture({ src: _, originalSrc: __, svg, container, ...object }: PaintObject): PaintObject[] {
  const { naturalSize: ___, styles, ...rest } = container;
  if (svg && rest.bounds.width < 48) return [];
  const backgroundImage = styles.backgroundImage?.filter(({ url }) => !url) ?? [];
  return [{ ...object, container: { ...rest, ...(svg && { type: 'img' }), styles: { ...styles, backgroundImage } } }];
}
