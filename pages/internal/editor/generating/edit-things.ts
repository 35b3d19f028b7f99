import type { WorkStep } from '#contract/ai/board-work.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { hasItems } from '../components/base/items.ts';
import { getRefactoredText } from '../components/base/layers.ts';
import { areaOf, isFrame } from '../components/sections/holding.ts';
import { growAround } from '../components/sections/make-room.ts';
import { outerBox } from '../model/box-around.ts';
import type { CompactComponent } from '../model/compact-form.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { markedOn, withMarks } from '../model/riding.ts';
import { membersOf } from './board/arrange.ts';
import { isDesign, nameIn } from './board/scan.ts';
import { toldTexts } from './board/whole.ts';
import { changeTexts } from './changing.ts';
import { loadAITools } from './load-ai-tools.ts';
import { restack, withLink } from './order-and-links.ts';
import { editByAI } from './own-edits.ts';
import { placeBeside, placeIn } from './place-beside.ts';
import { extentOf, roomFor } from './place-freely.ts';
import { prepareLayout } from './place-layout.ts';
import { croppedToBox } from './screens/reuse-pictures.ts';
import { withShapeColors } from './shape-colors.ts';
import { watchChanges } from './what-stayed.ts';
import { keepRows } from './words/keep-rows.ts';
import { reword } from './words/looks.ts';
import { isRich } from './words/rich.ts';

type EditStep = Extract<WorkStep, { do: 'edit' }>;

interface Edited {
  readonly made: readonly QZ_Component[];
  /** What has not become as it was decided. */
  readonly problems: readonly string[];
}

/** Changes single things, removes some and adds others. What people have written meanwhile stays. */
export async function editThings(editor: EditorController, page: QZ_Page, given: EditStep): Promise<Edited> {
  /** The pages to which something was to lead that others have deleted. */
  const missing = new Set<string>();
  const all = (given.c as readonly CompactComponent[]).map((record) => {
    const component = record.t ? null : page.getComponentByCID(record.id ?? '');
    return withLink(withShapeColors(asKept(record, page), component), component, missing);
  });
  const c = all.filter(({ t }) => t);
  const [change, add, room] = await Promise.all([
    prepareLayout(editor, { c: all.filter(({ t }) => !t) }),
    prepareLayout(editor, { c }),
    roomFor(editor, page),
  ]);
  let made: readonly QZ_Component[] = [];
  let crowded: readonly QZ_Component[] = [];
  const remove = () => {
    const removed = new Set(given.removed.flatMap((cid) => page.getComponentByCID(cid) ?? []));
    for (const component of withMarks(removed, markedOn(page))) {
      page.removeComponent(component.eid);
      page.connections.removeLoose(component);
    }
  };
  // What is new may come to something that then goes.
  const removesLast = given.removed.includes(given.place?.cid ?? '');
  const work = () => {
    if (!removesLast) remove();
    const known = new Map(all.flatMap(({ id = '' }) => page.getComponentByCID(id) ?? []).map((component) => [component.cid, component]));
    const placed = all.flatMap(({ id = '', x, y }) => (x === undefined && y === undefined ? [] : (known.get(id) ?? [])));
    const bringContents = contentsOf(page, new Set(placed));
    let write = (): void => {
      change({ page, known, at: { x: 0, y: 0 } });
    };
    for (const component of known.values()) {
      const [texts, writeAll] = [toldTexts.get(component), write];
      if (texts) write = () => changeTexts(component, texts, writeAll);
    }
    const written = all.flatMap(({ id = '', text, x, w }) => (text === undefined || x !== undefined || w !== undefined ? [] : id));
    const former = new Map(written.flatMap((id) => known.get(id) ?? []).map((component) => [component, outerBox(component)]));
    write();
    crowded = keepRows(former);
    bringContents();
    for (const [cid, component] of known) restack(page, component, all.find(({ id }) => id === cid)?.layer);
    if (c.length > 0) {
      const shapes = c.filter(({ from, to }) => !(from && to));
      const extent = extentOf({ c: shapes });
      const { x, y } = given.isFree && shapes.length > 0 ? room(extent.width, extent.height) : extent;
      made = add({ page, at: { x: x - extent.x, y: y - extent.y } });
      if (made.length === c.length) for (const [index, component] of made.entries()) restack(page, component, c[index]?.layer);
      for (const component of made) if (isRich(component)) component.text = reword('', getRefactoredText(component.text));
    }
    hold(page, [...placed, ...made]);
  };
  const stayed = watchChanges(page, all);
  editByAI([null], work, { page });
  if (page === editor.page) editor.followWriting();
  editor.addFonts(page);
  editor.resizePage();
  const [first] = made;
  if (first) (await loadAITools(editor)).noteImportedComp(first);
  const problems = [
    ...Array.from(missing, (name) => `There is no page “${name}” any more.`),
    ...stayed(),
    ...crowded.map((component) => `“${nameIn(component)}” is too long for its row, and touches what stands behind it.`),
  ];
  try {
    if (given.place) placeBeside(page, made, given.place);
  } catch (error) {
    problems.push((error as Error).message);
  }
  if (removesLast) editByAI([null], remove, { page });
  return { made, problems };
}

