/*
 * Turns clips of captured web pages into wireframe components on a page of the board. For each
 * clip the captured paint is read and its fonts are loaded, then it becomes a screen whose
 * pictures are either stored or left out; a new component is filled with that screen, and the
 * clip's note follows. The picture helpers change the nodes of the screen in place, so they have
 * to run before it is handed to the component.
 */
import { lastingAddress } from '#common/media/picture-address.ts';
import type { Clip } from '#contract/clips.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { addFilled } from '../../generating/add-component.ts';
import { loadAITools } from '../../generating/load-ai-tools.ts';
import { loadPageFonts } from '../../powerups/wireframe/captured/fonts.ts';
import { fromPaint } from '../../powerups/wireframe/captured/from-paint.ts';
import type { QZ_Wireframe_ID } from '../../powerups/wireframe/QZ_Wireframe_ID.ts';
import { bringEach } from './bring-each.ts';
import { bringNote } from './bring-note.ts';
import { ClipPictures } from './ClipPictures.ts';
import { readClippedPaint } from './read-clips.ts';
import type { ClipsForPage } from './targets.ts';

/** Brings in pages as wireframes on the board, in their own looks or in outlines. */
export function bringWireframes({ editor, page, clips, source, images, pictures }: ClipsForPage, isHifi: boolean): Promise<Clip[]> {
  return bringEach(clips, async (clip) => {
    const objects = await readClippedPaint(clip, source);
    await loadPageFonts(objects);
    const screen = fromPaint(objects, { address: clip.url, title: clip.label });
    if (images) await storePictures(pictures, screen.nodes);
    else leaveOutPictures(screen.nodes);
    const wireframe = (await editor.newComponent('QZ_Wireframe_ID')) as QZ_Wireframe_ID | null;
    // Checked after the awaits above, since there may be no component or the user may no longer be
    // editing by now.
    if (!wireframe || !editor.EDITOR) return false;
    // The outline copy is shallow: it replaces theme, mode and accent but shares its nodes with
    // `screen`, so what was done to the pictures above holds for either look.
    const looks = isHifi ? screen : { ...screen, theme: 'outline', mode: 'light' as const, accent: '' };
    await addFilled(await loadAITools(editor), page, wireframe, () => wireframe.useTemplate({ page: looks }, true));
    await bringNote({ editor, page }, clip);
    return true;
  });
}

/** Small drawings stay within the document. */
const isSmallDrawing = ({ w, h, props }: WireframeNode) =>
  w <= 64 && h <= 64 && String(props?.src).startsWith('data:image/svg') && String(props?.src).length <= 60_000;

/** One that cannot be copied keeps the address that it has on the page. What came within the page has none. */
async function storePictures(pictures: ClipPictures, nodes: readonly WireframeNode[]): Promise<void> {
  const shown = nodes.filter((node) => ClipPictures.isForeign(node.props?.src) && !isSmallDrawing(node));
  const stored = await pictures.copy(shown.map(({ props }) => String(props?.src)));
  for (const { props = {} } of shown) {
    // Looked up by address, so nodes that show the same picture all get the one stored image.
    const image = stored.get(String(props.src));
    if (image) props.src = lastingAddress(image.id);
    else if (String(props.src).startsWith('data:')) delete props.src;
  }
}

function leaveOutPictures(nodes: readonly WireframeNode[]): void {
  // A 24 by 24 SVG drawing given as data stays; the same one at 65 wide loses its `src`.
  for (const node of nodes) if (node.props?.src && !isSmallDrawing(node)) delete node.props.src;
}
