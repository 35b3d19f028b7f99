/*
 * Builds Figma frames and groups for components that need several nodes, such as a button with its
 * words or a slider with its thumb. The exported table pairs type names with converters, and
 * converters.ts spreads it into its own table, from which a component's type picks one. A
 * converter reads size, colours and words from a FigmaSource and hands merged options to the node
 * builders, where a later part outdoes an earlier one. Children are placed from the control's own
 * corner, while the enclosing node takes its place on the page from `c.box`.
 */
import type { Converter } from './converters.ts';
import type { FigmaSource } from './FigmaSource.ts';
import { FigmaEllipse, FigmaFrame, FigmaGroup, type FigmaNode, type FigmaNodeOptions, FigmaRectangle, FigmaText } from './nodes.ts';
import { numberOr, solidFill } from './paints.ts';
import { decodedReferences } from './texts.ts';

/**
 * An icon outside this map yields undefined, which CheckBox2 turns into '☑'. The key type is
 * unknown so that `c.values.icon` can be looked up without a check of its type.
 */
const checkGlyphs = new Map<unknown, string>([
  ['fa-square-o', '☐'],
  ['fa-check-circle-o', '◉'],
  ['fa-circle-o', '○'],
  ['fa-toggle-on', '◉'],
  ['fa-toggle-off', '○'],
]);

/** The kinds that become a frame or a group of several nodes. */
export const controlConverters: [types: string[], converter: Converter][] = [
  [
    ['Button'],
    (c) => field(c, 'Button', { name: 'Label', ...inset(c, 0), ...c.text('CENTER'), characters: c.plainText || 'Button', ...c.decoration }),
  ],
  [['Button2'], (c) => field(c, 'Button', { name: 'Label', ...size(c), ...c.text('CENTER'), ...c.decoration }, c.rotation)],
  [['TextInput'], (c) => field(c, 'TextInput', { name: 'Placeholder', ...inset(c, 5), ...c.text('CENTER', 'LEFT') })],
  [['TextInput2'], (c) => field(c, 'TextInput', { name: 'Placeholder', ...indented(c), ...c.text('CENTER', 'LEFT'), ...c.decoration })],
  [['TextArea'], (c) => field(c, 'TextArea', { name: 'Content', ...inset(c, 5, true), ...c.text('TOP', 'LEFT') })],
  [['TextArea2'], (c) => field(c, 'TextArea', { name: 'Content', ...indented(c, true), ...c.text('TOP'), ...c.decoration })],
  [['Note'], note],
  [['Section'], section],
  [['Breadcrumb'], breadcrumb],
  [['CheckBox'], (c) => choice(c, 'Checkbox', 'CheckIcon', '☑', { label: { characters: c.plainText || 'Checkbox' } })],
  [['RadioButton'], (c) => choice(c, 'RadioButton', 'RadioIcon', '◉', { label: { characters: c.plainText || 'Radio' } })],
  [
    ['CheckBox2'],
    (c) => choice(c, 'Checkbox', 'CheckIcon', checkGlyphs.get(c.values.icon) ?? '☑', { ...sized(c), fills: c.colour('iconColor') }),
  ],
  [['RadioButton2'], (c) => choice(c, 'RadioButton', 'RadioIcon', c.values.selected === false ? '○' : '◉', sized(c))],
  [['ToggleButton'], toggle],
  [['ColorPicker'], colorPicker],
  [['ProgressBar'], (c) => progressBar(c, { fills: solidFill('#4CAF50') })],
  [
    ['ProgressBar2'],
    (c) => progressBar(c, { fills: hasAny(c.values.progressColors) ? c.namedFill('progress') : solidFill('#363434') }, 'dash'),
  ],
  [['HorizontalSlider'], slider],
  [['Rating'], rating],
  [['VScrollBar', 'VScrollBar2'], scrollBar],
];

/**
 * `parts` are merged last, so they can replace the name, the box or the clipping, and among them
 * the last wins. With clipping on, words that reach past the box are cut off.
 */
function frame(c: FigmaSource, name: string, children: FigmaNode[], ...parts: FigmaNodeOptions[]): FigmaNode {
  return FigmaFrame(Object.assign({ name, children, clipsContent: true }, c.box, ...parts));
}

/**
 * `own` is merged after the common fill, strokes and shadow. Note relies on this to put its yellow
 * and its empty dash pattern in their place, and Button2 passes its rotation here.
 */
function field(c: FigmaSource, name: string, text: FigmaNodeOptions, own: FigmaNodeOptions = {}): FigmaNode {
  return frame(c, name, [FigmaText(text)], c.fill(), c.strokes('dash', 'corner'), c.shadow, own);
}

/**
 * x and y are left out: a child counts from its parent's corner, so spreading the whole box into
 * it would add the place on the page a second time.
 */
function size({ box: { width, height } }: FigmaSource): FigmaNodeOptions {
  return { width, height };
}