/** Some kinds keep their words without markup, and others have an item in each line. A picture that comes fills its box. */
function asKept(record: CompactComponent, page: QZ_Page): CompactComponent {
  const { t, id = '', text, oes } = record;
  const component = t ? null : page.getComponentByCID(id);
  if (component && oes) {
    const { cr } = croppedToBox({ t: component.NAME, x: 0, y: 0, w: component.width, h: component.height, oes });
    return { ...record, ...(cr !== undefined && { cr }) };
  }
  if (!component || typeof text !== 'string') return record;
  if (component.plainText) return { ...record, [component.plainText]: getRefactoredText(text) };
  if (isRich(component))
    return { ...record, text: reword(toldTexts.get(component)?.get('text') ?? component.text, getRefactoredText(text)) };
  return hasItems(component) ? { ...record, text: text.replaceAll('<br>', '\n') } : record;
}

/** What lies in a frame that is put elsewhere goes with it, as by hand, unless it is placed itself. Call the answer once the frames are there. */
function contentsOf(page: QZ_Page, placed: ReadonlySet<QZ_Component>): () => void {
  const frames = [...placed].filter(isFrame).sort((one, other) => areaOf(other) - areaOf(one));
  const before = new Map(frames.map((frame) => [frame, outerBox(frame)]));
  // Of frames in each other the innermost counts.
  const holders = new Map(frames.flatMap((frame) => membersOf(page, frame).map((component) => [component, frame] as const)));
  return () => {
    for (const [component, frame] of holders) {
      if (placed.has(component)) continue;
      const [old, now] = [before.get(frame) ?? frame, outerBox(frame)];
      // A frame that is made larger at its left or its top leaves all where it lies.
      const way = (from: 'x' | 'y', length: 'width' | 'height') =>
        now[length] !== old[length] && Math.abs(now[from] + now[length] - old[from] - old[length]) < 1 ? 0 : now[from] - old[from];
      const [dx, dy] = [way('x', 'width'), way('y', 'height')];
      if (dx || dy) component.moveBy(dx, dy);
    }
  };
}

/** A full frame grows with what comes over its edge, and its neighbours make way. Those that are a screen or a picture have their size. */
function hold(page: QZ_Page, coming: readonly QZ_Component[]): void {
  for (const component of coming) {
    if (component.CONNECTOR) continue;
    const box = outerBox(component);
    const begins = [
      { x: box.x + box.width / 2, y: box.y - near },
      { x: box.x - near, y: box.y + box.height / 2 },
    ];
    const frame = begins.flatMap((point) => page.frames?.at(point) ?? []).find((each) => each !== component);
    if (!frame || isDesign(frame) || areaOf(frame) <= areaOf(box)) continue;
    if (box.x + box.width <= frame.x + frame.width && box.y + box.height <= frame.y + frame.height) continue;
    if (frame.stackType !== 'none') {
      const { x, y } = placeIn(frame, box, [component]);
      component.moveBy(x - box.x, y - box.y);
      continue;
    }
    // It comes only then: a neighbour that makes way would take it along.
    const inside = frame.contents.filter((each) => each !== component);
    component.moveBy(-1e6, 0);
    growAround(page, frame, inside, [box]);
    component.moveBy(1e6, 0);
  }
}

/** How far from the edge of a frame something still goes on a column or a row in it, in pixels. */
const near = 5;
