/*
 * Builds the properties panel for the selected widgets from the declared props of their type.
 * widgetProperties gathers the sections, drops those without controls and draws the rest; content
 * and colours need a selection of one type, while text and following are also offered for mixed
 * ones. Each prop passes through control, which picks a field by its kind. Small adapters stand
 * between a stored value and the text or key that a field works with, and convert in both
 * directions.
 */
import { html, nothing } from 'lit';
import { runsFromRight } from '#common/utils/from-right.ts';
import { choice, colorBox, dropDown, numberBox, type Property, switchBox, textArea, textField } from '#common/widgets/controls.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import type { Stage } from '#stage/Stage.ts';
import { opaqueColor } from '../base/PowerUpToolbar.ts';
import { isWidgetLocked } from './document/blocks.ts';
import type { WireframeScreen } from './document/screen.ts';
import { gridOf } from './document/tables.ts';
import { solidOf } from './drawing/looks/colors.ts';
import { STYLE } from './drawing/looks/style.ts';
import { colorUses, styleNatural, usualUses } from './drawing/looks/style-uses.ts';
import { look, styleable } from './drawing/looks/themes.ts';
import { parts } from './drawing/parts.ts';
import { crop, type Prop, pictureKey, propKind } from './drawing/props.ts';
import { WIDGETS } from './drawing/registry.ts';
import { listOf, numsOf } from './drawing/values.ts';
import { STACK_PROPS } from './drawing/widgets/layout.ts';
import { followingControls } from './following.ts';
import { human } from './properties/human.ts';
import { iconPropertyField } from './properties/icon-property-field.ts';
import { panelStateOf, type SectionId, SelectedWidgets, sectionTitles } from './properties/SelectedWidgets.ts';
import { styledArea } from './properties/styled-area.ts';
import { listProps, tableControls } from './properties/tables.ts';
import { typeControls, typeTargets } from './typography.ts';

/** What the selected widgets have in common, made of what their kind says about its props: a new widget needs no line here. */
export function widgetProperties(
  stage: Stage<WireframeScreen>,
  { nodes, look: spec }: WireframeScreen,
  openSheet?: (id: string) => void,
): unknown {
  const chosen = nodes.filter(({ id }) => stage.selection.ids.includes(id));
  // The first widget speaks for the selection wherever the controls need a type, a grid or a list
  // of options.
  const [first] = chosen;
  if (!first) return nothing;
  const { sections } = panelStateOf(stage);
  const targets = typeTargets(nodes, chosen);
  const following = followingControls(stage, nodes, chosen);
  const isAlike = chosen.every(({ type }) => type === first.type);
  const selected = new SelectedWidgets(stage, chosen);
  const all: (readonly [SectionId, unknown])[] = [
    ['following', following],
    ['table', isAlike && gridOf(first) && !chosen[1] ? tableControls(selected, first, openSheet) : nothing],
    ['content', isAlike ? contentControls(selected, first, spec) : nothing],
    ['colors', isAlike ? colorControls(selected, first, spec) : nothing],
    ['text', typeControls(stage, targets, spec, nodes)],
  ];
  // Empty sections are left out before drawing, whether they come as nothing or as an empty list,
  // so no title stands alone.
  const filled = all.filter(([, controls]) => controls !== nothing && !(Array.isArray(controls) && controls.length === 0));
  const drawn = sections.draw(filled.map(([id, controls]) => [id, sectionTitles[id], controls]));
  // One unlocked widget in the selection keeps the panel usable; it becomes inert only when the
  // whole selection is locked.
  if (!chosen.every((node) => isWidgetLocked(nodes, node))) return drawn;
  return html`<p class="qz-quiet stage-panel-note">Unlock it to change it.</p><div inert>${drawn}</div>`;
}

/** A free container places nothing, and one that follows its content has no least height. */
const isIdle = (key: string, { layout, sizing }: Readonly<Record<string, unknown>>) =>
  key !== 'layout' && (layout === 'none' || (key === 'minH' && sizing === 'hug'));

function contentControls(selected: SelectedWidgets, first: WireframeNode, spec: WireframeScreen['look']): unknown[] {
  const grid = gridOf(first);
  const lists = listProps(selected);
  // Keys whose words can be styled in parts. Paths with an index belong to entries of a list and
  // are left out.
  const rich = new Set(parts(first, spec).flatMap(({ path, rich }) => (rich && path.i === undefined ? path.k : [])));
  return Object.entries(WIDGETS.get(first.type)?.props ?? {}).flatMap(([key, each]) => {
    // These props have their controls in another place or none at all, such as the cells and
    // headers of a table.
    const isElsewhere = each.hidden || key === pictureKey || key === crop || key === grid?.body || key === grid?.header;
    // A stack prop disappears only if it is idle in the whole selection, so the least height stays
    // while one of the stacks does not hug.
    if (isElsewhere || (key in STACK_PROPS && selected.values.every((props) => isIdle(key, props)))) return [];
    return lists.has(key) ? (lists.get(key) ?? []) : control(selected, key, each, rich.has(key));
  });
}

const wide = { width: 'wide' } as const;

/** Says what the values are of. */
const named = (label: string, field: unknown) => html`<div class="qz-label is-wide">${label}${field}</div>`;

/** Few and short ones stand side by side. */
const isShort = (labels: readonly string[]) => labels.length <= 4 && labels.join('').length <= 22;

/**
 * The order of the cases matters: fixed choices and references to another prop come before the
 * plain kinds, since their stored values would otherwise get an ordinary field.
 */