/** The padding on both sides, with `isAround` above and below too. */
function inset(c: FigmaSource, usual: number, isAround = false): FigmaNodeOptions {
  const padding = c.whole('textPadding', usual);
  // A small control still gets a text box of 20. With a padding of 5, a width of 100 gives 100 -
  // 10 = 90, while 25 would give 15 and is raised to 20.
  const less = (length: number) => Math.max(20, length - 2 * padding);
  return { ...size(c), x: padding, width: less(c.box.width), ...(isAround && { y: padding, height: less(c.box.height) }) };
}

/** The padding on the left only, with `isAround` above too. */
function indented(c: FigmaSource, isAround = false): FigmaNodeOptions {
  const padding = c.whole('textPadding', 5);
  // The padding is taken off once, as the text runs to the far edge: 100 by 50 with a padding of 8
  // gives x 8, y 8, width 92 and height 42.
  return { ...size(c), x: padding, width: c.box.width - padding, ...(isAround && { y: padding, height: c.box.height - padding }) };
}

/** One character in the middle of its box. */
function sign(options: FigmaNodeOptions): FigmaNode {
  // `options` come last, so a caller's fills replace the black, which stays when that key is
  // absent.
  return FigmaText({ fills: solidFill('#000000'), textAlignHorizontal: 'CENTER', textAlignVertical: 'CENTER', ...options });
}

/**
 * An empty list counts as none, so callers fall back to their default colour. A true answer also
 * lets TypeScript accept `fillColors[0]` in the rating.
 */
function hasAny(list: unknown): list is unknown[] {
  return Array.isArray(list) && list.length > 0;
}

function note(c: FigmaSource): FigmaNode {
  const text = { name: 'NoteText', ...inset(c, 10, true), ...c.text('TOP', 'LEFT'), characters: c.plainText || 'Note' };
  // The empty pattern replaces the one from the common strokes, so a note's border is unbroken
  // whatever its border type.
  return field(c, 'Note', text, { ...c.fill('#FFFFA5'), dashPattern: [] });
}

function section(c: FigmaSource): FigmaNode {
  // The label's height follows the font: a size of 12 gives 22. Its width leaves 10 free on both
  // sides.
  const place = { x: 10, y: 5, width: c.box.width - 20, height: c.whole('fontSize', 12) + 10 };
  return field(c, 'Section', { name: 'Label', ...place, ...c.text('TOP'), ...c.decoration });
}

function breadcrumb(c: FigmaSource): FigmaNode {
  // Blank items vanish, because flatMap flattens the empty list that stands in for them: 'a, ,b,c'
  // becomes a, b and c, so no two dividers meet.
  const items = c.plainText.split(',').flatMap((item) => item.trim() || []);
  const characters = items.join(` ${decodedReferences(String(c.values.dividerType || '>'))} `);
  const text = { name: 'Breadcrumb', ...size(c), x: 5, width: c.box.width - 5, ...c.text('CENTER', 'LEFT'), characters, ...c.decoration };
  return frame(c, 'Breadcrumb', [FigmaText(text)]);
}

type ChoiceLook = Pick<FigmaNodeOptions, 'fills'> & { readonly iconSize?: number; readonly label: FigmaNodeOptions };

function sized(c: FigmaSource): ChoiceLook {
  return { iconSize: c.whole('iconSize', 20), label: c.decoration };
}

/**
 * Puts the icon and the words side by side in a group. `paint` holds `fills` only if the caller
 * gave it, so the plain kinds keep the black of `sign`. `label` is spread last and can replace the
 * words.
 */
function choice(
  c: FigmaSource,
  name: string,
  iconName: string,
  characters: string,
  { iconSize = 20, label, ...paint }: ChoiceLook,
): FigmaNode {
  const { width, height } = c.box;
  const icon = sign({ name: iconName, width: iconSize + 4, height, characters, fontSize: iconSize, ...paint });
  // The words begin one unit after the icon's box: an icon of 16 has a box of 20, and its label
  // starts at 21. In a narrow control the label keeps a width of 20.
  const place = { x: iconSize + 5, width: Math.max(20, width - iconSize - 5), height };
  return FigmaGroup({ name, ...c.box, children: [icon, FigmaText({ name: 'Label', ...place, ...c.text('CENTER', 'LEFT'), ...label })] });
}

