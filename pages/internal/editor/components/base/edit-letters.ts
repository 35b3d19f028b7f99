import { makeInTurns } from '../../model/due-edits.ts';
import { isPresent } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { openPage } from '../../model/services.ts';
import type { InSteps } from '../../model/sharing/in-steps.ts';
import { OneStep } from '../../model/undo/OneStep.ts';
import { type Found, tryOut } from '../../model/undo/step.ts';
import { isSame } from '../../model/values.ts';
import { growToText, withoutRoom } from './fitting-size.ts';

/** So many components are measured in one task. */
const atOnce = 20;

/** After how many milliseconds the first of them get their room. Each further part may take twice as long, so that there are few. */
const firstTime = 250;

export const areMany = ({ length }: readonly unknown[]): boolean => length > atOnce;

/** The last change for which a component gets room. An older one leaves it alone. */
const latest = new WeakMap<QZ_Component, object>();

/**
 * Changes the letters of components, or what else decides how much room their words need, as one step. Many show it at once, and get that room
 * in turns with the window's other work, those near the view first. With a `step` it joins that, unless it was taken back. The promise resolves
 * when all have their room.
 */
export async function editLetters<C extends QZ_Component>(
  components: readonly C[],
  change: (component: C) => void,
  step = new OneStep(),
): Promise<void> {
  const page = openPage();
  const undo = page?.undo ?? [];
  if (!step.stands(undo)) return;
  const edit = () => step.add(undo, () => QZ_ChangeManager.edit(components.filter(isPresent), change));
  if (!page || !areMany(components)) {
    edit();
    return;
  }
  const changed = withoutRoom(edit);
  const own = {};
  for (const component of changed.keys()) latest.set(component, own);
  const isLeft = (component: QZ_Component) => isPresent(component) && latest.get(component) === own;
  let waiting = [...changed.keys()].sort((one, other) => Number(other.isNear) - Number(one.isNear));
  // Whatever the user does comes after what was found by then, and somebody else may change some of them meanwhile.
  for (let time = firstTime; waiting.length > 0 && step.stands(undo) && openPage() === page; time *= 2) {
    const found = new Map<QZ_Component, readonly Found[]>();
    await makeInTurns(measure(waiting, changed, found, performance.now() + time), () => {
      if (!step.stands(undo)) return;
      const known = new Set(waiting.filter((component) => isLeft(component) && found.get(component)?.every(isAsBefore)));
      const give = (component: QZ_Component) => {
        for (const { obj, name, after } of found.get(component) ?? []) obj.e2xml.write(name, after);
      };
      step.addLate(page, () => QZ_ChangeManager.edit(known, give));
      waiting = waiting.filter((component) => isLeft(component) && !known.has(component));
    });
  }
}

function* measure(
  components: readonly QZ_Component[],
  changed: ReadonlyMap<QZ_Component, string>,
  found: Map<QZ_Component, readonly Found[]>,
  end: number,
): InSteps<void> {
  for (let start = 0; start < components.length && performance.now() < end; start += atOnce) {
    const next = components.slice(start, start + atOnce).filter(isPresent);
    // Drawn one by one, each would have the browser lay out the page before it is measured.
    for (const component of next) component.renderNow();
    const grow = (component: QZ_Component) => tryOut(() => growToText(component, changed.get(component)));
    for (const component of next) found.set(component, grow(component));
    yield;
  }
}

const isAsBefore = ({ obj, name, before }: Found) => isSame(obj.e2xml.settings.properties[name], before);
