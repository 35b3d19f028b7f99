/*
 * Turns one component into one Figma node, which may hold others. `convert` wraps the component in
 * a FigmaSource, finds the converter for its type in a map built from the table, and falls back to
 * a plain box for an unlisted type. The words of simple shapes are not part of that node:
 * `labelOf` supplies them as a separate text. `isConverted` answers from the same map and shape
 * pattern without building anything. A nested wireframe leads back into `figmaTree`, which makes a
 * whole tree for it.
 */
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { TITLEBAR } from '#editor/powerups/base/TitleBar.ts';
import { exportedFrame } from '#editor/powerups/wireframe/export/of-component.ts';
import type { QZ_Wireframe_ID } from '#editor/powerups/wireframe/QZ_Wireframe_ID.ts';
import { controlConverters } from './controls.ts';
import { FigmaSource } from './FigmaSource.ts';
import { FigmaEllipse, FigmaFrame, FigmaLine, type FigmaNode, type FigmaNodeOptions, FigmaRectangle, FigmaText } from './nodes.ts';
import { componentFills, componentStrokes, figmaDashes, noFill, numberOr, type Paint, solidFill } from './paints.ts';
import { figmaTree } from './wireframe.ts';

/**
 * controls.ts imports this as a type only, which leaves no trace at run time, so the two modules
 * do not wait for each other while loading.
 */
export type Converter = (c: FigmaSource) => FigmaNode;

/**
 * These are drawn as white boxes named after their type, iPhone14 becoming 'iPhone14NAME'. The
 * charts below share that table line, while PieChart has a line of its own.
 */
const devices = ['Android14', 'Android7', 'Windows10', 'iPad4', 'iPadPro', 'iPhone14', 'iPhone7', 'iPhoneX'];

export const charts = [
  'AreaChart',
  'BarChart',
  'BubbleChart',
  'DoughnutChart',
  'HorizontalBarChart',
  'HorizontalLineChart',
  'LineChart',
  'PieChart2',
  'RadarChart',
  'ScatterChart',
  'VerticalBarChart',
  'VerticalLineChart',
];

/** The node of a component, by its type's line in the table. */
export function convert(component: QZ_Component): FigmaNode {
  // `converters` is a constant set up further down, so this can run only once the module has
  // finished loading.
  const source = new FigmaSource(component);
  return (converters.get(source.type) ?? fallbackConverter)(source);
}

/**
 * The optional 2 matters beyond labels: Rectangle2 and Rhombus2 have no table line and are drawn
 * by the fallback, yet `isConverted` accepts them through this pattern.
 */
const labelledShapes = /^(Rectangle|Rhombus|Triangle|Circle|Ellipse)2?$/;

/** The words of a box or another shape, which has none itself there. They lie over it. */
export function labelOf(component: QZ_Component): FigmaNode | undefined {
  const c = new FigmaSource(component);
  if (!labelledShapes.test(c.type) || !c.plainText) return undefined;
  // The rotation is added outside because FigmaText drops one that it is given. An angle of 0 is
  // falsy, so nothing is spread and the key stays absent.
  return { ...FigmaText({ name: 'Label', ...c.box, ...c.text('CENTER'), ...c.decoration }), ...(c.rotation.rotation && c.rotation) };
}

const rectangle = (c: FigmaSource, name: string, ...parts: FigmaNodeOptions[]) => FigmaRectangle(Object.assign({ name }, c.box, ...parts));

/**
 * Circles pass no rotation, since turning one changes nothing to see; ellipses do.
 */
const ellipse = (c: FigmaSource, name: string, rotation: FigmaNodeOptions = {}) =>
  FigmaEllipse({ name, ...c.box, ...c.fill(), ...c.strokes(), ...c.shadow, ...rotation });

/**
 * `devices`, `charts` and `controlConverters` are spread while the module loads, so they must
 * exist by then. The converters written as functions are hoisted and may stand below.
 */
