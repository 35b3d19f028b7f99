import type { WorkStep } from '#contract/ai/board-work.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { CompactComponent } from '../model/compact-form.ts';
import { isLocked } from '../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_MetaUndo } from '../model/undo/QZ_MetaUndo.ts';
import type { ItemToArrange } from './board/arrange.ts';
import { nameIn } from './board/scan.ts';
import { toldTexts } from './board/whole.ts';
import { copyThings } from './copy-things.ts';
import { editThings } from './edit-things.ts';
import { fillComponent } from './fill-component.ts';
import { loadAITools } from './load-ai-tools.ts';
import { isByAI } from './own-edits.ts';
import { queries } from './queries.ts';
import { lackIn } from './what-stayed.ts';

type Step<Do extends WorkStep['do']> = Extract<WorkStep, { do: Do }>;

/** The outcome of showing new things. */
export interface Shown {
  readonly made: readonly QZ_Component[];
  readonly titles?: readonly string[];
  readonly problems: readonly string[];
  /** Takes back what was done beyond this page, such as new pages. */
  takeBackElsewhere?(): Promise<void>;
}

interface Work extends Shown {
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
  let staying = 0;
  for (const given of steps) {
    if (given.do === 'show') continue;
    const step = withoutLocked(page, given);
    staying += cidsIn(given).length - cidsIn(step).length;
    const going = removedBy(step, page);
    const { problems } = await attempt(() => take(editor, page, step));
    // Of things only those are gone that do not stand there any more.
    const isGone = ({ cid }: (typeof going)[number]) => (step.do === 'edit' ? !page.getComponentByCID(cid) : problems.length === 0);
    removed.push(...going.filter(isGone));
  }
  // Single things have no title.
  const untitled = made.map(() => '');
  const { titles = [], takeBackElsewhere } = things.length > 0 ? await attempt(() => show(things, page)) : {};
  const isUnchanged = page.undo.every((step) => before.has(step)) && made.length + problems.length + staying === 0;
  if (isUnchanged) problems.push('What it names is that way already, or cannot be changed like this.');
  if (staying > 0) problems.push(leftAsBefore(staying));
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
  const isDone = undo !== undefined || made.length > 0;
  const titled = { made, titles: [...untitled, ...titles], problems };
  return { ...titled, removed, isDone, takeBack, ...(takeBackElsewhere && { takeBackElsewhere }) };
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

/** Answers what is new, and what has not become as it was decided. */
async function take(editor: EditorController, page: QZ_Page, step: WorkStep): Promise<Shown> {
  if (step.do === 'edit') {
    const { made, problems } = await editThings(editor, page, step);
    return { made: made.filter(({ CONNECTOR }) => !CONNECTOR).slice(0, 1), problems };
  }
  if (step.do === 'copy') return copyThings(editor, page, step);
  if (step.do === 'arrange') {
    const isGone = (item: ItemToArrange) => !page.getComponentByCID(typeof item === 'string' ? item : item.cid);
    const gone = step.groups.flatMap(({ items }) => items.filter(isGone)).length;
    const { ok, problem, stays } = await queries.arrange(editor, { groups: step.groups, page: page.eid });
    if (!ok) throw new Error(typeof problem === 'string' ? problem : 'Nothing was moved.');
    const held = Array.isArray(stays) ? stays.length : 0;
    const deleted = gone > 0 ? `${gone === 1 ? '1 thing' : `${gone} things`} to move had been deleted.` : [];
    return { made: [], problems: [deleted, held > 0 ? leftAsBefore(held) : []].flat() };
  }
  if (step.do === 'show') return nothingNew;
  const component = page.getComponentByCID(step.cid);
  if (!component) throw new Error('What was to change is no longer here.');
  if (component.SECTION) {
    await (await loadAITools(editor)).showResults({ aitype: 'genflow', data: { ...step.data, frame: step.cid, isChange: true } }, page);
    return nothingNew;
  }
  const known = new Set(page.undo);
  const answer: AIAnswer = { cmd: '', reqid: '', data: { ...step.data, modify: true } };
  await fillComponent(editor, component, page, answer, toldTexts.get(component));
  const problem = page.undo.every((each) => known.has(each)) ? `“${nameIn(component)}” is as it was.` : lackIn(component, step.says);
  return problem ? { made: [], problems: [problem] } : nothingNew;
}

const nothingNew: Shown = { made: [], problems: [] };

const leftAsBefore = (count: number) => `${count === 1 ? '1 thing is' : `${count} things are`} locked or in use, and left as before.`;