function control(selected: SelectedWidgets, key: string, each: Prop, isRich: boolean): unknown {
  const property = selected.property(key);
  const { enum: values, min, max, para, pre, of, series } = each;
  const label = each.label ?? (series ? 'Data' : human(key));
  if (values) {
    const labels = each.labels ?? values.map((value) => human(value, true));
    // Values beyond the given labels are not offered.
    const options = selected.options(key, labels, values.slice(0, labels.length));
    const chosen = property as Property<string>;
    // Direction is judged by the text of the first widget, and only where "left" is among the
    // values.
    const isFromRight = values.includes('left') && runsFromRight(String(selected.values[0]?.text));
    // "Left", "Center" and "Right" have 15 letters together and stand side by side; longer or more
    // numerous labels become a drop-down.
    return named(label, (isShort(labels) ? choice : dropDown)(label, isFromRight ? fromRight(chosen) : chosen, options, wide));
  }
  // Here the prop holds a position in the list of another prop, and the first widget's list
  // supplies the options.
  if (of) return named(label, dropDown(label, asKey(property), selected.options(key, listOf(selected.values[0]?.[of])), wide));
  const kind = propKind(each);
  if (kind === 'boolean') return switchBox(label, property as Property<boolean>, wide);
  // Negative numbers are possible only where the prop sets its own least value.
  if (kind === 'number')
    return numberBox(label, property as Property<number>, { min: min ?? 0, ...(max !== undefined && { max }), ...wide });
  if (kind === 'icon') return named(label, iconPropertyField(label, property as Property<string>));
  if (kind === 'number[]') return textField(label, asNumbers(property), wide);
  // Kinds that have no field of their own show nothing.
  if (kind !== 'string') return nothing;
  const text = property as Property<string>;
  if (pre) return textArea(label, text, { ...wide, codeFont: each.font ?? 'monospace' });
  return para || isRich ? styledArea(label, text) : textField(label, text, wide);
}

/** A paragraph that runs from the right starts there, so that it stands at the left only by choice. */
const fromRight = ({ value, write, preview }: Property<string>): Property<string> => {
  // Undoes the swap below when writing: a stored "left" is shown as "start", and choosing "start"
  // stores "left" again. A stored "start" is shown as "end".
  const stored = (shown: string) => (shown === 'start' ? 'left' : shown);
  return {
    value: value === 'start' ? 'end' : value === 'left' ? 'start' : value,
    write: (shown) => write(stored(shown)),
    ...(preview && { preview: (shown) => preview(stored(shown)) }),
  };
};

/**
 * Fields with options work with strings, so 2 becomes "2" and returns as 2. Undefined stays
 * undefined, which keeps a mixed value from showing as "NaN".
 */
const asKey = ({ value, write }: Property<unknown>): Property<string> => ({
  value: value === undefined ? undefined : String(Math.round(Number(value))),
  write: (key) => write(Number(key)),
});

/**
 * Shows the numbers 3 and 5 as "3, 5" and reads the typed text back into numbers. A preview is
 * passed on only if the property has one.
 */
const asNumbers = ({ value, write, preview }: Property<unknown>): Property<string> => ({
  value: value === undefined ? undefined : numsOf(value).join(', '),
  write: (text) => write(numsOf(text)),
  ...(preview && { preview: (text) => preview(numsOf(text)) }),
});

/** The controls for a widget's own colours and lines, as far as it paints with them. */
function colorControls(selected: SelectedWidgets, first: WireframeNode, spec: WireframeScreen['look']): unknown[] {
  const { theme } = spec;
  const colors = styleable(theme) ? [...colorUses(first.type)] : [];
  // A theme that cannot be styled leaves both lists empty, and the section then falls away.
  const numbers = (['radius', 'lineW'] as const).filter((key) => styleable(theme) && usualUses(first.type).has(key));
  const color = (key: string) => {
    // An unset colour becomes an empty string, which the box shows as "Theme" and which hides the
    // button for clearing it.
    const property = selected.style(key, (value) => (value === undefined ? '' : solidOf(String(value)))) as Property<string>;
    const isSet = property.value !== '';
    return html`<div class="qz-label is-wide">
      ${styleLabels[key] ?? human(key)}
      <span class="wireframe-color">${colorBox(styleLabels[key] ?? human(key), opaqueColor(property), { whenEmpty: 'Theme' })}${isSet ? selected.clearer(key) : nothing}</span>
    </div>`;
  };
  const number = (key: 'radius' | 'lineW') => {
    // Shows the value in force: the widget's own, else the natural one of its type, else that of
    // the look.
    const property = selected.style(key, (value) => Number(value ?? styleNatural(first, spec, key) ?? look(spec)[key])) as Property<number>;
    return numberBox(styleLabels[key] ?? key, property, { min: STYLE[key].min, max: STYLE[key].max, step: STYLE[key].step, ...wide });
  };
  const keys = [...colors, ...numbers];
  // The resetter receives colours and numbers together, so one press covers the whole section.
  return keys.length === 0 ? [] : [colors.map(color), numbers.map(number), selected.resetter('Look of the theme', keys)];
}

/**
 * A colour without an entry here gets its label from its key.
 */
const styleLabels: Readonly<Record<string, string>> = {
  surface: 'Background',
  fill: 'Fill',
  accent: 'Accent',
  line: 'Outline',
  icon: 'Icons',
  radius: 'Corners',
  lineW: 'Outline width',
};
