import { type Box, holds } from '#common/utils/geometry.ts';
import { uprightBox } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_Group } from '../../model/QZ_Group.ts';

/**
 * The radio buttons of which only one is chosen, this one among them. A group that holds nothing else is such a set. Elsewhere those are
 * that follow one another in a column or row; a group or a shape around several of them keeps them from the others.
 */
export function buttonsOfSet(button: QZ_Component): QZ_Component[] {
  const all = button.onPage?.childComponents.data.filter(({ isOneOfSeveral, isShown }) => isOneOfSeveral && isShown) ?? [];
  const holder = holderOf(button, all);
  const held = all.filter((each) => holderOf(each, all) === holder);
  if (holder instanceof QZ_Group && holder.components.every(({ isOneOfSeveral }) => isOneOfSeveral)) return held;
  const [column, row] = [lineOf(button, held, 'y'), lineOf(button, held, 'x')];
  return row.nearest < column.nearest ? row.members : column.members;
}

/** The innermost group or shape around it that has another one, too. */
function holderOf(button: QZ_Component, all: readonly QZ_Component[]): QZ_Group | QZ_Component | undefined {
  const { childComponents, groupManager } = button.onPage ?? {};
  const others = all.filter((each) => each !== button);
  const group = groupManager?.withParents(button.GROUPID).find(({ components }) => others.some((other) => components.includes(other)));
  if (group) return group;
  const shapes = childComponents?.data.filter((shape) => !shape.isOneOfSeveral && !shape.CONNECTOR && holds(uprightBox(shape), button));
  const area = ({ width, height }: Box) => width * height;
  return shapes?.sort((one, other) => area(one) - area(other)).find((shape) => others.some((other) => holds(uprightBox(shape), other)));
}

/** How many times farther away the next set is than the members of a set are from each other. */
const farther = 1.75;

/** What follows one another along an axis, without a wider gap, and how far away the nearest is. */
function lineOf(button: QZ_Component, all: readonly QZ_Component[], axis: 'x' | 'y'): { members: QZ_Component[]; nearest: number } {
  const { height } = button;
  const across = (each: QZ_Component) => (axis === 'y' ? each.x : each.y + each.height / 2);
  const line = all.filter((each) => Math.abs(across(each) - across(button)) < height / 2).sort((one, other) => one[axis] - other[axis]);
  const steps = line.slice(1).map((next, index) => {
    const { [axis]: start, width, height: own } = line[index] as QZ_Component;
    return height + Math.max(0, next[axis] - start - (axis === 'y' ? own : width));
  });
  const isGap = (step: number, index: number) =>
    step > 2 * height && step > farther * Math.min(steps[index - 1] ?? Infinity, steps[index + 1] ?? Infinity);
  const at = line.indexOf(button);
  const start = steps.findLastIndex((step, index) => index < at && isGap(step, index)) + 1;
  const end = steps.findIndex((step, index) => index >= at && isGap(step, index));
  const members = line.slice(start, end < 0 ? undefined : end + 1);
  return { members, nearest: members.length > 1 ? Math.min(steps[at - 1] ?? Infinity, steps[at] ?? Infinity) : Infinity };
}
