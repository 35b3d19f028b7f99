import { type FontChoice, fontFamilyOf, loadFonts } from '#common/fonts/local-fonts.ts';
import { makeInTurns } from '../../model/due-edits.ts';
import { isPresent } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { openPage, services } from '../../model/services.ts';
import type { InSteps } from '../../model/sharing/in-steps.ts';
import { OneStep } from '../../model/undo/OneStep.ts';
import { entriesIn, QZ_MetaUndo } from '../../model/undo/QZ_MetaUndo.ts';
import { QZ_PropUndo } from '../../model/undo/QZ_PropUndo.ts';
import type { QZ_UndoDAO } from '../../model/undo/QZ_UndoDAO.ts';
import { type Found, tryOut } from '../../model/undo/step.ts';
import { isSame } from '../../model/values.ts';
import { growTogether, withoutRoom } from './fitting-size.ts';

/** With more components than that, the room that their words need is found in turns, and for so many together. */
const [few, atOnce] = [20, 100];

/** After how many milliseconds the first of them get their room. Each further part may take twice as long, so that there are few. */
const firstTime = 250;

export const areMany = ({ length }: readonly unknown[]): boolean => length > few;

/** The work that gives a component its room. An older one leaves it alone. */
const atWork = new WeakMap<QZ_Component, object>();

/**
 * Changes the letters of components, or what else decides how much room their words need, as one step. Many show it at once, and get that room
 * in turns with the window's other work, those near the view first. With a `step` it joins that, unless it was taken back; one that `isLate`
 * comes by itself, while the user may have gone on. The promise resolves when all have their room, or the user has gone elsewhere: when they
 * come back, `giveMissingRoom` goes on.
 */
export async function editLetters<C extends QZ_Component>(
  components: readonly C[],
  change: (component: C) => void,
  step = new OneStep(),
  isLate = false,
): Promise<void> {
  const page = openPage();
  const undo = page?.undo ?? [];
  if (!step.stands(undo)) return;
  const edit = () => QZ_ChangeManager.edit(components.filter(isPresent), change);
  const add = () => step.add(undo, edit);
  if (page && areMany(components)) await giveRoom(page, withoutRoom(isLate ? () => step.addLate(page, edit, true) : add), step);
  else add();
}

/** For how long nothing may have got room before this window takes over from others, in milliseconds. Each waits for another time. */
const quietTime = 10_000;

/**
 * Gives room to the words of the open page that were left without it: somebody has gone, or has undone and redone the change, before all had
 * it. What another window has left waits until none is at it.
 */
export async function giveMissingRoom(page: QZ_Page): Promise<void> {
  const missing = () => {
    const editor = openPage() === page ? qz_main.editorController : null;
    return editor?.rights.mayChangePage ? page.childComponents.data.filter((each) => each.lacksRoom && !atWork.has(each)) : [];
  };
  const lacking = missing();
  if (lacking.length === 0) return;
  await loadFonts([...new Set(lacking.map((component) => fontFamilyOf(component as FontChoice)))]);
  for (const step of page.undo.toReversed()) {
    const changed = new Set(entriesIn(step).flatMap((entry) => (isMark(entry) ? entry.obj : [])));
    const own = changed.size > 0 ? missing().filter((component) => changed.has(component)) : [];
    if (own.length > 0) void giveRoom(page, own, new OneStep(step), true);
  }
  let left = missing();
  while (left.length > 0 && qz_main.rtc && qz_main.rtc.sessionCount !== 1) {
    const { length } = left;
    await new Promise((resolve) => setTimeout(resolve, quietTime * (1 + Math.random())));
    left = missing();
    if (left.length === length) break;
  }
  if (left.length > 0) await giveRoom(page, left, new OneStep(), true);
}

/** What the last step has added may be copies of something that lacked its room. They get their own, as a part of that step. */
export function giveRoomToAdded(page: QZ_Page, components: readonly QZ_Component[]): void {
  const lacking = components.filter(({ lacksRoom }) => lacksRoom);
  if (lacking.length > 0) void giveRoom(page, lacking, new OneStep(page.undo.at(-1)), true);
}

/** How often one looks whether words have their room, and for how long none may have got it before one waits no longer, in milliseconds. */
const [lookTime, restTime] = [100, 3000];

