/*
 * Builds the controls by which a selection says how it follows its container. followingControls
 * looks up the holder of the first chosen widget, gives nothing unless the whole selection lies in
 * it, and then hands a factory of properties to rowControls for a stack or to pinControls for
 * other holders. Both read the chosen nodes themselves, take only the writer from the factory, and
 * write undefined for a widget that has no choice of its own. The lists of pin options are shared
 * across calls through a map in this module.
 */
import { html, nothing } from 'lit';
import { dropDown, type Property, switchBox } from '#common/widgets/controls.ts';
import type { NodePin, WireframeNode } from '#contract/powerups/wireframe.ts';
import type { Stage } from '#stage/Stage.ts';
import type { FollowingFields, wireframeChanges } from './document/changes.ts';
import { isGroup, isStack } from './document/containers.ts';
import { pinOf } from './document/pins.ts';
import type { WireframeScreen } from './document/screen.ts';
import { WIDGETS } from './drawing/registry.ts';
import { stackOf } from './layout/stacks.ts';

/** How the selected widgets follow the one container that holds them all: by pins, or as rows of a stack. A group only follows its members. */
export function followingControls(
  stage: Stage<WireframeScreen>,
  nodes: readonly WireframeNode[],
  chosen: readonly WireframeNode[],
): unknown {
  const [first] = chosen;
  // A widget without a parent finds no holder here, and neither does an empty selection, so both
  // end in nothing below.
  const holder = nodes.find(({ id }) => id === first?.parent);
  if (!first || !holder || isGroup(holder) || chosen.some(({ parent }) => parent !== holder.id)) return nothing;
  // The value is undefined when the chosen widgets differ. One write sends a single change with
  // the ids of them all.
  const property = <Key extends keyof FollowingFields>(key: Key): Property<FollowingFields[Key]> => ({
    value: chosen.every((node) => node[key] === first[key]) ? first[key] : undefined,
    write: (value) =>
      void stage.change<typeof wireframeChanges, 'setfollowing'>('setfollowing', {
        ids: chosen.map(({ id }) => id),
        how: { [key]: value },
      }),
  });
  const rows = isStack(holder) ? rowControls(holder, chosen, property) : pinControls(holder, chosen, property);
  return rows.length > 0 ? rows : nothing;
}

type PropertyOf = <Key extends keyof FollowingFields>(key: Key) => Property<FollowingFields[Key]>;

/** Only what has an effect in this stack. */
function rowControls(holder: WireframeNode, chosen: readonly WireframeNode[], property: PropertyOf): unknown[] {
  const { layout, hugs, align } = stackOf(holder);
  const isStretched = align === 'stretch';
  // Example: a vertical stack that hugs and stretches offers neither switch, while one that does
  // neither offers both.
  const fills = {
    vertical: { fillW: !isStretched, fillH: !hugs },
    horizontal: { fillW: !hugs, fillH: !hugs && !isStretched },
    wrap: { fillW: false, fillH: false },
  }[layout];
  // One widget that has no fit in the registry, or that fills the height, removes this switch for
  // the whole selection.
  const fits = chosen.every(({ type, fillH }) => WIDGETS.get(type)?.fit && !fillH) && !(layout === 'horizontal' && isStretched && !hugs);
  const control = (label: string, key: 'fillW' | 'fillH' | 'fixH') => {
    const { write } = property(key);
    // A missing flag counts as false. With true and undefined the set holds true and false, so
    // other is false, not undefined, and the box shows a mixed value.
    const [isOn, other] = new Set(chosen.map((node) => node[key] === true));
    // Switching off writes undefined rather than false.
    return switchBox(label, { value: other === undefined ? isOn : undefined, write: (on) => write(on || undefined) }, { width: 'wide' });
  };
  return [
    ...(fills.fillW ? [control('Fill the width', 'fillW')] : []),
    ...(fills.fillH ? [control('Fill the height', 'fillH')] : []),
    ...(fits ? [control('Keep the height, whatever the words need', 'fixH')] : []),
  ];
}

function pinControls(holder: WireframeNode, chosen: readonly WireframeNode[], property: PropertyOf): unknown[] {
  return (['x', 'y'] as const).map((axis) => {
    const key = axis === 'x' ? 'pinX' : 'pinY';
    const { write } = property(key);
    const [own, otherOwn] = new Set(chosen.map((node) => node[key] ?? automatic));
    // The own pin is blanked in a copy first, so pinOf answers with what would hold without it,
    // for the label of the automatic entry.
    const [usual, otherUsual] = new Set(chosen.map((node) => pinOf({ ...node, [key]: undefined }, holder, axis)));
    // If the widgets would differ in this, the entry names no pin.
    const options = optionsFor(axis, otherUsual === undefined ? usual : undefined);
    const value = otherOwn === undefined ? own : undefined;
    const label = axis === 'x' ? 'Follows sideways' : 'Follows up and down';
    return html`<div class="qz-label is-wide">
      ${label}${dropDown(label, { value, write: (pin) => write(pin === automatic ? undefined : pin) }, options, { width: 'wide' })}
    </div>`;
  });
}

const automatic = 'automatic';
const names: Readonly<Record<'x' | 'y', Readonly<Record<NodePin, string>>>> = {
  x: { start: 'Keeps to the left', end: 'Keeps to the right', center: 'Keeps to the centre', stretch: 'Stretches', scale: 'Scales' },
  y: { start: 'Keeps to the top', end: 'Keeps to the foot', center: 'Keeps to the middle', stretch: 'Stretches', scale: 'Scales' },
};
/**
 * Holds at most twelve lists: two axes, each with five pins or undefined.
 */
const made = new Map<string, Readonly<Record<string, string>>>();

/** A list is filled anew for each other object. */
function optionsFor(axis: 'x' | 'y', usual: NodePin | undefined): Readonly<Record<string, string>> {
  // The case without a common pin has a key too, such as "x undefined".
  const key = `${axis} ${usual}`;
  const options = made.get(key) ?? {
    [automatic]: usual ? `By its place: ${names[axis][usual].toLowerCase()}` : 'By its place',
    ...names[axis],
  };
  made.set(key, options);
  return options;
}
