/*
 * Builds the panel's controls for how words look, over one or many widgets. The targets are found
 * first, with groups replaced by their content; the controls then read the common value of each
 * style and write it to all targets through SelectedWidgets. The font takes a way of its own: it
 * is previewed at once and stored after its letters have loaded or a time limit has passed.
 */
import { html, nothing } from 'lit';
import { fontField } from '#common/fonts/font-field.ts';
import { colorBox, dropDown, numberBox, type Property, switchBox } from '#common/widgets/controls.ts';
import type { Stage } from '#stage/Stage.ts';
import { opaqueColor } from '../base/PowerUpToolbar.ts';
import { blockOf, type WireframeNodes } from './document/blocks.ts';
import type { wireframeChanges } from './document/changes.ts';
import { isGroup } from './document/containers.ts';
import type { WireframeScreen } from './document/screen.ts';
import { solidOf } from './drawing/looks/colors.ts';
import { isFontName, STYLE } from './drawing/looks/style.ts';
import { hasTypography, styleNatural } from './drawing/looks/style-uses.ts';
import { look, styleable } from './drawing/looks/themes.ts';
import { loadFont } from './drawing/words/fonts.ts';
import { usualLeading } from './drawing/words/measure.ts';
import { SelectedWidgets } from './properties/SelectedWidgets.ts';

/** The widgets with words among these. In the place of a group stand those in it, however deep. */
export function typeTargets(nodes: WireframeNodes, chosen: WireframeNodes): WireframeNodes {
  // A group has no words of its own, so its block takes its place; the group nodes that come along
  // in it are dropped below.
  const all = chosen.flatMap((node) => (isGroup(node) ? blockOf(nodes, [node.id]) : node));
  return all.filter((node) => !isGroup(node) && hasTypography(node.type));
}

/** How the words of all these widgets look. The fonts that the screen has already are offered first. */
export function typeControls(
  stage: Stage<WireframeScreen>,
  targets: WireframeNodes,
  spec: WireframeScreen['look'],
  all: WireframeNodes,
): unknown[] {
  if (targets.length === 0) return [];
  const selected = new SelectedWidgets(stage, targets);
  const color = selected.style('text', (value) => (value === undefined ? '' : solidOf(String(value)))) as Property<string>;
  // Each widget counts with the size it is drawn in: its own, else the natural one, else 14. Sizes
  // 14 and 14 show 14, while 14 and 16 leave the field without a value.
  const sizes = new Set(targets.map((node) => Number(node.style?.size ?? styleNatural(node, spec, 'size') ?? 14)));
  const size = { ...selected.style('size', Number), value: sizes.size === 1 ? [...sizes][0] : undefined } as Property<number>;
  const number = (key: 'leading' | 'tracking', usual: number) => {
    // The widget's own value goes before that of the look, and that before the usual one, so a
    // widget with no style still shows a number.
    const values = new Set(targets.map(({ style }) => Number(style?.[key] ?? look(spec)[key] ?? usual)));
    return { ...selected.style(key, Number), value: values.size === 1 ? [...values][0] : undefined } as Property<number>;
  };
  // A missing weight is shown as the 'usual' entry, and choosing that entry writes an empty value
  // instead of a number.
  const weight = selected.style('weight', (value) => String(value ?? usual)) as Property<string>;
  const italic = selected.style('italic', (value) => value === true) as Property<boolean>;
  const font = selected.style('font', (value) => value ?? '') as Property<string>;
  // The frame's font comes first, then those of all widgets; the set drops doubles and the filter
  // drops widgets without a font.
  const used = new Set([spec.font, ...all.map(({ style }) => style?.font)].filter((family) => typeof family === 'string' && family !== ''));
  return [
    styleable(spec.theme)
      ? html`<div class="qz-label is-wide">
          Colour
          <span class="wireframe-color">${colorBox('Words', opaqueColor(color), { whenEmpty: 'Theme' })}${color.value === '' ? nothing : selected.clearer('text')}</span>
        </div>`
      : nothing,
    styleable(spec.theme)
      ? html`<div class="qz-label is-wide">Font${fontField('Font', { ...font, write: (family) => void setFont(stage, selected.ids, family) }, { whenEmpty: 'Font of the theme', used: [...used] as string[], takes: isFontName })}</div>`
      : nothing,
    numberBox('Size', size, { min: STYLE.size.min, max: STYLE.size.max, decimals: 1, icon: 'letter-t' }),
    numberBox('Line height', number('leading', usualLeading), {
      min: STYLE.leading.min,
      max: STYLE.leading.max,
      step: 0.05,
      icon: 'line-height',
    }),
    numberBox('Letter spacing', number('tracking', 0), {
      min: STYLE.tracking.min,
      max: STYLE.tracking.max,
      step: 0.1,
      unit: 'px',
      icon: 'letter-spacing',
    }),
    dropDown('Weight', { ...weight, write: (text) => weight.write(text === usual ? '' : (Number(text) as never)) }, weights),
    switchBox('Italic', { ...italic, write: (isOn) => italic.write((isOn || '') as never) }, { width: 'wide' }),
    selected.resetter('Text of the theme', ['text', 'font', 'size', 'weight', 'italic', 'leading', 'tracking'], ['textSize']),
  ];
}

/** Shows a font at once, and stores it when its letters are known, as the heights of the words go by them. */
async function setFont(stage: Stage<WireframeScreen>, ids: readonly string[], family: string): Promise<void> {
  // An empty family becomes undefined, so that no font is set. The ids are kept from the start, as
  // the selection may change during the wait.
  const fields = { ids, style: { font: family || undefined } };
  stage.work.preview?.('setstyle', fields);
  // Whichever is first ends the wait, so a font that does not load still gets stored after three
  // seconds.
  await Promise.race([loadFont(family), new Promise((resolve) => setTimeout(resolve, longestWait))]);
  stage.change<typeof wireframeChanges, 'setstyle'>('setstyle', fields);
}

/** In milliseconds. */
const longestWait = 3000;

/** A list takes no empty value. */
const usual = 'usual';
/**
 * The keys are the texts that the weight property above reads and writes: '700' is stored as the
 * number 700.
 */
const weights: Readonly<Record<string, string>> = {
  [usual]: 'Usual',
  300: 'Light',
  400: 'Regular',
  500: 'Medium',
  600: 'Semibold',
  700: 'Bold',
  800: 'Heavy',
};
