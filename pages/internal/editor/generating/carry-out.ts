import type { WorkStep } from '#contract/ai/board-work.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { QZ_MetaUndo } from '../model/undo/QZ_MetaUndo.ts';
import { nameIn } from './board/scan.ts';
import { toldTexts } from './board/whole.ts';
import { copyThings } from './copy-things.ts';
import { editThings } from './edit-things.ts';
import { fillComponent } from './fill-component.ts';
import { type Change, LeftOut } from './left-out.ts';
import { loadAITools } from './load-ai-tools.ts';
import { leadsTo } from './order-and-links.ts';
import { editByAI, isByAI, markByAI } from './own-edits.ts';
import { queries } from './queries.ts';
import { disorderIn, goneIn, lackIn, newcomersIn } from './what-stayed.ts';

type Step<Do extends WorkStep['do']> = Extract<WorkStep, { do: Do }>;

/** The outcome of showing new things. */
export interface Shown {
  readonly made: readonly QZ_Component[];
  readonly titles?: readonly string[];
  readonly problems: readonly string[];
  /** Takes back what was done beyond this page, such as new pages. False where nothing of it stands any more. */
  takeBackElsewhere?(): Promise<boolean>;
}

interface Work extends Shown {
  /** What has come of the steps. */
  readonly carried: readonly WorkStep[];
  /** Whether there is something to take back. */
  readonly isDone: boolean;
  /** What is gone, and from where. */
  readonly removed: readonly { readonly cid: string; readonly name: string }[];
  /** Takes all of it back, whatever people have done since. False where that has happened already. */
  takeBack(): boolean;
}

/** Does on a page what a model has decided. One undo takes all of it back, and nothing that people have done meanwhile. */
export async function carryOut(
  editor: EditorController,
  page: QZ_Page,
  steps: readonly WorkStep[],
  signal: AbortSignal,
  show: (things: readonly Step<'show'>[], page: QZ_Page) => Promise<Shown>,
): Promise<Work> {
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
  const leftOut = new LeftOut(page);
  const carried: WorkStep[] = [];
  /** Notes a step that has changed something. */
  const follow = async (step: WorkStep, work: () => Promise<Shown>) => {
    const last = page.undo.at(-1);
    const shown = await attempt(work);
    if (page.undo.at(-1) !== last) carried.push(step.do === 'arrange' ? leftOut.withoutHeld(step) : step);
    return shown;
  };
  const change = async (given: Change) => {
    const step = leftOut.possible(given);
    const going = removedBy(step, page);
    const { problems } = await follow(step, () => take(editor, page, step, leftOut));
    // Of things only those are gone that do not stand there any more.
    const isGone = ({ cid }: (typeof going)[number]) => (step.do === 'edit' ? !page.getComponentByCID(cid) : problems.length === 0);
    removed.push(...going.filter(isGone));
  };
  const changes = steps.filter((step) => step.do !== 'show' && step.do !== 'rename');
  // New screens can be linked to, and new things stand beside what then goes.
  const isForLater = (step: Change) =>
    step.do === 'edit' && things.some(({ title, place }) => leadsTo(step.c, title) || (place && step.removed.includes(place.cid)));
  for (const step of changes) if (!isForLater(step)) await change(step);
  // Single things have no title.
  const untitled = made.map(() => '');
  const { titles = [], takeBackElsewhere } = things.length > 0 ? await attempt(() => show(things, page)) : {};
  carried.push(...things.filter(({ title }) => titles.includes(title)));
  for (const step of changes) if (isForLater(step)) await change(step);
  // Until then, links find a page by the name that the model has read.
  for (const step of steps) if (step.do === 'rename') await follow(step, () => renamePage(editor, page, step));
  problems.push(...leftOut.told);
  const isUnchanged = page.undo.every((step) => before.has(step)) && made.length + problems.length === 0;
  if (isUnchanged) problems.push('What it names is that way already, or cannot be changed like this.');
  const done = () => page.undo.filter((step) => !before.has(step) && isByAI(step));
  const [first, other] = done();
  let undo = first;
  if (other) {
    undo = new QZ_MetaUndo(done());
    page.undo.splice(0, page.undo.length, ...page.undo.filter((step) => before.has(step) || !isByAI(step)), undo);
  }
  editor.saveUnasked();
  const takeBack = () => {
    // On a page that somebody has deleted, nobody would see it.
    if (!undo || !page.undo.includes(undo) || !QZ_PagePool.getPage(page.eid)) return false;
    QZ_ChangeManager.takeBack(page, [undo]);
    return true;
  };
  const isDone = undo !== undefined || made.length > 0;
  const titled = { made, titles: [...untitled, ...titles], problems };
  return { ...titled, carried, removed, isDone, takeBack, ...(takeBackElsewhere && { takeBackElsewhere }) };
}

