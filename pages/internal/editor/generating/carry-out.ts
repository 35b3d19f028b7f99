import type { WorkStep } from '#contract/ai/board-work.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { hasItems } from '../components/base/items.ts';
import { getRefactoredText } from '../components/base/layers.ts';
import type { CompactComponent } from '../model/compact-form.ts';
import { isLocked } from '../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_MetaUndo } from '../model/undo/QZ_MetaUndo.ts';
import { nameIn } from './board/scan.ts';
import { toldTexts } from './board/whole.ts';
import { changeTexts } from './changing.ts';
import { fillComponent } from './fill-component.ts';
import { loadAITools } from './load-ai-tools.ts';
import { editByAI, isByAI } from './own-edits.ts';
import { extentOf, roomFor } from './place-freely.ts';
import { prepareLayout } from './place-layout.ts';
import { queries } from './queries.ts';
import { croppedToBox } from './screens/reuse-pictures.ts';

type Step<Do extends WorkStep['do']> = Extract<WorkStep, { do: Do }>;

/** The outcome of showing new things. */
export interface Shown {
  readonly made: readonly QZ_Component[];
  readonly titles?: readonly string[];
  readonly problems: readonly string[];
}

interface Work extends Shown {
  /** Whether there is something to take back. */
  readonly isDone: boolean;
  /** What is gone, and from where. */
  readonly removed: readonly { readonly cid: string; readonly name: string }[];
  /** Takes all of it back, whatever people have done since. False where that has happened already. */
  takeBack(): boolean;
}

/** Does on the open page what a model has decided. One undo takes all of it back, and nothing that people have done meanwhile. */
export async function carryOut(
  editor: EditorController,
  steps: readonly WorkStep[],
  signal: AbortSignal,
  show: (things: readonly Step<'show'>[], page: QZ_Page) => Promise<Shown>,
): Promise<Work> {
  const { page } = editor;
  if (!page) return { made: [], problems: [], removed: [], isDone: false, takeBack: () => false };
  const before = new Set(page.undo);
  const made: QZ_Component[] = [];
  const problems: string[] = [];
  const removed: { cid: string; name: string }[] = [];
  const things = steps.filter((step) => step.do === 'show');
  const attempt = async (work: () => Promise<Shown>) => {
    signal.throwIfAborted();
    const shown = await work().catch((error: Error): Shown => ({ made: [], problems: [error.message] }));
    made.push(...shown.made);
    problems.push(...shown.problems);
    return shown;
  };
  let staying = 0;
  for (const given of steps) {
    if (given.do === 'show') continue;
    const step = withoutLocked(page, given);
    staying += cidsIn(given).length - cidsIn(step).length;
    const going = removedBy(step, page);
    const { problems } = await attempt(async () => ({ made: await take(editor, page, step), problems: [] }));
    if (problems.length === 0) removed.push(...going);
  }
  // Single things have no title.
  const untitled = made.map(() => '');
  const { titles = [] } = things.length > 0 ? await attempt(() => show(things, page)) : {};
  const isUnchanged = page.undo.every((step) => before.has(step)) && made.length + problems.length + staying === 0;
  if (isUnchanged) problems.push('What it names is that way already, or cannot be changed like this.');
  if (staying > 0) problems.push(`${staying === 1 ? '1 thing is' : `${staying} things are`} locked or in use, and left as before.`);
  const done = () => page.undo.filter((step) => !before.has(step) && isByAI(step));
  const [first, other] = done();
  let undo = first;
  if (other) {
    undo = new QZ_MetaUndo(done());
    page.undo.splice(0, page.undo.length, ...page.undo.filter((step) => before.has(step) || !isByAI(step)), undo);
  }
  editor.saveUnasked();
  const takeBack = () => {
    if (!undo || !page.undo.includes(undo)) return false;
    QZ_ChangeManager.takeBack(page, [undo]);
    return true;
  };
  return { made, titles: [...untitled, ...titles], problems, removed, isDone: undo !== undefined || made.length > 0, takeBack };
}

