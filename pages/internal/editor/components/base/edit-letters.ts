import { makeInTurns } from '../../model/due-edits.ts';
import { isPresent } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { openPage } from '../../model/services.ts';
import type { InSteps } from '../../model/sharing/in-steps.ts';
import { OneStep } from '../../model/undo/OneStep.ts';
import { type Found, tryOut } from '../../model/undo/step.ts';
import { isSame } from '../../model/values.ts';
import { growToText, keepingRoom } from './fitting-size.ts';

/** So many components are measured in one task. */
const atOnce = 20;

export const areMany = ({ length }: readonly unknown[]): boolean => length > atOnce;

/**
 * Changes the letters of components, or what else decides how much room their words need, as one step. Of many, that room is found in turns with
 * the window's other work, and then all change together. If the user does something else before that, the rest get their room later.
 * With a `step` it joins that, unless it was taken back. The promise resolves when it is `made`.
 */
export async function editLetters<C extends QZ_Component>(
  components: readonly C[],
  change: (component: C) => void,
  step = new OneStep(),
  made = () => {},
): Promise<void> {
  const undo = openPage()?.undo ?? [];
  const make = (edit: (component: C) => void) => {
    if (!step.stands(undo)) return;
    step.add(undo, () => QZ_ChangeManager.edit(components.filter(isPresent), edit));
    made();
  };
  if (!areMany(components)) {
    make(change);
    return;
  }
  const found = new Map<C, readonly Found[]>();
  const isKnown = (component: C) => found.get(component)?.every(isAsBefore) === true;
  await makeInTurns(workOut(components, change, found, isKnown), () => {
    const left = components.filter((component) => isPresent(component) && !isKnown(component));
    const unknown = new Set(left);
    make((component) => {
      if (unknown.has(component)) keepingRoom(() => change(component));
      else for (const { obj, name, after } of found.get(component) ?? []) obj.e2xml.write(name, after);
    });
    if (left.length > 0 && step.stands(undo)) setTimeout(() => void editLetters(left, (component) => growToText(component), step));
  });
}

function* workOut<C extends QZ_Component>(
  components: readonly C[],
  change: (component: C) => void,
  found: Map<C, readonly Found[]>,
  isKnown: (component: C) => boolean,
): InSteps<void> {
  // Somebody else may change some of them meanwhile.
  for (let left = components; left.length > 0; left = components.filter((each) => isPresent(each) && !isKnown(each))) {
    for (let start = 0; start < left.length; start += atOnce) {
      for (const component of left.slice(start, start + atOnce))
        found.set(component, isPresent(component) ? tryOut(() => change(component)) : []);
      yield;
    }
  }
}

const isAsBefore = ({ obj, name, before }: Found) => isSame(obj.e2xml.settings.properties[name], before);
