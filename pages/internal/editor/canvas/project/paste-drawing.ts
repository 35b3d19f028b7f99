import type { Box, Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { isRecord, parsedJSON } from '#contract/plain-data.ts';
import { decodeDocument, encodeDocument } from '#contract/powerups/document.ts';
import { boxAround } from '#stage/boxes.ts';
import { clipTags } from '#stage/clip-tags.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { TITLEBAR } from '../../powerups/base/TitleBar.ts';
import { leastSide } from '../../powerups/wireframe/layout/frame-size.ts';
import type { EditorController } from '../EditorController.ts';
import { roomForPaste } from '../edit/paste-place.ts';

type Kind = keyof typeof clipTags;
type Fill = (copies: Readonly<Record<string, unknown>>, component: QZ_Component) => void;

/** The distance around the things of a new screen or page, in pixels. */
const margin = 24;

const fillers: Readonly<Record<Kind, Fill>> = {
  QZ_Wireframe_ID: ({ nodes }, component) => useTemplate(component, 'nodes', nodes, { device: 'none' }),
  QZ_Design_ID: ({ els }, component) => useTemplate(component, 'els', els, {}),
  QZ_FloorPlan_ID: (copies, component) => Reflect.apply(Reflect.get(component, 'change'), component, ['paste', { copies }]),
};

/** Things that were copied in a drawing come to the page in a drawing of their own. False for any other text. */
export async function pasteDrawing(editor: EditorController, text: string, place: Readonly<Point>): Promise<boolean> {
  const kind = (Object.keys(clipTags) as Kind[]).find((each) => text.startsWith(clipTags[each]));
  if (!kind) return false;
  const { page } = editor;
  const given = parsedJSON(text.slice(clipTags[kind].length));
  const copies = isRecord(given) && decodeDocument(await editor.editManager.takeOver(encodeDocument(given)));
  const component = isRecord(copies) ? await editor.newComponent(kind) : null;
  const findRoom = await roomForPaste(editor);
  if (!page || !component || !isRecord(copies) || !editor.isEditing || editor.page !== page) {
    if (!isRecord(copies)) display_ActionIndicator('Nothing to paste');
    return true;
  }
  const add = () => {
    page.addComponent(component);
    fillers[kind](copies, component);
    const { width, height } = component;
    const corner = findRoom({ x: place.x - width / 2, y: place.y - height / 2, width, height }, [component]);
    const { x, y } = editor.keepOnPage(corner);
    component.moveBy(Math.round(x - component.x), Math.round(y - component.y));
  };
  QZ_ChangeManager.edit([component], add, { page });
  editor.addFont(component);
  editor.resizePage();
  editor.selectItems([component]);
  return true;
}

interface Thing {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

/** A page that is as large as the things on it. */
function useTemplate(component: QZ_Component, list: 'nodes' | 'els', given: unknown, more: object): void {
  const things = (Array.isArray(given) ? given : []).filter(isRecord) as unknown as Thing[];
  const { x, y, width, height }: Box = boxAround(things.map(({ x, y, w, h }) => ({ x, y, width: w, height: h })));
  const moved = things.map((thing) => ({ ...thing, x: thing.x - x + margin, y: thing.y - y + margin }));
  // A smaller screen would grow to that once it is drawn, and push away what lies beneath.
  const least = list === 'nodes' ? leastSide : 0;
  const [w, h] = [width, height].map((side) => Math.max(least, Math.ceil(side) + 2 * margin)) as [number, number];
  const page = { ...more, w, h, [list]: moved };
  // A design shows its pages at half their size.
  if (list === 'els') component.esize = { width: page.w / 2, height: page.h / 2 + TITLEBAR };
  Reflect.apply(Reflect.get(component, 'useTemplate'), component, [{ page }, true]);
}
