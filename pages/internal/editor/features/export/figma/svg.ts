/*
 * Draws a node tree as one SVG text. `draw` walks down the tree and returns nested groups, while
 * gradients, clips and shadows add their definitions to one shared list, `defs`, and hand back a
 * reference by id. An id is the length of that list plus one, so nothing may be added between
 * taking an id and pushing its definition. `svgOf` can write the list into the text only after the
 * whole tree is drawn.
 */
import { rounded } from '#contract/powerups/design/fields.ts';
import { type Attributes, joinMarkup, type Markup, none, tag, wordsMarkup } from '#editor/powerups/design/drawing/markup.ts';
import type { FigmaNode } from './nodes.ts';
import type { Colour, FigmaEffect, Paint } from './paints.ts';

/**
 * The fields that `shadowOf` reads from an effect, whose own type leaves them unknown.
 */
interface Shadow {
  readonly radius: number;
  readonly spread: number;
  readonly offset: { readonly x: number; readonly y: number };
  readonly color: Colour;
}

/** Nodes as a drawing, which Figma and other tools take from the clipboard as it is. */
export function svgOf(root: FigmaNode): string {
  const { width, height } = root;
  const defs: Markup[] = [];
  // The copy puts the root at the corner of the view box, wherever it stood, and leaves the given
  // node unchanged.
  const drawn = draw({ ...root, x: 0, y: 0 }, defs);
  const names = { xmlns: 'http://www.w3.org/2000/svg', 'xmlns:xlink': 'http://www.w3.org/1999/xlink' };
  const box = { ...names, width, height, viewBox: `0 0 ${width} ${height}` };
  const drawing = tag('svg', box, defs.length > 0 ? tag('defs', {}, ...defs) : none, drawn);
  // Inkscape knows the address of a picture by its older name only.
  return drawing.replaceAll(/(<image\b[^<>]*?) href="/g, '$1 xlink:href="');
}

function draw(node: FigmaNode, defs: Markup[]): Markup {
  const { type, x, y, width, height, children = [] } = node;
  // A missing or unreadable rotation becomes 0, and then no turn is written.
  const angle = Number(node.rotation) || 0;
  // Lines turn about their start, against the clock.
  const turn = type === 'LINE' ? ` rotate(${-angle})` : ` rotate(${angle} ${width / 2} ${height / 2})`;
  const place = { transform: `translate(${rounded(x)} ${rounded(y)})${angle ? turn : ''}`, opacity: node.opacity as number | undefined };
  const inside = joinMarkup(children.map((child) => draw(child, defs)));
  const picture = typeof node.imageData === 'string' && tag('image', { href: node.imageData, width, height });
  // A ready drawing comes before a picture, and a picture before a shape. `shapeOf` runs only when
  // it is needed, so it adds no gradient that nobody refers to.
  const own = node.drawing || picture || shapeOf(node, defs);
  const filter = own && shadowOf(node, defs);
  // Clips only where a direct child reaches more than 1 beyond the edge. In a frame 100 wide, a
  // child at 60 with a width of 41 ends at 101 and needs no clip; with 42 it does.
  const clip = node.clipsContent === true && children.some((child) => sticksOut(child, node)) ? clipOf(node, defs) : undefined;
  // SVG paints in order, so the node's own shape comes first and its children lie on top. The
  // filter wraps the shape alone, the clip the children alone.
  const content = [filter ? tag('g', { filter }, own) : own, clip ? tag('g', { 'clip-path': clip }, inside) : inside];
  return tag('g', { id: node.name, ...place }, ...content);
}

/** Texts may be a little larger than their letters. */
const sticksOut = ({ type, x, y, width, height }: FigmaNode, around: FigmaNode) =>
  type !== 'TEXT' && (x < -1 || y < -1 || x + width > around.width + 1 || y + height > around.height + 1);

/**
 * The rectangle starts at 0 0 because the clip counts in the coordinates of the node's group,
 * which is already moved into place.
 */
function clipOf({ width, height }: FigmaNode, defs: Markup[]): string {
  const id = `clip-${defs.length + 1}`;
  defs.push(tag('clipPath', { id }, tag('rect', { width, height })));
  return `url(#${id})`;
}

/** The filter of a shadow, in the steps by which Figma knows it as one. */
function shadowOf({ effects, width, height }: FigmaNode, defs: Markup[]): string | undefined {
  const shadows = ((effects ?? []) as (FigmaEffect & Shadow)[]).filter(({ type }) => type === 'DROP_SHADOW');
  if (shadows.length === 0) return undefined;
  // How far the widest shadow gets from the shape: radius 10, spread 2 and offset 0 4 give 10 + 2
  // + 4 = 16. The filter area grows by that on all sides, as a shadow would be cut off at its
  // edge.
  const reach = Math.max(...shadows.map(({ radius, spread, offset: { x, y } }) => radius + spread + Math.max(Math.abs(x), Math.abs(y))));
  // A step without `in` takes the result of the step before it, so their order counts. Multiplying
  // alpha by 127 makes faint parts solid, and `out` then cuts that solid shape from the blurred
  // shadow, so nothing shows through a see-through fill. Each shadow is blended onto the previous
  // one, the first onto the empty ground.
  const steps = shadows.map(({ radius, spread, offset, color: { r, g, b, a = 1 } }, index) =>
    joinMarkup([
      tag('feColorMatrix', { in: 'SourceAlpha', type: 'matrix', values: '0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 127 0', result: 'hardAlpha' }),
      spread ? tag('feMorphology', { radius: Math.abs(spread), operator: spread > 0 ? 'dilate' : 'erode', in: 'SourceAlpha' }) : none,
      tag('feOffset', { dx: offset.x, dy: offset.y }),
      tag('feGaussianBlur', { stdDeviation: radius / 2 }),
      tag('feComposite', { in2: 'hardAlpha', operator: 'out' }),
      tag('feColorMatrix', { type: 'matrix', values: `0 0 0 0 ${r} 0 0 0 0 ${g} 0 0 0 0 ${b} 0 0 0 ${a} 0` }),
      tag('feBlend', { mode: 'normal', in2: index ? `shadow${index - 1}` : 'ground', result: `shadow${index}` }),
    ]),
  );
  const id = `shadow-${defs.length + 1}`;
  const area = { x: -reach, y: -reach, width: width + 2 * reach, height: height + 2 * reach, filterUnits: 'userSpaceOnUse' };
  const ground = tag('feFlood', { 'flood-opacity': 0, result: 'ground' });
  const shape = tag('feBlend', { mode: 'normal', in: 'SourceGraphic', in2: `shadow${shadows.length - 1}`, result: 'shape' });
  // Without sRGB, filters calculate in linear light and the shadow colours would come out
  // different.
  defs.push(tag('filter', { id, ...area, 'color-interpolation-filters': 'sRGB' }, ground, ...steps, shape));
  return `url(#${id})`;
}

/**
 * A node of no other type is a rectangle unless its name is Triangle or Rhombus, so those two
 * names decide the shape. A triangle of 40 by 20 has the points 20,0 40,20 0,20.
 */
function shapeOf(node: FigmaNode, defs: Markup[]): Markup {
  const { type, name, width: w, height: h } = node;
  const look = { ...paint('fill', node.fills, defs), ...lineOf(node, defs) };
  if (type === 'GROUP') return none;
  if (type === 'TEXT') return textOf(node, look);
  if (type === 'LINE') return tag('line', { x1: 0, y1: 0, x2: w, y2: 0, ...lineOf(node, defs) });
  if (type === 'ELLIPSE') return tag('ellipse', { cx: w / 2, cy: h / 2, rx: w / 2, ry: h / 2, ...look });
  if (type === 'VECTOR') return joinMarkup((node.vectorPaths as { data: string }[]).map(({ data }) => tag('path', { d: data, ...look })));
  if (name === 'Triangle') return tag('polygon', { points: `${w / 2},0 ${w},${h} 0,${h}`, ...look });
  if (name === 'Rhombus') return tag('polygon', { points: `${w / 2},0 ${w},${h / 2} ${w / 2},${h} 0,${h / 2}`, ...look });
  // One radius serves all corners: the common one, or else the top left one. It is held to half of
  // each side, so 50 on a box of 40 by 20 becomes 10.
  const radius = Number(node.cornerRadius ?? node.topLeftRadius) || undefined;
  return tag('rect', { width: w, height: h, rx: radius && Math.min(radius, w / 2, h / 2), ...look });
}

const lineOf = ({ strokes, strokeWeight, dashPattern }: FigmaNode, defs: Markup[]): Attributes =>
  Array.isArray(strokes) && strokes.length > 0
    ? {
        ...paint('stroke', strokes, defs),
        'stroke-width': Number(strokeWeight) || 1,
        'stroke-dasharray': Array.isArray(dashPattern) ? dashPattern.join(' ') : undefined,
      }
    : {};

/**
 * Channels from 0 to 1 become two digits each: 0.5 gives 128, written 80, and 0.02 gives 5, padded
 * to 05.
 */
const hex = ({ r, g, b }: Colour) =>
  `#${[r, g, b]
    .map((share) =>
      Math.round(share * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`;

/**
 * Draws the first paint of a list. Without one it writes `none`, because SVG would otherwise fill
 * a shape with black.
 */
function paint(kind: 'fill' | 'stroke', paints: unknown, defs: Markup[]): Attributes {
  const [first] = (Array.isArray(paints) ? paints : []) as Paint[];
  if (!first) return { [kind]: 'none' };
  const opacity = (share: unknown) => (typeof share === 'number' && share < 1 ? share : undefined);
  const stops = first.gradientStops as { position: number; color: Colour }[] | undefined;
  if (!stops) return { [kind]: first.color ? hex(first.color as Colour) : 'none', [`${kind}-opacity`]: opacity(first.opacity) };
  const id = `gradient-${defs.length + 1}`;
  // The first row of the matrix tells the direction: 1 0 runs across, 0 1 runs down, and 0.7071
  // 0.7071 goes to the opposite corner.
  const [[across = 1, down = 0] = []] = (first.gradientTransform ?? []) as number[][];
  const written = stops.map(({ position, color }) =>
    tag('stop', { offset: position, 'stop-color': hex(color), 'stop-opacity': opacity(color.a) }),
  );
  const isRound = first.type === 'GRADIENT_RADIAL';
  defs.push(tag(isRound ? 'radialGradient' : 'linearGradient', { id, ...(!isRound && { x2: across && 1, y2: down && 1 }) }, ...written));
  return { [kind]: `url(#${id})` };
}

/**
 * The position gives the weight, so the order must stay: Semi Bold is the sixth and means 600.
 */
const weights: readonly string[] = ['Thin', 'Extra Light', 'Light', 'Regular', 'Medium', 'Semi Bold', 'Bold', 'Extra Bold', 'Black'];

/** The text in the lines that its box has room for. */
function textOf(node: FigmaNode, look: Attributes): Markup {
  const { family, style } = node.fontName as { family: string; style: string };
  const size = Number(node.fontSize);
  const isItalic = style.endsWith('Italic');
  // 'Bold Italic' becomes 'Bold' and 700. 'Italic' alone leaves nothing, which stands for Regular,
  // and an unknown style ends at 400.
  const weight = (weights.indexOf(style.replace(/ ?Italic$/, '') || 'Regular') + 1) * 100 || 400;
  const canvas = new OffscreenCanvas(1, 1).getContext('2d');
  // The font has to be set before the lines are measured. Without a canvas each width counts as 0
  // and a paragraph stays on one line.
  if (canvas) canvas.font = `${isItalic ? 'italic ' : ''}${weight} ${size}px "${family}"`;
  const lines = String(node.characters)
    .split('\n')
    .flatMap((paragraph) => wrapped(paragraph, (line) => (canvas?.measureText(line).width ?? 0) <= node.width + 1));
  const { value = 120, unit = 'PERCENT' } = (node.lineHeight ?? {}) as { value?: number; unit?: string };
  const step = unit === 'PERCENT' ? (size * value) / 100 : value;
  // Negative when the lines need more than the box: two lines of 12 in a height of 20 leave -4, so
  // centred text starts at -2.
  const free = node.height - lines.length * step;
  const top = { CENTER: free / 2, BOTTOM: free }[String(node.textAlignVertical)] ?? 0;
  const [x, anchor] = { CENTER: [node.width / 2, 'middle'], RIGHT: [node.width, 'end'] }[String(node.textAlignHorizontal)] ?? [0, 'start'];
  const face: Attributes = {
    'font-family': family,
    'font-size': size,
    'font-weight': weight,
    'font-style': isItalic ? 'italic' : undefined,
    'text-anchor': anchor as string,
    'text-decoration': { UNDERLINE: 'underline', STRIKETHROUGH: 'line-through' }[String(node.textDecoration)],
  };
  // The baseline lies a little below the middle of its line. With size 10, step 12 and top 0, the
  // first is at 6 + 3.5 = 9.5 and the second at 21.5.
  const spans = lines.map((line, index) => tag('tspan', { x, y: top + (index + 0.5) * step + size * 0.35 }, wordsMarkup(line)));
  return tag('text', { ...face, ...look }, ...spans);
}

/**
 * Fills each line with as many words as fit. With room for four letters, 'a bb ccc' gives 'a bb'
 * and 'ccc'. A word that is too wide gets a line of its own, unbroken, and an empty paragraph
 * still gives one empty line.
 */
function wrapped(paragraph: string, hasRoom: (words: string) => boolean): string[] {
  const lines: string[] = [];
  let line = '';
  for (const word of paragraph.split(' ')) {
    const longer = line ? `${line} ${word}` : word;
    if (line && !hasRoom(longer)) {
      lines.push(line);
      line = word;
    } else line = longer;
  }
  return [...lines, line];
}
