import { shownColors } from '../../components/base/properties.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { bodyCell, showsPicture } from './sheet.ts';

export interface ColorEntry {
  /** The label. */
  readonly style: string;
  /** The colour as the component stores it. */
  readonly value: string;
}

type Values = Readonly<Record<string, unknown>>;
type Rule = (values: Values) => ColorEntry[];

const first = (value: unknown): unknown => (Array.isArray(value) ? value[0] : value);
const entry = (style: string, value: unknown): ColorEntry[] => (typeof value === 'string' && value ? [{ style, value }] : []);

const single =
  (style: string, name: string): Rule =>
  (values) =>
    entry(style, values[name]);

/** The colours that a fill shows: a gradient has a second one. */
const pair =
  (style: string, prefix: string): Rule =>
  ({ [`${prefix}Type`]: type, [`${prefix}Colors`]: colors }) => {
    if (!Array.isArray(colors)) return [];
    const [one, two] = shownColors(type ?? 'solid', colors);
    return [...entry(style, one), ...entry(`${style} 2`, two)];
  };

/** Hand-drawn kinds and devices have one colour for it. */
const background: Rule = (values) =>
  values.fillColors || values.fillType === 'none'
    ? pair('Background', 'fill')(values)
    : entry('Background', values.fillColor ?? values.bgColor);
const border: Rule = ({ borderType, borderColor, borderColors }) =>
  first(borderType) === 'none' ? [] : entry('Border', first(borderColors) ?? borderColor);
const header = single('Header', 'headerColor');
const selected = pair('Selected Button', 'selectedFill');
const progress = pair('Progress Bar', 'progress');
const font = single('Font', 'fontColor');
const selectedFont = single('Selected Font', 'selectedFontColor');
const headerFont = single('Header Font', 'headerFontColor');
const button = single('Button', 'buttonColor');
const rows = [single('Row Color 1', 'fillColor'), single('Row Color 2', 'fillColor2'), font, headerFont];

/** A sheet lists those of these that its kind has. */
const usual: readonly Rule[] = [
  background,
  pair('Header', 'headerFill'),
  border,
  header,
  single('Week', 'weekColor'),
  single('Icon', 'iconColor'),
  pair('Selected Button', 'button'),
  selected,
  progress,
  single('Line', 'arrowColor'),
  font,
  single('Selected Font', 'selectedItemColor'),
  selectedFont,
  single('Week Font', 'weekFontColor'),
  headerFont,
  button,
  pair('Button', 'buttonFill'),
  single('Shell', 'shellColor'),
  single('Button Bg', 'buttonBackground'),
  single('Line', 'lineColor'),
  single('Progress Bar', 'progressColor'),
  single('Button', 'btnColor'),
  single('Selected', 'selectedColor'),
  single('Thumb', 'thumbColor'),
  single('Thumb', 'scrollColor'),
  single('Pie', 'pieColor'),
  single('Axis', 'axisColor'),
  single('Grid', 'gridColor'),
];

/** The kinds whose lists are shorter, or in another order. */
const own: readonly (readonly [kinds: RegExp, rules: readonly Rule[]])[] = [
  [/^QZ_(Section|Rectangle2|Circle2|Ellipse2)$/, [background, border]],
  [/^QZ_(Captcha|CheckBox|RadioButton|SearchBox(_html)?|Spinner|Icon(Button)?(_html)?)$/, [background, border, font]],
  [/^QZ_BrowserFrame$/, [background, border, header, button, font]],
  [/^QZ_SlideshowNav$/, [background, border, selected]],
  [/^QZ_NavBar(_html)?$/, [border, selected, font, selectedFont]],
  [/^QZ_ProgressBar2$/, [background, border, progress]],
  [/^QZ_DataGrid$/, [pair('Header', 'headerFill'), border, ...rows]],
  [/^QZ_SketchDataGrid$/, [single('Header', 'headerFillColor'), single('Border', 'borderColor'), ...rows]],
];

/** The colours that a component uses, by the labels of its kind. The style guide counts every property that holds one instead, to replace them all. */
export function colorEntriesOf(component: QZ_Component): ColorEntry[] {
  const { NAME, e2xml } = component;
  if (showsPicture(component)) return [];
  const [, rules = usual] = own.find(([kinds]) => kinds.test(NAME)) ?? [];
  return rules.flatMap((rule) => rule({ ...e2xml.settings.properties, ...bodyCell(component) }));
}
