import { guidGenerator } from '#common/utils/ids.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { isGroup, isPresent, type Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { rootGroupOf } from '../../model/riding.ts';
import { readCopy, writeCopy } from '../../model/saved/copy-document.ts';
import { OneStep } from '../../model/undo/OneStep.ts';
import { pack } from '../board/pack.ts';
import { loadAITools } from '../load-ai-tools.ts';
import { editByAI } from '../own-edits.ts';
import { placeBeside } from '../place-beside.ts';
import { roomFor } from '../place-freely.ts';
import { askFor, type WantedItem } from './ask-for.ts';
import { whenSettled } from './settle.ts';
import { gap, type MadePiece, packInto, pieceBox, sectionMargin, watchSizes } from './watch-sizes.ts';

export interface Batch {
  readonly title: string;
  readonly items: readonly WantedItem[];
  readonly signal: AbortSignal;
  /** What stands beside them, such as a logo. */
  readonly extra?: readonly QZ_Component[];
  /** The section into which they come. Where that is gone, as without it, they get one of their own. */
  readonly into?: QZ_Component | null;
  /** Tells how many items are made, or have failed. */
  told?(done: number): void;
}

export interface MadeTogether {
  /** The section around all; nothing where nothing was made. */
  readonly section: QZ_Component | null;
  readonly items: readonly QZ_Component[];
  /** Why some are missing. */
  readonly problems: readonly string[];
  /** Those that are. */
  readonly missing: readonly WantedItem[];
  /** Takes all of it back. False where that has happened already. */
  takeBack(): boolean;
}

/**
 * Has several things written, and puts them packed into one section: one undo step, and one change for co-editors. They are drawn and find
 * their sizes on a page that nobody sees.
 */
export async function makeTogether(editor: EditorController, batch: Batch): Promise<MadeTogether> {
  const { page } = editor;
  if (!page || !editor.EDITOR) return { ...nothingMade, problems: [], missing: [] };
  const tools = await loadAITools(editor);
  const draft = Object.assign(new QZ_Page(), { eid: guidGenerator(), loaded: true, isDraft: true });
  const holder = Object.assign(document.createElement('div'), { className: 'editor-draft', ariaHidden: 'true', inert: true });
  const failed = new Map<string, WantedItem[]>();
  tools._multiBoardMode = true;
  try {
    editor.canvas.area.append(holder);
    holder.append(draft.element);
    const pieces = await draw(editor, draft, batch, failed);
    await whenSettled(draft.childComponents.data, batch.signal);
    batch.signal.throwIfAborted();
    // What has failed for one reason is named together.
    const problems = Array.from(failed, ([reason, items]) => `${items.map(({ title }) => title).join(', ')}: ${reason}`);
    const allFailed = [...failed.values()].flat();
    const missing = batch.items.filter((item) => allFailed.includes(item));
    if (pieces.length === 0 || !editor.EDITOR || !page.loaded) return { ...nothingMade, problems, missing };
    const step = new OneStep();
    try {
      return { ...(await place(editor, page, draft, pieces, batch, step)), problems, missing };
    } catch (error) {
      console.error('processMultiBoardResults phase 2 failed:', error);
      forget(page, step);
      return { ...nothingMade, problems: [...problems, 'What the AI has written could not be put onto the page.'], missing: batch.items };
    }
  } finally {
    tools._multiBoardMode = false;
    holder.remove();
    draft.remove();
  }
}

