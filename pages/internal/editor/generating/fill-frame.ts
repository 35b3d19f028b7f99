import type { Box } from '#common/utils/geometry.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { QZ_DesignFrame_ID } from '../components/sections/designs/QZ_DesignFrame_ID.ts';
import type { Frame } from '../components/sections/Frame.ts';
import { makeRoom, moveWithContents, type RoomAxis } from '../components/sections/make-room.ts';
import { boxAround, outerBox } from '../model/box-around.ts';
import { type CompactLayout, compactOf } from '../model/compact-form.ts';
import { isLocked } from '../model/PropertyStore.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { rootGroupOf } from '../model/riding.ts';
import { loadAITools } from './load-ai-tools.ts';
import { editByAI } from './own-edits.ts';
import { extentOf, roomFor } from './place-freely.ts';
import { prepareLayout } from './place-layout.ts';

interface Filling {
  /** Null for a new one, of this kind. */
  readonly frame: Frame | null;
  readonly kind?: string | undefined;
  /** A new one goes to the right of this one, in its size. */
  readonly beside?: QZ_DesignFrame_ID | undefined;
  /** The width of a frame that does not follow its content. */
  readonly width?: number;
  readonly layout: CompactLayout;
  readonly title: string;
  /** What lies in it already, by the ids of the layout. */
  readonly known?: ReadonlyMap<string, QZ_Component>;
  /** What goes unless the layout names it. */
  readonly goes?: readonly QZ_Component[];
  finish?(frame: Frame): void;
}

/**
 * Whether the AI may replace the content of a frame. On a section it adds to what people have put there, unless it was asked for a change.
 */
export const isFilledAnew = (frame: Frame | null, { isChange }: { readonly isChange?: unknown }): frame is Frame =>
  frame !== null && (frame.NAME !== 'QZ_Section' || isChange === true);

/** The components in a frame that it held when the AI was asked: what people have put into it since then is not the AI's. */
export const heldBy = ({ contents }: Frame, { held }: { readonly held?: unknown }): QZ_Component[] =>
  Array.isArray(held) ? contents.filter(({ cid }) => held.includes(cid)) : contents;

/**
 * Puts a layout into a frame, as one undo step; what stays lies above it. The frame fits itself to it, though a section only grows, and
 * its neighbours make room. A new frame goes where there is room. Answers the frame.
 */
export async function fillFrame(editor: EditorController, page: QZ_Page, filling: Filling): Promise<readonly QZ_Component[]> {
  const { layout, title, known, goes = [], finish, kind = qz_main.IDEAMODE ? 'QZ_Section' : 'QZ_DiagramFrame' } = filling;
  const [place, room] = await Promise.all([prepareLayout(editor, layout), roomFor(editor, page)]);
  const added = filling.frame ?? ((await editor.newComponent(kind)) as Frame | null);
  if (!added || !editor.EDITOR || (filling.frame && !added.onPage)) return [];
  const { contentMargin: margin } = added;
  const extent = extentOf(layout);
  const shapes = extentOf({ c: compactOf(layout).filter(({ from, to }) => !(from && to)) });
  const fill = () => {
    const stays = new Set(compactOf(layout).map(({ id }) => known?.get(id ?? '')));
    for (const component of goes) {
      if (stays.has(component) || !component.onPage) continue;
      page.removeComponent(component.eid);
      page.connections.removeLoose(component);
    }
    const gone = new Set([...goes, ...(known?.values() ?? [])]);
    const staying = added.children.filter((each) => !gone.has(each));
    const isSection = filling.frame?.NAME === 'QZ_Section';
    const changed = isSection ? added.children.filter((each) => gone.has(each)) : [];
    // On a section a changed diagram stays where it is, among what people have put there.
    const old = changed.length > 0 ? boxAround(changed) : undefined;
    const aside = old ? whatMakesRoom(staying, old, shapes) : [];
    const [right, down] = ['x', 'y'].map((axis) => aside.find((each) => each.axis === axis)?.distance ?? 0) as [number, number];
    const above = old
      ? Math.max(added.headingHeight, old.y - added.y - margin + extent.y - shapes.y)
      : Math.max(added.headingHeight, ...staying.map(({ y, height }) => y + height - added.y));
    const left = old ? Math.max(0, old.x - added.x - margin + extent.x - shapes.x) : 0;
    const least = isSection ? { width: added.esize.width + right, height: added.esize.height + down } : { width: 0, height: 0 };
    const size = {
      width: filling.width ?? Math.ceil(Math.max(least.width, extent.width + 2 * margin + left)),
      height: Math.ceil(Math.max(least.height, extent.height + 2 * margin + above)),
    };
    if (!added.onPage) {
      const { x, y } = filling.beside?.freeSpotBeside(size) ?? room(size.width, size.height);
      Object.assign(added, { esize: size });
      added.moveBy(x - added.x, y - added.y);
      page.addComponent(added);
      if (page.frames) page.place(added, page.frames.levelFor(added));
    }
    if ('_pinnedFrameWidth' in added) Object.assign(added, { _pinnedFrameWidth: filling.width ?? 0 });
    makeRoom(page, added, size);
    added.esize = size;
    for (const { axis, items, distance } of aside) moveWithContents(page, items, axis, distance);
    const { text } = added as Frame & { text?: string };
    const isNamed = isSection && text !== '' && text !== Reflect.get(added.defaults, 'text');
    if (title && !isNamed) Object.assign(added, { text: title });
    const placed = place({ page, known, at: { x: added.x + left + margin - extent.x, y: added.y + above + margin - extent.y } });
    // A stack would pull a diagram apart.
    const pieces = new Set(placed.filter(({ CONNECTOR }) => !CONNECTOR).map((each) => rootGroupOf(each) ?? each));
    if (added.stackType !== 'none' && pieces.size > 1 && placed.some(({ CONNECTOR }) => CONNECTOR)) page.groupManager.join(pieces);
    finish?.(added);
  };
  editByAI([added], fill, { page });
  const { cid, x, y, width, height } = added;
  const resized = { type: 'resizeComponent', cid, transform: { x, y, width, height }, resized: true, repeats: true } as const;
  if (filling.frame) qz_main.rtc?.changeSync(resized, page);
  editor.addFonts(page);
  editor.resizePage();
  if (!filling.frame) (await loadAITools(editor)).noteImportedComp(added);
  editor.saveUnasked();
  return [added];
}

/** What lies to the right of something or below it, and how far it goes as that grows. */
function whatMakesRoom(
  items: readonly QZ_Component[],
  before: Box,
  after: Pick<Box, 'width' | 'height'>,
): { axis: RoomAxis; items: QZ_Component[]; distance: number }[] {
  return [['x', 'width'] as const, ['y', 'height'] as const].flatMap(([axis, length]) => {
    const beyond = items.filter((item) => !isLocked(item) && outerBox(item)[axis] >= before[axis] + before[length]);
    const distance = Math.ceil(after[length] - before[length]);
    return beyond.length > 0 && distance > 0 ? [{ axis, items: beyond, distance }] : [];
  });
}