/** Settles when these have the room that this window or another one is about to give them: a picture would show their words cut. */
export async function roomIsGiven(components: readonly QZ_Component[]): Promise<void> {
  let left = components.filter(({ lacksRoom }) => lacksRoom);
  for (let rested = 0; left.length > 0 && rested < restTime; rested += lookTime) {
    await new Promise((resolve) => setTimeout(resolve, lookTime));
    const next = left.filter((component) => component.lacksRoom && isPresent(component));
    if (next.length < left.length || next.some((component) => atWork.has(component))) rested = 0;
    left = next;
  }
}

/** Nothing can be measured on a page that is not drawn. */
const isShown = (page: QZ_Page) => openPage() === page && services().editorController?.pageloaded !== false;

const isMark = (entry: QZ_UndoDAO) => entry instanceof QZ_PropUndo && entry.name === 'lacksRoom';

async function giveRoom(page: QZ_Page, components: readonly QZ_Component[], step: OneStep, isResumed = false): Promise<void> {
  const { undo } = page;
  const own = {};
  for (const component of components) atWork.set(component, own);
  const isLeft = (component: QZ_Component) => isPresent(component) && component.lacksRoom !== '' && atWork.get(component) === own;
  let waiting = components.toSorted((one, other) => Number(other.isNear) - Number(one.isNear));
  // Whatever the user does comes after what was found by then, and somebody else may change some of them meanwhile.
  for (let time = firstTime; waiting.length > 0 && step.stands(undo) && isShown(page); time *= 2) {
    const found = new Map<QZ_Component, Found[]>();
    await makeInTurns(measure(waiting, found, performance.now() + time), () => {
      if (!step.stands(undo)) return;
      const known = new Set(waiting.filter((component) => isLeft(component) && found.get(component)?.every(isAsBefore)));
      const give = (component: QZ_Component) => {
        for (const { obj, name, after } of found.get(component) ?? []) obj.e2xml.write(name, after);
      };
      const lacking = new Map([...known].map((component) => [component, component.lacksRoom]));
      const place = undo.indexOf(step.standing(undo) as QZ_UndoDAO);
      step.addLate(page, () => QZ_ChangeManager.edit(known, give), isResumed);
      markResized(undo, place + 1, lacking);
      markResized(page.redo, 0, lacking);
      waiting = waiting.filter((component) => isLeft(component) && !known.has(component));
    });
  }
  for (const component of components) if (atWork.get(component) === own) atWork.delete(component);
  // The change may have been undone and done again meanwhile, as another step.
  if (waiting.length > 0) await giveMissingRoom(page);
}

/**
 * Whoever has resized a component before it had its room can undo that afterwards, and do it again: it lacks the room then, too, and gets it
 * anew.
 */
function markResized(steps: QZ_UndoDAO[], from: number, lacking: ReadonlyMap<QZ_Component, string>): void {
  for (const [index, step] of steps.entries()) {
    if (index < from) continue;
    const written = entriesIn(step).filter((entry) => entry instanceof QZ_PropUndo);
    const marked = new Set<unknown>(written.flatMap((entry) => (isMark(entry) && entry.val ? entry.obj : [])));
    const resized = new Set(written.flatMap(({ obj, name }) => (name === 'esize' && !marked.has(obj) ? (obj as QZ_Component) : [])));
    const marks = [...resized].flatMap((component) => {
      const changed = lacking.get(component);
      return changed ? new QZ_PropUndo(component, 'lacksRoom', changed) : [];
    });
    if (marks.length === 0) continue;
    const whole = step instanceof QZ_MetaUndo ? step : new QZ_MetaUndo([step]);
    // The first of them is undone last, and holds.
    whole.metaObj = [...marks, ...whole.metaObj];
    steps[index] = whole;
  }
}

function* measure(components: readonly QZ_Component[], found: Map<QZ_Component, Found[]>, end: number): InSteps<void> {
  for (let start = 0; start < components.length && performance.now() < end; start += atOnce) {
    const next = components.slice(start, start + atOnce).filter(isPresent);
    for (const component of next) found.set(component, []);
    for (const value of tryOut(() => growTogether(next))) found.get(value.obj as QZ_Component)?.push(value);
    yield;
  }
}

const isAsBefore = ({ obj, name, before }: Found) => isSame(obj.e2xml.settings.properties[name], before);