/** Each answer is drawn as soon as it has come. */
async function draw(
  editor: EditorController,
  draft: QZ_Page,
  { items, signal, extra = [], told }: Batch,
  failed: Map<string, WantedItem[]>,
): Promise<MadePiece[]> {
  const tools = await loadAITools(editor);
  let done = 0;
  const fail = (item: WantedItem, reason: string) => failed.set(reason, [...(failed.get(reason) ?? []), item]);
  const make = async (item: WantedItem): Promise<MadePiece> => {
    try {
      const envelope = await askFor(item, signal);
      signal.throwIfAborted();
      const components = await tools.showResults(envelope, draft);
      if (components.length === 0) fail(item, 'There was nothing to draw in the answer.');
      return rootsOf(components);
    } catch (error) {
      signal.throwIfAborted();
      fail(item, (error as Error).message);
      return [];
    } finally {
      told?.(++done);
    }
  };
  const made = (await Promise.all(items.map(make))).filter((piece) => piece.some(isPresent));
  if (made.length === 0) return [];
  QZ_ChangeManager.edit(extra, (component) => draft.addComponent(component), { page: draft });
  return [...extra.map((component) => [component]), ...made];
}

async function place(
  editor: EditorController,
  page: QZ_Page,
  draft: QZ_Page,
  pieces: readonly MadePiece[],
  { title, into }: Batch,
  step: OneStep,
) {
  const known = into?.onPage === page ? into : null;
  const [copy, section, room] = await Promise.all([
    readCopy(writeCopy(rootsOf(draft.childComponents.data), draft)),
    known ?? editor.newComponent('QZ_Section'),
    roomFor(editor, page),
  ]);
  if (!copy || !section) return nothingMade;
  let placed: readonly MadePiece[] = [];
  const addSection = () => {
    const { width, height } = pack(pieces.map(pieceBox), gap);
    const heading = section.getFrameLabelOffset?.() ?? 0;
    Object.assign(section, { text: title, esize: { width: width + 2 * sectionMargin, height: height + 2 * sectionMargin + heading } });
    const { x, y } = room(section.width, section.height);
    section.moveBy(x - section.x, y - section.y);
    page.addComponent(section);
    if (page.frames) page.place(section, page.frames.levelFor(section));
  };
  const add = () => {
    if (!known) addSection();
    const before = new Set(page.childComponents.data);
    // Among what lies in a section already, each finds its place by itself, and is in nobody's way before.
    copy.addTo(page, known ? { dx: -1e6, dy: 0 } : { dx: section.x, dy: section.y });
    // Copies keep their order.
    const added = page.childComponents.data.filter((component) => !before.has(component));
    const copyOf = new Map(draft.childComponents.data.map((component, index) => [component, added[index]]));
    placed = pieces.map((piece) => rootsOf(draft.groupManager.componentsOf(piece).flatMap((component) => copyOf.get(component) ?? [])));
    // Here people can work in them, and what they work with needs room too.
    for (const item of placed.flat()) if (!isGroup(item)) item.followEdit?.(new Set(['text']));
    if (known) for (const piece of placed) placeBeside(page, page.groupManager.componentsOf(piece), { side: 'in', cid: known.cid });
    else packInto(page, section, placed);
  };
  step.add(page.undo, () => editByAI([null], add, { page }));
  editor.addFonts(page);
  editor.resizePage();
  (await loadAITools(editor)).noteImportedComp(section);
  editor.saveUnasked();
  if (!known) watchSizes(editor, page, section, placed, step);
  return {
    section,
    items: placed.flatMap(([first]) => (first && isGroup(first) ? first.components.slice(0, 1) : (first ?? []))),
    takeBack: () => takeBack(page, step),
  };
}

function takeBack(page: QZ_Page, step: OneStep): boolean {
  const made = step.standing(page.undo);
  if (made) QZ_ChangeManager.takeBack(page, [made]);
  return made !== undefined;
}

/** Takes back half of an edit, which no further undo is to bring again. */
function forget(page: QZ_Page, step: OneStep): void {
  const half = step.standing(page.undo);
  const others = page.undo.filter((entry) => entry !== half);
  if (takeBack(page, step)) page.undo.splice(0, page.undo.length, ...others);
}

const nothingMade = { section: null, items: [], takeBack: () => false };

const rootsOf = (components: readonly QZ_Component[]): Owner[] => [
  ...new Set(components.map((component) => rootGroupOf(component) ?? component)),
];