function toggle(c: FigmaSource): FigmaNode {
  const { width, height } = c.box;
  const border = c.whole('borderWidth', 1);
  // The knob stays two border widths clear of the top and bottom: a height of 30 and a border of 1
  // give (30 - 4) / 2 = 13.
  const radius = (height - 4 * border) / 2;
  // Only an explicit false is off; a missing value counts as on. At 60 by 30 with a border of 1,
  // on gives 60 - 15 - 1 - 13 = 31 and off gives 15 + 1 - 13 = 3.
  const x = (c.values.selected === false ? height / 2 + border : width - height / 2 - border) - radius;
  const track = FigmaRectangle({ name: 'Track', width, height, ...c.fill(), ...c.strokes(), cornerRadius: Math.round(height / 2) });
  const knob = FigmaEllipse({
    name: 'Knob',
    x,
    y: height / 2 - radius,
    width: 2 * radius,
    height: 2 * radius,
    fills: c.namedFill('button'),
  });
  return FigmaGroup({ name: 'Toggle', ...c.box, children: [track, knob] });
}

function colorPicker(c: FigmaSource): FigmaNode {
  const { width, height } = c.box;
  // Taking 30 off the width leaves 5 on either side of the preview and 20 for the arrow: at 120
  // the preview spans 5 to 95 and the arrow 100 to 120.
  const place = { x: 5, y: 5, width: Math.max(10, width - 30), height: height - 10 };
  const preview = FigmaRectangle({ name: 'ColorPreview', ...place, fills: c.colour('selectedColor', '#f44336') });
  const arrow = sign({ name: 'DropdownArrow', x: width - 20, width: 20, height, characters: '▼', fontSize: 10 });
  return frame(c, 'ColorPicker', [preview, arrow], c.fill(), c.strokes('corner'));
}

/**
 * The length that the value covers, shared by the progress bars and the slider: 25 percent of a
 * width of 200 is 50. The 30 stands in for a missing percentage, not for a 0.
 */
function reached(c: FigmaSource): number {
  return (c.box.width * c.amount('percentage', 30, 100)) / 100;
}

function progressBar(c: FigmaSource, paint: FigmaNodeOptions, ...added: 'dash'[]): FigmaNode {
  const progress = FigmaRectangle({ name: 'Progress', width: reached(c), height: c.box.height, ...paint });
  return frame(c, 'ProgressBar', [progress], c.fill(), c.strokes('corner', ...added));
}

function slider(c: FigmaSource): FigmaNode {
  const { width, height } = c.box;
  const [thickness, radius] = [c.whole('lineThickness', 2), c.whole('btnSize', 10)];
  const bar = { y: height / 2 - thickness / 2, height: thickness, cornerRadius: 15 };
  // `btnSize` serves as a radius, so 10 makes a thumb 20 wide. Its centre lies at the reached
  // length, which puts x at -10 for 0 percent.
  const thumb = { x: reached(c) - radius, y: height / 2 - radius, width: 2 * radius, height: 2 * radius };
  const children = [
    FigmaRectangle({ name: 'Track', ...bar, width, fills: c.colour('lineColor', '#9c9999') }),
    FigmaRectangle({ name: 'Value', ...bar, width: reached(c), fills: c.colour('progressColor', '#363434') }),
    FigmaEllipse({ name: 'Thumb', ...thumb, fills: c.colour('btnColor', '#cccccc') }),
  ];
  // A group does not clip, so the thumb can hang over either end of the track, which a clipping
  // frame would cut.
  return FigmaGroup({ name: 'Slider', ...c.box, children });
}

function rating(c: FigmaSource): FigmaNode {
  const { fillColors, fillAlpha } = c.values;
  const spacing = c.box.width / 5;
  // A star fills 0.8 of its slot or of the height, whichever is smaller. At 100 by 20 the slots
  // are 20 wide and the side is 16, so the stars start at 2, 22, 42, 62 and 82.
  const side = 0.8 * Math.min(spacing, c.box.height);
  // Just the first colour of the list is used, and an alpha of 0 counts as 1.
  const filled = { characters: '★', fills: solidFill(hasAny(fillColors) ? fillColors[0] : '#000000', numberOr(fillAlpha, 1) || 1) };
  const star = (index: number) =>
    sign({
      name: `Star_${index + 1}`,
      x: spacing * index + (spacing - side) / 2,
      y: (c.box.height - side) / 2,
      width: side,
      height: side,
      fontSize: side,
      ...(index < c.amount('rating', 1, 5) ? filled : { characters: '☆', fills: c.colour('borderColor') }),
    });
  return FigmaGroup({ name: 'Rating', ...c.box, children: [0, 1, 2, 3, 4].map(star) });
}

function scrollBar(c: FigmaSource): FigmaNode {
  const width = c.box.width - 4;
  const look = { fills: c.colour('scrollColor', '#888888'), cornerRadius: Math.max(1, width / 2) };
  // The thumb is a fixed picture of 0.3 of the height at the top, since no scroll position is
  // read. A bar 16 wide gets a thumb of 12 with a corner radius of 6.
  const thumb = FigmaRectangle({ name: 'Thumb', x: 2, y: 2, width, height: 0.3 * c.box.height, ...look });
  return frame(c, 'VScrollBar', [thumb], c.fill('#F0F0F0'), c.strokes('corner'));
}