const table: [types: string[], converter: Converter][] = [
  [[...devices, ...charts], (c) => rectangle(c, `${c.type}NAME`, { fills: solidFill('#FFFFFF') }, c.rotation)],
  [['PieChart'], (c) => rectangle(c, 'PieChart', { fills: solidFill('#F5F5F5'), strokes: solidFill('#CCCCCC'), cornerRadius: 4 })],
  [['BYOC', 'Captcha', 'Draw', 'Illustration'], (c) => rectangle(c, `${c.type}NAME`, c.fill('#F0F0F0'), c.rotation)],
  [['SVGIcon'], (c) => rectangle(c, 'SVGIcon', c.fill('#F0F0F0'), c.rotation)],
  [['Icon'], (c) => rectangle(c, 'Icon', { fills: noFill() }, c.rotation)],
  [['ImageComp'], image],
  [['Rectangle'], (c) => rectangle(c, 'Rectangle', c.fill(), c.strokes('dash', 'corner'), c.shadow, c.rotation)],
  [['Rhombus'], (c) => rectangle(c, 'Rhombus', c.fill('#FFFFFF'), c.strokes('dash'), c.shadow, c.rotation)],
  [['Triangle'], (c) => rectangle(c, 'Triangle', c.fill(), c.strokes(), c.shadow, c.rotation)],
  [['Triangle2'], (c) => rectangle(c, 'Triangle', c.fill('#FFFFFF'), c.strokes('dash'), c.shadow, c.rotation)],
  [['Circle', 'Circle2'], (c) => ellipse(c, 'Circle')],
  [['Ellipse', 'Ellipse2'], (c) => ellipse(c, 'Ellipse', c.rotation)],
  [['Text'], (c) => FigmaText({ name: 'Text', ...c.box, ...c.text('TOP'), ...c.decoration, ...spacingOf(c) })],
  [['Label'], (c) => FigmaText({ name: 'Label', ...c.box, ...c.text('TOP'), ...c.decoration })],
  [['VDivider'], divider],
  [['VerticalBracket'], (c) => rectangle(c, 'VerticalBracket', { ...ruled(c), dashPattern: [] }, c.rotation)],
  [
    ['HRuler', 'HRuler2'],
    (c) => FigmaLine({ name: 'HorizontalRule', ...c.box, y: c.box.y + c.box.height / 2, ...ruled(c), ...c.rotation }),
  ],
  [['VRuler', 'VRuler2'], verticalRule],
  [['Line'], (c) => FigmaLine({ ...lineGeometry(c), ...ruled(c) })],
  [['Line2'], line],
  [['Wireframe_ID'], wireframe],
  ...controlConverters,
];

/** Whether a component becomes nodes of its own in Figma. Others, such as a table, are shown as a picture. */
export function isConverted({ NAME }: QZ_Component): boolean {
  const type = NAME.replace(/^QZ_/, '');
  return converters.has(type) || labelledShapes.test(type);
}

/**
 * Gives each type name its own entry, so a line for Circle and Circle2 yields two that share a
 * converter. Were a name listed twice, the later line would win.
 */
const converters = new Map(table.flatMap(([types, converter]) => types.map((type) => [type, converter] as const)));

function fallbackConverter(c: FigmaSource): FigmaNode {
  const { strokes, strokeWeight, cornerRadius } = componentStrokes(c.values);
  const fills = resolveComponentFills(c);
  // Without a paint the box turns light grey, so that a kind with no colour, such as Hotspot, can
  // still be seen.
  const look = { fills: fills.length > 0 ? fills : solidFill('#F0F0F0'), strokes, strokeWeight, cornerRadius };
  return rectangle(c, c.type || 'Component', look, c.shadow, c.rotation);
}

/** Hand-drawn kinds have a single colour. */
function resolveComponentFills({ values: { fillType, fillColors, fillColor, fillAlpha } }: FigmaSource): Paint[] {
  // The presence of `fillColors` decides the case, and a missing fill type then counts as solid.
  // Without it the single colour is read.
  return fillColors ? componentFills(fillType || 'solid', fillColors, fillAlpha) : solidFill(fillColor, fillAlpha);
}

/** The thin border that every picture begins with is left out. */
function image(c: FigmaSource): FigmaNode {
  const { borderType, borderWidth, opacity } = c.values;
  const { strokes, strokeWeight } = componentStrokes(c.values);
  // A solid border of width 1 counts as that default and is dropped. A dashed one of width 1 is
  // kept, as is a solid one of 3. A missing width becomes NaN, which is not above 1.
  const hasBorder = (borderType && borderType !== 'none' && borderType !== 'solid') || Number(borderWidth) > 1;
  const look = { fills: solidFill('#E0E0E0'), cornerRadius: c.whole('borderRadius', 0), opacity };
  return rectangle(c, 'Image', look, hasBorder ? { strokes, strokeWeight } : {});
}