/** Whole things, and lines of those that stay. */
function removedBy(step: WorkStep, page: QZ_Page): readonly { readonly cid: string; readonly name: string }[] {
  if (step.do === 'fill') return step.removed.map((name) => ({ cid: step.cid, name }));
  if (step.do !== 'edit') return [];
  return step.removed.flatMap((cid) => {
    const component = page.getComponentByCID(cid);
    return component ? { cid, name: nameIn(component) } : [];
  });
}

/** Answers what is new, and what has not become as it was decided. */
async function take(editor: EditorController, page: QZ_Page, step: Change, leftOut: LeftOut): Promise<Shown> {
  if (step.do === 'edit') {
    const { made, problems } = await editThings(editor, page, step);
    return { made: made.filter(({ CONNECTOR }) => !CONNECTOR).slice(0, 1), problems };
  }
  if (step.do === 'copy') return copyThings(editor, page, step);
  if (step.do === 'arrange') {
    const { problem, stays } = await queries.arrange(editor, { groups: step.groups, page: page.eid });
    leftOut.hold(Array.isArray(stays) ? stays : []);
    if (typeof problem === 'string') throw new Error(problem);
    return nothingNew;
  }
  const component = page.getComponentByCID(step.cid);
  if (!component) throw new Error('What was to change is no longer here.');
  if (component.SECTION) {
    await (await loadAITools(editor)).showResults({ aitype: 'genflow', data: { ...step.data, frame: step.cid, isChange: true } }, page);
    return nothingNew;
  }
  const known = new Set(page.undo);
  const answer: AIAnswer = { cmd: '', reqid: '', data: { ...step.data, modify: true } };
  const told = toldTexts.get(component);
  const newcomers = step.order && newcomersIn(component, told, step.order);
  await withColors(component, page, () => fillComponent(editor, component, page, answer, told));
  if (page.undo.every((each) => known.has(each))) return { made: [], problems: [`“${nameIn(component)}” is as it was.`] };
  const misplaced = goneIn(component, step.holders) ?? (step.order && disorderIn(component, step.order));
  const lacks = [lackIn(component, step.says), misplaced, newcomers];
  return { made: [], problems: lacks.filter((lack) => lack !== undefined) };
}

/** A chart takes its colours beside its own undo step. All that an answer has done is one: else each part would keep the colour of another. */
async function withColors(component: QZ_Component & { chartColors?: string }, page: QZ_Page, fill: () => Promise<void>): Promise<void> {
  const { chartColors: before } = component;
  await fill();
  const { chartColors: after } = component;
  if (after === undefined || after === before || !component.onPage) return;
  const recolour = () => {
    component.e2xml.setProperty('chartColors', before);
    component.chartColors = after;
  };
  editByAI([component], recolour, { page });
}

async function renamePage(editor: EditorController, page: QZ_Page, { name, to }: Step<'rename'>): Promise<Shown> {
  const pages = editor.rights.mayChangeSiteMap ? await editor.use('pageController') : null;
  if (!pages) throw new Error('You may not change the pages of this project.');
  const renamed = QZ_PagePool.getPages().data.find(({ pageName }) => pageName === name);
  if (!renamed) throw new Error(`There is no page “${name}” any more.`);
  let given = Promise.resolve();
  markByAI(page, () => {
    given = pages.giveName(renamed, to, false);
  });
  await given;
  return nothingNew;
}

const nothingNew: Shown = { made: [], problems: [] };
