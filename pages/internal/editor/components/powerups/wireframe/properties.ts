/*
 * Builds the properties panel for the selected widgets. The registry's description of each prop
 * decides which field it gets, and every field works on a pair of a value and a write function,
 * with undefined standing for values that differ. Writes go through the stage as changes to the
 * whole selection. Widgets of different types share only the controls for their place and their
 * words; those of one type also get their props and colours.
 */
import { html, nothing } from 'lit';
import type { WireframeNode } from '../../../../../../contract/powerups/wireframe.ts';
import {
  choice,
  colorBox,
  dropDown,
  numberBox,
  type Property,
  switchBox,
  textArea,
  textField,
} from '../../../../common/widgets/controls.ts';
import type { Stage } from '../../../../stage/Stage.ts';
import type { changes } from './document/changes.ts';
import type { Screen } from './document/screen.ts';
import { iconNames } from './drawing/icons.ts';
import { solidOf } from './drawing/looks/colors.ts';
import { STYLE } from './drawing/looks/style.ts';
import { colorUses } from './drawing/looks/style-uses.ts';
import { look, styleable } from './drawing/looks/themes.ts';
import { crop, type Prop, picture, propKind } from './drawing/props.ts';
import { WIDGETS, withDefaults } from './drawing/registry.ts';
import { listOf, numsOf, rowsOf } from './drawing/values.ts';
import { STACK_PROPS } from './drawing/widgets/layout.ts';
import { followingControls } from './following.ts';
import { typeControls, typeTargets } from './typography.ts';

type Control = Property<unknown>;

/** What the selected widgets have in common, made of what their kind says about its props: a new widget needs no line here. */
export function widgetProperties(stage: Stage<Screen>, { nodes, look: spec }: Screen): unknown {
  // Keeps the order of the document, not that in which things were selected, so first is the
  // earliest node.
  const chosen = nodes.filter(({ id }) => stage.selection.ids.includes(id));
  const [first] = chosen;
  if (!first) return nothing;
  const following = followingControls(stage, nodes, chosen);
  const targets = typeTargets(nodes, chosen);
  // Props are described for each type, so a mixed selection has no common list of them to show.
  if (chosen.some(({ type }) => type !== first.type))
    return html`${following}<div class="qz-section-body">${typeControls(stage, targets, spec)}</div>`;
  const ids = chosen.map(({ id }) => id);
  const values = chosen.map(withDefaults);
  // Joins one prop of all chosen widgets into a single field. Texts "Go" and "Go" show "Go", while
  // "Go" and "Stop" give undefined; writing sets the prop on all of them.
  const property = (key: string): Property<unknown> => {
    const [value, ...others] = values.map((props) => props[key]);
    // Compared as JSON, so lists with equal content count as the same. A single widget has no
    // others and is shared at once.
    const isShared = others.every((other) => JSON.stringify(other) === JSON.stringify(value));
    const write = (next: unknown) => void stage.change<typeof changes, 'setprops'>('setprops', { ids, props: { [key]: next } });
    return { value: isShared ? value : undefined, write };
  };
  // A layout prop is dropped only if it is idle in every chosen widget: with one free box and one
  // row, the gap stays on offer.
  const described = Object.entries(WIDGETS.get(first.type)?.props ?? {}).filter(
    ([key, { hidden }]) =>
      !hidden && key !== picture && key !== crop && !(key in STACK_PROPS && values.every((props) => isIdle(key, props))),
  );
  return html`${following}<div class="qz-section-body">${described.map(([key, each]) => control(key, each, property(key)))}</div>
    ${styleControls(stage, chosen, targets, spec)}`;
}

/** A free container places nothing, and one that follows its content has no least height. */
const isIdle = (key: string, { layout, sizing }: Readonly<Record<string, unknown>>) =>
  key !== 'layout' && (layout === 'none' || (key === 'minH' && sizing === 'hug'));

/** "textSize" as "Text size". */
const wordsOf = (key: string) =>
  key
    .replace(/([A-Z])/g, ' $1')
    .replace(/^./, (letter) => letter.toUpperCase())
    .replace(/ ([A-Z])/g, (word) => word.toLowerCase());

const wide = { width: 'wide' } as const;
/** A list takes no empty value. */
const none = 'none';
const icons: Readonly<Record<string, string>> = { [none]: 'No icon', ...Object.fromEntries(iconNames.map((name) => [name, name])) };
/**
 * Swaps the stored empty name for "none" and back. Undefined passes through unchanged, so
 * differing values still show as such.
 */
const orNone = ({ value, write }: Property<string>): Property<string> => ({
  value: value === '' ? none : value,
  write: (name) => write(name === none ? '' : name),
});

/** Says what the values are of. */
const named = (label: string, field: unknown) => html`<div class="qz-label is-wide">${label}${field}</div>`;
const capital = (words: string) => words.charAt(0).toUpperCase() + words.slice(1);

/** Few and short ones stand side by side. */
const isShort = (labels: readonly string[]) => labels.length <= 4 && labels.join('').length <= 22;

