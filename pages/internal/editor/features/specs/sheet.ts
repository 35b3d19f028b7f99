import { fontFamilyOf } from '#common/fonts/local-fonts.ts';
import { hexToRGB } from '#common/utils/colours.ts';
import { htmlDecode } from '#common/utils/escaping.ts';
import { isRecord } from '#contract/plain-data.ts';
import { sharedStyles } from '../../components/base/box.ts';
import { cssClassesOf, parseCustomCSS, writeDeclarations } from '../../components/base/custom-css.ts';
import { getRefactoredText, writtenText } from '../../components/base/layers.ts';
import { corners, type Font, shadow } from '../../components/base/properties.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { readMergedJSON } from '../../model/sharing/merge.ts';

/** What some kinds have that their sheets show. */
type Inspected = QZ_Component & {
  readonly fontClass?: string;
  readonly monthNames?: readonly string[];
  readonly month?: number;
  readonly year?: number;
  readonly layoutJSON?: { readonly gridLayout?: readonly (readonly { readonly text?: string }[])[] };
};

type Sketched = Partial<Record<'fillType' | 'fillColor' | 'borderColor', string> & Record<'fillAlpha' | 'borderWidth', number>> & {
  readonly qzltcosketchmode?: boolean;
};

/** Shapes have no font and no text in their sheet while nothing is written in them, and indicators never. */
const shapes = /^QZ_(Sketch)?(Section|Rectangle2?|Circle2?|Ellipse2?|Triangle2?|Rhombus)$/;
const indicators = /^QZ_(ProgressBar2?|SlideshowNav)$/;

/** Border and text belong to the crossed box that stands for a missing picture. */
export const showsPicture = (component: QZ_Component): boolean =>
  component.NAME === 'QZ_ImageComp' && Boolean(Reflect.get(component, 'imageID'));

const isWordless = (component: QZ_Component) =>
  indicators.test(component.NAME) || showsPicture(component) || (shapes.test(component.NAME) && writtenText(component).trim() === '');

export const specifiedFont = (component: QZ_Component): Font | undefined =>
  'fontType' in component && !isWordless(component) ? (styled(component) as unknown as Font) : undefined;

/** The cells of a table may differ: the first of its last row stands for them. */
export const bodyCell = ({ layoutJSON }: Inspected): object | undefined => layoutJSON?.gridLayout?.at(-1)?.[0];

function styled(component: QZ_Component): QZ_Component {
  const cell = bodyCell(component);
  return cell ? ({ ...component.e2xml.settings.properties, ...cell, borderShow: true } as never) : component;
}

/** The text content as it is read; nothing for a sheet without that part. A table has tabs between its cells, so that it pastes as one. */
export function getContent(component: Inspected): string | undefined {
  const { NAME, fontClass, monthNames, month = 1, year, layoutJSON } = component;
  if (isWordless(component)) return undefined;
  if (NAME === 'QZ_AdvancedDataGrid') {
    return (layoutJSON?.gridLayout ?? []).map((cells) => `${cells.map(({ text = '' }) => htmlDecode(text)).join('\t')}\n`).join('');
  }
  if (fontClass !== undefined) return getRefactoredText(`Icon Class: ${fontClass}`);
  if (monthNames) return `${monthNames[month - 1] ?? ''} ${year}`;
  return 'text' in component ? writtenText(component).replaceAll('\r', '\n') : undefined;
}

/** The properties that every rule begins with, in this order. A styled table has no others. */
const leading =
  'left top width height color font-family font-size font-weight font-style text-decoration text-align border border-radius'.split(' ');
const needless = new Set(['box-shadow: none', 'background: none', 'letter-spacing: 0px', 'padding: 0px']);

/** The CSS rule for a component, with a declaration in each line: what its aspects draw it with, and then what its user has written. */
export function getCSSCode(component: QZ_Component): string {
  const { NAME, x, y, width, height, angle } = component;
  const isTable = NAME === 'QZ_AdvancedDataGrid';
  const pixels = (length: number) => `${Math.round(length) || 0}px`;
  const drawn = Object.entries(Object.assign({}, ...shownLook(component))).map(([name, value]) => [kebab(name), value]);
  const all: Record<string, unknown> = {
    left: pixels(x),
    top: pixels(y),
    width: pixels(width),
    height: pixels(height),
    ...Object.fromEntries(drawn),
    ...(angle && { transform: `rotate(${angle}deg)` }),
    ...(isTable && { 'text-align': 'center', 'font-family': fontFamilyOf(component as never) }),
  };
  joinSides(all);
  const names = new Set(isTable ? leading : [...leading, ...Object.keys(all)]);
  // A stored value that is no CSS, or more than one value, is left out.
  const lines = [...names]
    .flatMap((name) => (isValid(name, all[name]) ? `${name}: ${all[name]}` : []))
    .filter((line) => !needless.has(line));
  return `.${selectorOf(NAME)} {\n${lines.map((line) => `  ${line};\n`).join('')}}${customCode(component)}`;
}

/** Each part of its drawing that can have CSS of its own has a rule. */
function customCode(component: QZ_Component & { readonly cssJson?: string }): string {
  const styles = readMergedJSON(component.cssJson);
  if (!isRecord(styles)) return '';
  const rules = cssClassesOf(component).map((part) => {
    const lines = writeDeclarations(parseCustomCSS(component.cssJson)[part]).replace(/^(?=.)/gm, '  ');
    return `.${part} {\n${lines && `${lines}\n`}}\n`;
  });
  return `\n\n/* Custom CSS */\n${rules.join('\n')}`;
}

function shownLook(component: QZ_Component): object[] {
  if (showsPicture(component)) return sharedStyles(component, [shadow, corners]);
  const { qzltcosketchmode, fillType, fillColor, fillAlpha = 1, borderWidth, borderColor } = component as QZ_Component & Sketched;
  const usual = sharedStyles(styled(component));
  if (!qzltcosketchmode) return usual;
  // Hand-drawn strokes and hatching are told as what they stand for.
  const background = fillColor && fillType !== 'none' ? hexToRGB(String(fillColor), fillAlpha) : undefined;
  return [...usual, { border: borderWidth ? `${borderWidth}px solid ${borderColor}` : 'none', background }];
}

/** Generations and variants of a kind share their name. */
const selectorOf = (NAME: string) => NAME.replace(/^QZ_|(?<=Window)s10$|\d*(_html)?$/g, '').replace(/^(?![a-z])|[^\w-]/gi, '_');

const kebab = (name: string) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

const isValid = (name: string, value: unknown) =>
  value !== undefined && !/[{}]|\/\*/.test(String(value)) && CSS.supports(name, String(value).replace(/ !important$/, ''));

/** Four sides that are alike are written as one. */
function joinSides(all: Record<string, unknown>): void {
  const sides = ['border-width', 'border-style', 'border-color'];
  for (const name of [...sides, 'border-radius']) {
    const [one, ...others] = String(all[name]).split(/ (?![^(]*\))/);
    if (all[name] !== undefined && others.every((other) => other === one)) all[name] = one;
  }
  const values = sides.map((name) => all[name]);
  if (values.every((value) => value !== undefined && !/ (?![^(]*\))/.test(String(value)))) {
    all.border = values.join(' ');
    for (const name of sides) delete all[name];
  }
  if (String(all.border).includes(' none ')) all.border = 'none';
}