function spacingOf({ values }: FigmaSource): FigmaNodeOptions {
  // A line height of 1.5 becomes 150 percent, while 1 and 0 leave Figma's own. Letter spacing is
  // in pixels and may be negative; 0 leaves it unset.
  const [lines, letters] = [numberOr(values.lineHeight, 0), numberOr(values.charSpace, 0)];
  return {
    lineHeight: lines > 0 && lines !== 1 ? { value: lines * 100, unit: 'PERCENT' } : undefined,
    letterSpacing: letters ? { value: letters, unit: 'PIXELS' } : undefined,
  };
}

function divider(c: FigmaSource): FigmaNode {
  const { width, height } = c.box;
  const side = (name: string, x: number) => FigmaRectangle({ name, x, width: 1, height, fills: c.colour('lineColor') });
  // The offsets are 8 apart and count to a dot's top edge, so the middle dot of 4 at -2 is
  // centred. At a height of 100 the dots start at 40, 48 and 56.
  const dot = (offset: number, index: number) =>
    FigmaEllipse({ name: `Dot ${index + 1}`, x: width / 2 - 2, y: height / 2 + offset, width: 4, height: 4, fills: c.colour('btnColor') });
  const children = [side('Left Line', 0), side('Right Line', width - 1), ...[-10, -2, 6].map(dot)];
  // Clipping is switched off because the dots are wider than a thin divider: at a width of 2 they
  // start at -1.
  return FigmaFrame({ name: 'VDivider', ...c.box, children, ...c.rotation, clipsContent: false });
}

/** What it shows, below its title; one that is empty or cannot be read is a box. */
function wireframe(c: FigmaSource): FigmaNode {
  const frame = exportedFrame(c.component as QZ_Wireframe_ID);
  // x and y follow the spread so that they replace the tree's own place with that of the component
  // on this page.
  return frame ? { ...figmaTree(frame), x: c.box.x, y: c.box.y + TITLEBAR } : fallbackConverter(c);
}

function ruled(c: FigmaSource): FigmaNodeOptions {
  const strokeWeight = c.whole('borderWidth', 1);
  return { strokes: c.colour('borderColor'), strokeWeight, dashPattern: figmaDashes(c.values.borderType, strokeWeight) };
}

/** A vertical line: a level one that is turned upward about its start. */
function verticalRule(c: FigmaSource): FigmaNode {
  const { x, y, width, height } = c.box;
  // The line starts at the bottom, as turning it by 90 against the clock makes it run upward. A
  // box at 10, 20 of 4 by 100 gives x 12, y 120 and width 100.
  return FigmaLine({ name: 'VerticalRule', x: x + width / 2, y: y + height, width: height, rotation: 90, ...ruled(c) });
}

function line(c: FigmaSource): FigmaNode {
  // The width of 2 is used only when `componentStrokes` gives no weight. An empty list of strokes
  // likewise gives way to the border colour, so the line does not vanish.
  const { strokes, strokeWeight = c.whole('borderWidth', 2), dashPattern } = componentStrokes(c.values);
  return FigmaLine({ ...lineGeometry(c), strokes: strokes.length > 0 ? strokes : c.colour('borderColor'), strokeWeight, dashPattern });
}

/** Figma turns against the clock. */
function lineGeometry({ component, box }: FigmaSource): FigmaNodeOptions {
  // Missing ends fall back one by one: the start to 0, 0 and the end to the box's top right
  // corner.
  const { startX: x = 0, startY: y = 0, endX = box.x + box.width, endY = box.y } = component.ecoordinates as Record<string, number>;
  // y grows downward on the page, hence the minus. From 100, 100 to 200, 0 the length is about
  // 141.42 and atan2 gives -45 degrees, so the rotation is 45. A line without length gets a width
  // of 1.
  return { x, y, width: Math.hypot(endX - x, endY - y) || 1, rotation: (-Math.atan2(endY - y, endX - x) * 180) / Math.PI };
}