/**
 * A prop with fixed values is settled first, whatever its kind; the others are told apart by
 * propKind. A list that cannot be written as lines without loss gets no field.
 */
function control(key: string, each: Prop, property: Control): unknown {
  const label = each.label ?? wordsOf(key);
  const { enum: values, labels = values ?? [], min, max, para, pre } = each;
  if (values) {
    // Labels belong to the values by position, and a value without one is shown under its own
    // name, with a capital.
    const options = Object.fromEntries(values.map((value, index) => [value, capital(labels[index] ?? value)]));
    // The corners "auto", "square", "round" and "pill" are four labels with 19 letters together,
    // within the limit of 22, so they stand side by side.
    return named(label, (isShort(labels) ? choice : dropDown)(label, property as Property<string>, options, wide));
  }
  const kind = propKind(each);
  if (kind === 'boolean') return switchBox(label, property as Property<boolean>, wide);
  // Without a least value in the description, the field starts at 0.
  if (kind === 'number')
    return numberBox(label, property as Property<number>, { min: min ?? 0, ...(max !== undefined && { max }), ...wide });
  if (kind === 'icon') return named(label, dropDown(label, orNone(property as Property<string>), icons, wide));
  if (kind === 'string') return (para || pre ? textArea : textField)(label, property as Property<string>, wide);
  return canBeLines(kind, property.value) ? textArea(label, asText(kind, property), { ...wide, rows: 4 }) : nothing;
}

/** A cell with one of the signs between cells would come back as two: it is written in its place only. */
const canBeLines = (kind: string, value: unknown) =>
  kind === 'string[][]'
    ? rowsOf(value).every((row) => row.every((cell) => !/[|\n]/.test(cell)))
    : !Array.isArray(value) || value.every((item) => !String(item).includes('\n'));

/** A list has a line for each item, and a table its cells between bars. */
function asText(kind: string, { value, write }: Property<unknown>): Property<string> {
  const lines =
    kind === 'string[][]' ? rowsOf(value).map((row) => row.join(' | ')) : kind === 'number[]' ? numsOf(value).map(String) : listOf(value);
  const read = (text: string) => {
    const items = text.split('\n').map((item) => item.trim());
    // Only empty lines at the end are dropped: "a", "", "b", "" is read as three items, so the gap
    // in the middle keeps its place.
    while (items.at(-1) === '') items.pop();
    return kind === 'string[][]' ? rowsOf(items.join('\n')) : kind === 'number[]' ? numsOf(items) : items;
  };
  // Differing values stay undefined here; joined into a text they would look like an empty list.
  return { value: value === undefined ? undefined : lines.join('\n'), write: (text) => write(read(text)) };
}

/** Its own look over the theme, as far as the widget paints with that. */
function styleControls(
  stage: Stage<Screen>,
  chosen: readonly WireframeNode[],
  targets: readonly WireframeNode[],
  spec: Screen['look'],
): unknown {
  const ids = chosen.map(({ id }) => id);
  // The cast holds because widgetProperties returns early when nothing is chosen.
  const [first] = chosen as readonly [WireframeNode];
  const theme = look(spec);
  const set = (key: string) => (value: unknown) =>
    void stage.change<typeof changes, 'setstyle'>('setstyle', { ids, style: { [key]: value } });
  // Reads the first widget alone. With several chosen the colour shown is that one's, while a new
  // colour is written to all.
  const own = (key: string) => first.style?.[key];
  // A theme that cannot be styled offers no colours; otherwise the type of the widget says which
  // ones it paints with.
  const colors = styleable(spec.theme) ? [...colorUses(first.type)] : [];
  const color = (key: string) => {
    // Falls back from the widget's own colour to that of the theme, and then to the theme's text
    // colour.
    const value = solidOf(String(own(key) ?? theme[key as 'accent'] ?? theme.text));
    // Seven characters hold "#rrggbb", so "#11223380" is stored as "#112233", without its opacity.
    return colorBox(styleLabels[key] ?? key, { value, write: (text) => set(key)(text.slice(0, 7)) });
  };
  // Sets every known style key to undefined, on the chosen widgets and also on those the type
  // controls write to.
  const reset = () =>
    void stage.change<typeof changes, 'setstyle'>('setstyle', {
      ids: [...ids, ...targets.map(({ id }) => id)],
      style: Object.fromEntries(Object.keys(STYLE).map((key) => [key, undefined])),
    });
  return html`<div class="qz-section-body">
    ${colors.map(color)}${typeControls(stage, targets, spec)}
    ${[...chosen, ...targets].some(({ style }) => style) ? html`<button class="qz-btn is-wide" @click=${reset}>Look of the theme</button>` : nothing}
  </div>`;
}

/**
 * A colour key without an entry is shown under its own name.
 */
const styleLabels: Readonly<Record<string, string>> = {
  surface: 'Background',
  fill: 'Fill',
  accent: 'Accent',
  line: 'Outline',
  icon: 'Icons',
};
