import type { Point } from '../../../common/utils/geometry.ts';
import { guidGenerator } from '../../../common/utils/ids.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { rootGroupOf } from '../../components/sections/holding.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import { isGroup, isPresent, type Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { readCopy, writeCopy } from '../../model/saved/copy-document.ts';
import { OneStep } from '../../model/undo/OneStep.ts';
import { aiTools } from '../ai-tools.ts';
import { pack } from '../board/pack.ts';
import { roomFor } from '../place-freely.ts';
import { askFor, type Wanted } from './ask-for.ts';
import { whenSettled } from './settle.ts';
import { gap, margin, watchSizes } from './watch-sizes.ts';

export interface Batch {
  readonly title: string;
  readonly items: readonly Wanted[];
  readonly signal: AbortSignal;
  /** What stands beside them, such as a logo. */
  readonly extra?: readonly QZ_Component[];
  /** So many are made, or have failed. */
  told?(done: number): void;
}

export interface Made {
  /** Around all, where there is more than one. */
  readonly section: QZ_Component | null;
  /** For each item what came of it; nothing where it failed. */
  readonly items: readonly (QZ_Component | undefined)[];
  readonly problems: readonly string[];
}

/**
 * Has several things written, and puts them packed into one section: one undo step, and one change for co-editors. They are drawn and find
 * their sizes on a page that nobody sees.
 */
export async function makeTogether(editor: EditorController, { title, items, signal, extra = [], told }: Batch): Promise<Made> {
  const { page } = editor;
  if (!page || !editor.EDITOR) return { section: null, items: [], problems: [] };
  const tools = await aiTools(editor);
  const draft = Object.assign(new QZ_Page(), { eid: guidGenerator(), loaded: true, isDraft: true });
  const holder = Object.assign(document.createElement('div'), { className: 'editor-draft', ariaHidden: 'true', inert: true });
  const problems: string[] = [];
  tools._multiBoardMode = true;
  try {
    editor.canvas.area.append(holder);
    holder.append(draft.element);
    let done = 0;
    const make = async (item: Wanted): Promise<readonly Owner[]> => {
      try {
        const envelope = await askFor(item, signal);
        signal.throwIfAborted();
        const components = await tools.showResults(envelope, draft);
        if (components.length === 0) problems.push(`${item.title} could not be made.`);
        return [...new Set(components.map((component) => rootGroupOf(component) ?? component))];
      } catch (error) {
        signal.throwIfAborted();
        problems.push(`${item.title}: ${(error as Error).message}`);
        return [];
      } finally {
        told?.(++done);
      }
    };
    const made = await Promise.all(items.map(make));
    if (made.some((piece) => piece.length > 0)) QZ_ChangeManager.edit(extra, (component) => draft.addComponent(component), { page: draft });
    await whenSettled(draft.childComponents.data, signal);
    signal.throwIfAborted();
    const pieces = [...extra.map((component) => [component]), ...made].filter(([first]) => first && isPresent(first));
    if (pieces.length === 0) return { section: null, items: made.map(() => undefined), problems };
    const { places, ...size } = pack(pieces.map(boxOf), gap);
    const move = (piece: readonly Owner[], to: Point) => {
      const { x, y } = boxOf(piece);
      const all = draft.groupManager.componentsOf(draft.frames?.withContents(piece) ?? piece);
      const members = [...new Set([...all, ...draft.connections.between(all)])];
      for (const member of members) member.moveBy(to.x - x, to.y - y);
    };
    QZ_ChangeManager.edit(pieces.entries(), ([index, piece]) => move(piece, places[index] as Point), { page: draft });
    const all = [...new Set(draft.childComponents.data.map((component) => rootGroupOf(component) ?? component))];
    const copy = await readCopy(writeCopy(all, draft));
    const section = await editor.newComponent('QZ_Section');
    const room = await roomFor(editor, page);
    if (!copy || !section || !editor.EDITOR || !page.loaded) return { section: null, items: [], problems };
    const heading = section.getFrameLabelOffset?.() ?? 0;
    const step = new OneStep();
    const before = new Set(page.childComponents.data);
    const place = () => {
      Object.assign(section, { text: title, esize: { width: size.width + 2 * margin, height: size.height + 2 * margin + heading } });
      const { x, y } = room(section.width, section.height);
      section.moveBy(x - section.x, y - section.y);
      page.addComponent(section);
      if (page.frames) page.place(section, page.frames.levelFor(section));
      copy.addTo(page, { dx: x + margin, dy: y + heading + margin });
    };
    step.add(page.undo, () => QZ_ChangeManager.edit([null], place, { page }));
    // What is copied keeps its order.
    const added = page.childComponents.data.filter((component) => !before.has(component) && component !== section);
    const placed = new Map(draft.childComponents.data.map((component, index) => [component, added[index]]));
    const rootOf = ([first]: readonly Owner[]) => placed.get((first && isGroup(first) ? first.components[0] : first) as QZ_Component);
    editor.addFonts(page);
    editor.resizePage();
    tools.noteImportedComp(section);
    void editor.saveProject();
    const roots = made.map(rootOf);
    watchSizes(
      editor,
      page,
      section,
      roots.flatMap((root) => root ?? []),
      step,
    );
    return { section, items: roots, problems };
  } finally {
    tools._multiBoardMode = false;
    holder.remove();
    draft.remove();
  }
}

const boxOf = (piece: readonly Owner[]) => boxAround(piece.map(outerBox));
