/*
 * Builds the panel section for texts, and a font control that serves other elements with letters
 * too. Most controls are properties that translate between what is stored and what is shown, such
 * as a share and a percentage. Size is the one that may change more than its own value: it goes
 * through `withSize`, which measures the words and can widen the box and shift it in the same
 * write.
 */
import { html } from 'lit';
import { fontField } from '#common/fonts/font-field.ts';
import { choice, colorBox, dropDown, numberBox, slider, toggleButton } from '#common/widgets/controls.ts';
import { type DesignFill, type ElementOf, FONT_NAME, pageOf } from '#contract/powerups/design.ts';
import type { TitledSection } from '../../stage/Sections.ts';
import type { Labelled } from '../drawing/text/fonts.ts';
import { textWidth } from '../drawing/text/layout.ts';
import { grownWidth, growthOf, widened } from '../growing.ts';
import { fillControls } from './fill-controls.ts';
import type { SelectionPart } from './SelectionPart.ts';
import { labelledControl } from './shapes.ts';

const weights: Readonly<Record<string, string>> = {
  100: 'Thin',
  200: 'Extra light',
  300: 'Light',
  400: 'Regular',
  500: 'Medium',
  600: 'Semibold',
  700: 'Bold',
  800: 'Extra bold',
  900: 'Black',
};

export const aligns = {
  left: { label: 'Left', icon: 'align-left' },
  center: { label: 'Centred', icon: 'align-center' },
  right: { label: 'Right', icon: 'align-right' },
} as const;

/** The fonts that the design has already come first. */
export const fontControl = <Element extends Labelled>(part: SelectionPart<Element>, used: readonly string[]): unknown =>
  labelledControl(
    'Font',
    fontField('Font', part.field<string>('font'), {
      used,
      usedTitle: 'Used in this design',
      takesOthers: true,
      takes: (family) => FONT_NAME.test(family),
    }),
  );

/** Words that have room beside them stay on their line when their letters grow. */
function withSize(element: ElementOf<'text'>, size: number, pageWidth: number): { size: number; w?: number; x?: number } {
  const { w } = element;
  const larger = { ...element, size };
  // Rounded up with one to spare, so that rounding does not break the line: words of 200.4 need
  // 202.
  const needed = Math.ceil(textWidth(larger)) + 1;
  // Words that wrap already, or that would be wider than the page, just get their new size and
  // wrap within the old width.
  if (textWidth(element) > w || needed > pageWidth) return { size };
  // A box that grows with its words takes the larger of the two widths, even where the words would
  // fit the present one.
  if (growthOf(element, pageWidth)) return { size, ...widened(element, Math.max(needed, grownWidth(larger, pageWidth))) };
  return needed <= w ? { size } : { size, ...widened(element, needed) };
}

export function textSections(
  part: SelectionPart<ElementOf<'text'>>,
  palette: readonly string[],
  fonts: readonly string[],
): TitledSection[] {
  // The list knows hundreds only, so a stored 650 shows as 700. The stored number stays until
  // another weight is chosen.
  const weight = part.property(
    ({ weight = 400 }) => String(Math.round(weight / 100) * 100),
    (value) => ({ weight: Number(value) }),
  );
  // Texts may have just a `color`. A new value goes to `fill`, which is read first from then on.
  const fill = part.property<DesignFill>(
    ({ fill, color }) => fill ?? color,
    (value) => ({ fill: value }),
  );
  // Switches that share a key exclude each other: "Numbers" writes `number` over the `bullet` in
  // `list`, which turns "Bullets" off. Underline and strike through do the same with `deco`.
  const flag = (key: string, on: unknown = true) =>
    part.property(
      (element) => Reflect.get(element, key) === on,
      (isOn) => ({ [key]: isOn ? on : undefined }),
    );
  // Stored as a share and shown in percent with one decimal: 0.125 reads 12.5 and is written back
  // as 0.125.
  const spacing = part.property(
    ({ ls = 0 }) => Math.round(ls * 1000) / 10,
    (share) => ({ ls: share / 100 }),
  );
  const accent = part.property(
    ({ accent = '' }) => accent,
    (color) => ({ accent: color || undefined }),
  );
  const { document } = part.stage.work;
  // Without a page the width is 0, which the words always exceed, so that just the size changes.
  const size = part.property<number>(
    (element) => element.size,
    (value, element) => withSize(element, value, pageOf(document)?.w ?? 0),
  );
  const controls = [
    fontControl(part, fonts),
    numberBox('Size', size, { min: 1, max: 4000, icon: 'letter-t' }),
    dropDown('Weight', weight, weights),
    fillControls('Colour', fill, { palette, isForLetters: true }),
    labelledControl('Highlights, bullets and numbers', colorBox('Highlight colour', accent, { palette, whenEmpty: 'As the text' })),
    html`<p class="qz-quiet is-wide">Write **bold**, *italic* and ==highlighted== words.</p>`,
    choice('Align', part.field<keyof typeof aligns>('align'), aligns, { width: 'wide' }),
    html`<div class="qz-line is-wide">
      ${toggleButton('Italic', flag('italic'), 'italic')}${toggleButton('Underline', flag('deco', 'underline'), 'underline')}
      ${toggleButton('Strike through', flag('deco', 'strike'), 'strikethrough')}${toggleButton('Capitals', flag('upper'), 'letter-case-upper')}
      ${toggleButton('Bullets', flag('list', 'bullet'), 'list')}${toggleButton('Numbers', flag('list', 'number'), 'list-numbers')}
    </div>`,
    numberBox('Line height', part.field<number>('lh'), { min: 0.5, max: 5, step: 0.05, icon: 'line-height' }),
    numberBox('Letter spacing', spacing, { min: -50, max: 500, decimals: 1, unit: '%', icon: 'letter-spacing' }),
    slider('Curve', part.field('curve', 0), { min: -100, max: 100, step: 1, toText: String }),
  ];
  return [['text', 'Text', controls]];
}
