/*
 * Builds the controls for the colour, size and weight of words, shared by several wireframe
 * widgets at once. `typeTargets` first reduces a selection to the widgets that have typography,
 * and `typeControls` makes controls for that list. Each control reads one value from all targets
 * and writes through a single `setstyle` change for all their ids.
 */
import { colorBox, dropDown, numberBox } from '../../../../common/widgets/controls.ts';
import type { Stage } from '../../../../stage/Stage.ts';
import { blockOf, type Nodes } from './document/blocks.ts';
import type { changes } from './document/changes.ts';
import { isGroup } from './document/containers.ts';
import type { Screen } from './document/screen.ts';
import { solidOf } from './drawing/looks/colors.ts';
import { STYLE } from './drawing/looks/style.ts';
import { hasTypography, styleNatural } from './drawing/looks/style-uses.ts';
import { look, styleable } from './drawing/looks/themes.ts';

/** The widgets with words among these. In the place of a group stand those in it, however deep. */
export function typeTargets(nodes: Nodes, chosen: Nodes): Nodes {
  // A group has no words of its own, so its block takes its place; the filter then drops the
  // groups that the block itself contains.
  const all = chosen.flatMap((node) => (isGroup(node) ? blockOf(nodes, [node.id]) : node));
  return all.filter((node) => !isGroup(node) && hasTypography(node.type));
}

/** How the words of all these widgets look. */
export function typeControls(stage: Stage<Screen>, targets: Nodes, spec: Screen['look']): unknown[] {
  if (targets.length === 0) return [];
  const ids = targets.map(({ id }) => id);
  // `read` gives the value to show for a node, `stored` turns a picked value into the one to save.
  const property = <Value>(key: string, read: (node: Nodes[number]) => Value, stored: (value: Value) => unknown = (value) => value) => {
    // Only the first two distinct values matter. Sizes 14, 14 and 18 give 14 and 18, so the
    // control shows no value; 14 and 14 give just 14.
    const [value, other] = new Set(targets.map(read));
    const write = (next: Value) => void stage.change<typeof changes, 'setstyle'>('setstyle', { ids, style: { [key]: stored(next) } });
    return { value: other === undefined ? value : undefined, write };
  };
  // Only the first seven characters are stored, so '#11223380' is saved as '#112233', without its
  // opacity.
  const color = property(
    'text',
    ({ style }) => solidOf(String(style?.text ?? look(spec).text)),
    (text) => text.slice(0, 7),
  );
  const size = property('size', (node) => Number(node.style?.size ?? styleNatural(node, spec, 'size') ?? 14));
  // A widget without a weight of its own shows as `usual`; choosing that stores undefined rather
  // than a number.
  const weight = property(
    'weight',
    ({ style }) => String(style?.weight ?? usual),
    (text) => (text === usual ? undefined : Number(text)),
  );
  return [
    ...(styleable(spec.theme) ? [colorBox('Words', color)] : []),
    numberBox('Size', size, { min: STYLE.size.min, max: STYLE.size.max, icon: 'letter-t' }),
    dropDown('Weight', weight, weights),
  ];
}

/** A list takes no empty value. */
const usual = 'usual';
/**
 * JavaScript enumerates integer-like keys first, in ascending order, so going through this object
 * yields 300 to 800 and then `usual`.
 */
const weights: Readonly<Record<string, string>> = {
  [usual]: 'Usual weight',
  300: 'Light',
  400: 'Regular',
  500: 'Medium',
  600: 'Semibold',
  700: 'Bold',
  800: 'Heavy',
};