/** The things that a step changes by itself. */
const cidsIn = (step: WorkStep): readonly string[] =>
  step.do === 'edit' ? [...step.removed, ...(step.c as CompactComponent[]).flatMap(({ t, id = '' }) => (t ? [] : id))] : [];

/** Whole things, and lines of those that stay. */
function removedBy(step: WorkStep, page: QZ_Page): readonly { readonly cid: string; readonly name: string }[] {
  if (step.do === 'fill') return step.removed.map((name) => ({ cid: step.cid, name }));
  if (step.do !== 'edit') return [];
  return step.removed.flatMap((cid) => {
    const component = page.getComponentByCID(cid);
    return component ? { cid, name: nameIn(component) } : [];
  });
}

/** What is locked, or held by somebody else, stays as it is. */
function withoutLocked(page: QZ_Page, step: WorkStep): WorkStep {
  if (step.do !== 'edit') return step;
  const held = new Set([...(qz_main.rtc?.lockedComponents.values() ?? [])].flat());
  const isFree = (cid = '') => {
    const component = page.getComponentByCID(cid);
    return !component || (!isLocked(component) && !held.has(cid));
  };
  const c = (step.c as CompactComponent[]).filter(({ t, id }) => t || isFree(id));
  return { ...step, c, removed: step.removed.filter(isFree) };
}

/** Answers what is new. */
async function take(editor: EditorController, page: QZ_Page, step: WorkStep): Promise<readonly QZ_Component[]> {
  if (step.do === 'edit') return edit(editor, page, step);
  if (step.do === 'arrange') {
    const { ok, problem } = await queries.arrange(editor, { groups: step.groups });
    if (!ok) throw new Error(typeof problem === 'string' ? problem : 'Nothing was moved.');
    return [];
  }
  if (step.do === 'show') return [];
  const component = page.getComponentByCID(step.cid);
  if (!component) throw new Error('What was to change is no longer here.');
  if (component.SECTION) {
    await (await loadAITools(editor)).showResults({ aitype: 'genflow', data: { ...step.data, frame: step.cid, isChange: true } }, page);
    return [];
  }
  const answer: AIAnswer = { cmd: '', reqid: '', data: { ...step.data, modify: true } };
  await fillComponent(editor, component, page, answer, toldTexts.get(component));
  return [];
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
  return hasItems(component) ? { ...record, text: text.replaceAll('<br>', '\n') } : record;
}

/** Changes single things, removes some and adds others. What people have written meanwhile stays. */
async function edit(editor: EditorController, page: QZ_Page, given: Step<'edit'>): Promise<readonly QZ_Component[]> {
  const all = (given.c as readonly CompactComponent[]).map((record) => asKept(record, page));
  const c = all.filter(({ t }) => t);
  const [change, add, room] = await Promise.all([
    prepareLayout(editor, { c: all.filter(({ t }) => !t) }),
    prepareLayout(editor, { c }),
    roomFor(editor, page),
  ]);
  let made: readonly QZ_Component[] = [];
  const work = () => {
    for (const cid of given.removed) {
      const component = page.getComponentByCID(cid);
      if (!component) continue;
      page.removeComponent(component.eid);
      page.connections.removeLoose(component);
    }
    const known = new Map(all.flatMap(({ id = '' }) => page.getComponentByCID(id) ?? []).map((component) => [component.cid, component]));
    let write = (): void => {
      change({ page, known, at: { x: 0, y: 0 } });
    };
    for (const component of known.values()) {
      const [texts, writeAll] = [toldTexts.get(component), write];
      if (texts) write = () => changeTexts(component, texts, writeAll);
    }
    write();
    if (c.length === 0) return;
    const shapes = c.filter(({ from, to }) => !(from && to));
    const extent = extentOf({ c: shapes });
    const { x, y } = given.isFree && shapes.length > 0 ? room(extent.width, extent.height) : extent;
    made = add({ page, at: { x: x - extent.x, y: y - extent.y } });
  };
  editByAI([null], work, { page });
  editor.addFonts(page);
  editor.resizePage();
  const [first] = made;
  if (first) (await loadAITools(editor)).noteImportedComp(first);
  return made.filter(({ CONNECTOR }) => !CONNECTOR).slice(0, 1);
}
