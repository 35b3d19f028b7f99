/*
 * Turns a recorded wireframe into a tree of Figma nodes. The notes under the widgets come first,
 * then a frame for each widget, then the notes over them, and this order is the stacking order.
 * One function picks the node for each kind of note, and small helpers give it place, outline and
 * colours in Figma's terms. Pictures are not fetched here: such a node leaves with an address and
 * empty fills, and the last function collects these nodes from the finished tree.
 */
import { cutText } from '#contract/cut-text.ts';
import { ICONS } from '#editor/powerups/wireframe/drawing/icons.ts';
import { gradientOf } from '#editor/powerups/wireframe/drawing/looks/colors.ts';
import { glassShadow, type ShadowLayer } from '#editor/powerups/wireframe/drawing/looks/shadows.ts';
import type { WireframeTheme } from '#editor/powerups/wireframe/drawing/looks/themes.ts';
import { r1 } from '#editor/powerups/wireframe/drawing/pen/definitions.ts';
import type { ImageNote, LineNote, Note, OutlinePaint, ShapePaint } from '#editor/powerups/wireframe/drawing/pen/notes.ts';
import { cropFrame, shownIn } from '#editor/powerups/wireframe/drawing/pen/svg.ts';
import { textWidth } from '#editor/powerups/wireframe/drawing/words/measure.ts';
import { parseColor } from '#editor/powerups/wireframe/export/colors.ts';
import type { FrameRecord, WidgetLayer } from '#editor/powerups/wireframe/export/layers.ts';
import { familyOf, shownWords, type TextNote } from '#editor/powerups/wireframe/export/words.ts';
import { FigmaEllipse, FigmaFrame, FigmaLine, type FigmaNode, type FigmaNodeOptions, FigmaRectangle } from './nodes.ts';
import type { FigmaEffect, Paint } from './paints.ts';
import { fontStyleToFigma } from './texts.ts';
import { vector } from './vectors.ts';

/** A screen as a frame, in which each widget is a frame of its own. */
export function figmaTree({ theme, under, over, nodes, title, w, h }: FrameRecord): FigmaNode {
  const children = [
    ...under.flatMap((note) => figNote(note, theme)),
    ...nodes.map((layer) => figLayer(layer)),
    ...over.flatMap((note) => figNote(note, theme)),
  ];
  return FigmaFrame({ name: title || 'Wireframe', width: w, height: h, fills: [], children, clipsContent: true });
}

function figLayer(layer: WidgetLayer): FigmaNode {
  const { shapes, theme, label, x, y, w, h } = layer;
  const children = shapes.flatMap((note) => figNote(note, theme));
  // A widget does not clip, unlike the screen around it, so outlines and shadows that reach past w
  // by h still show.
  const frame = FigmaFrame({ name: label, x: r1(x), y: r1(y), width: w, height: h, fills: [], children, clipsContent: false });
  // The shadow is set on a node that is already among the children, so the frame has to hold these
  // same objects, not copies.
  return figShadow(layer, children, frame);
}

/** The first box of a widget throws its shadow, or else its frame. */
export function figShadow({ shadow }: Pick<WidgetLayer, 'shadow'>, own: readonly FigmaNode[], frame: FigmaNode): FigmaNode {
  // Only the widget's direct nodes are searched, from the bottom up. Lines, vectors, texts and
  // nested frames do not count as a box.
  const box = own.find(({ type }) => type === 'RECTANGLE' || type === 'ELLIPSE') ?? frame;
  // This replaces the effects of the box, also those that a rect note with a shadow of its own has
  // brought along.
  if (shadow) box.effects = effectsOf(shadow);
  return frame;
}

const effectsOf = (shadow: readonly ShadowLayer[]): FigmaEffect[] =>
  shadow.map(({ dx, dy, blur, color, opacity }) => {
    // A colour that cannot be parsed gives a black shadow. The strength comes from the layer's
    // opacity alone, not from the colour's own alpha.
    const { r, g, b } = parseColor(color) ?? { r: 0, g: 0, b: 0 };
    const a = Math.round(Math.min(1, opacity) * 1000) / 1000;
    const look = { visible: true, blendMode: 'NORMAL', radius: blur, spread: 0, offset: { x: dx, y: dy } };
    // Figma counts colour channels from 0 to 1, so 255 becomes 1 and 51 becomes 0.2.
    return { type: 'DROP_SHADOW', ...look, color: { r: r / 255, g: g / 255, b: b / 255, a } };
  });

function figNote(note: Note, T: WireframeTheme): FigmaNode[] {
  switch (note.k) {
    case 'text':
      return [figText(note, T)];
    case 'rect': {
      // The note only says that it has a shadow; the layers are the same for all such boxes.
      const effects = note.shadow ? effectsOf(glassShadow) : [];
      return [
        FigmaRectangle({
          name: note.paper ? 'Screen' : 'Box',
          ...placed(note),
          ...filled(note),
          cornerRadius: r1(note.r),
          effects,
        }),
      ];
    }
    case 'ellipse':
      return [FigmaEllipse({ name: 'Ellipse', ...placed(note), ...filled(note) })];
    case 'line':
      return [figLine(note)];
    case 'image':
      return [figPicture(note, T)];
    case 'icon': {
      const scale = note.w / 24;
      // From a scale of 0.5 upwards the stroke stays 1.8 wide. Below that it thins with the icon:
      // 12 wide still gives 1.8, but 6 wide has scale 0.25 and gives 0.45 / 0.5 = 0.9.
      const look = { fills: [], ...stroked({ stroke: note.color, sw: (1.8 * scale) / Math.max(scale, 0.5) }) };
      const outline = ICONS[note.name];
      const box = { name: 'Icon', ...placed(note) };
      // A name without an outline in ICONS still leaves a mark: an ellipse of the icon's size with
      // the same stroke.
      return [outline ? vector(outline, note.x, note.y, scale, { name: note.name, ...look }) : FigmaEllipse({ ...box, ...look })];
    }
    case 'path':
      // The stroke width is given in the units of the path, so it has to grow with the shape: 2 at
      // scale 3 becomes 6.
      return [vector(note.d, note.x, note.y, note.scale, { name: 'Shape', ...filled({ ...note, sw: note.sw * note.scale }) })];
    case 'poly': {
      // The points 0,0 and 10,0 and 10,5 become "M0 0L10 0L10 5Z"; an open line lacks the Z. They
      // carry their own position, hence no offset and scale 1 below.
      const d = `M${note.points.map((point) => point.join(' ')).join('L')}${note.open ? '' : 'Z'}`;
      return [vector(d, 0, 0, 1, { name: 'Shape', ...filled(note) })];
    }
  }
}

const placed = ({ x, y, w, h }: { x: number; y: number; w: number; h: number }): FigmaNodeOptions => ({
  x: r1(x),
  y: r1(y),
  width: r1(w),
  height: r1(h),
});

/**
 * Opacity goes into the paints of fill and outline, not onto the node.
 */
const filled = (note: ShapePaint): FigmaNodeOptions => ({ fills: figPaint(note.fill, note.opacity), ...stroked(note) });

function stroked({ stroke, sw, dash, opacity }: OutlinePaint): FigmaNodeOptions {
  const strokes = sw > 0 ? figPaint(stroke, opacity) : [];
  // Without a width or a colour no stroke keys are returned at all, so spreading the result
  // changes nothing.
  if (strokes.length === 0) return {};
  // Both "4 2" and "4,2" become [4, 2].
  return { strokes, strokeWeight: sw, strokeAlign: 'CENTER', dashPattern: dash?.split(/[\s,]+/).map(Number) };
}

/** A drawing's colour as the fills of a node; none for no colour. */
export function figPaint(colour: string | undefined, opacity = 1): Paint[] {
  const gradient = gradientOf(colour);
  const share = ({ r, g, b }: { r: number; g: number; b: number }) => ({ r: r / 255, g: g / 255, b: b / 255 });
  if (gradient) {
    // An angle of 90 runs from left to right and needs no turn; 180 runs from top to bottom and
    // turns by 90 degrees.
    const turn = ((gradient.angle - 90) * Math.PI) / 180;
    const [c, s] = [Math.cos(turn), Math.sin(turn)];
    const last = gradient.stops.length - 1;
    // Stops are spread evenly: three lie at 0, 0.5 and 1. There must be at least two, as a single
    // one would divide 0 by 0. Their own alpha is dropped; opacity belongs to the whole paint.
    const gradientStops = gradient.stops.map((stop, index) => ({
      position: index / last,
      color: { ...share(parseColor(stop) ?? { r: 0, g: 0, b: 0 }), a: 1 },
    }));
    // Maps the unit square of the node to that of the gradient, turned about its middle: the last
    // column keeps 0.5, 0.5 where it is. At 90 degrees this is the identity.
    const gradientTransform = [
      [c, s, 0.5 - 0.5 * c - 0.5 * s],
      [-s, c, 0.5 + 0.5 * s - 0.5 * c],
    ];
    return [{ type: 'GRADIENT_LINEAR', opacity, gradientTransform, gradientStops }];
  }
  const color = parseColor(colour);
  if (!color) return [];
  // The colour's alpha and the note's opacity multiply: 0.5 and 0.5 give 0.25. A full result
  // leaves the key out.
  const alpha = color.a * opacity;
  return [{ type: 'SOLID', color: share(color), ...(alpha < 1 && { opacity: Math.round(alpha * 1000) / 1000 }) }];
}

const hangs = { start: 'LEFT', middle: 'CENTER', end: 'RIGHT' } as const;

/**
 * A text of several lines has its upper left corner at x, y and a given width in which it wraps. A
 * single line has y at its middle and x at its start, middle or end, so its box is worked out from
 * the measured width.
 */
export function figText(s: TextNote, T: WireframeTheme): FigmaNode {
  const characters = shownWords(s);
  const own = {
    characters,
    fontSize: s.size,
    fontName: { family: familyOf(s.font ? s : T), style: fontStyleToFigma(s.weight, s.italic ? 'italic' : '') },
    fills: figPaint(s.color, s.opacity),
    noClip: true,
    ...(s.spacing !== 0 && { letterSpacing: { value: s.spacing, unit: 'PIXELS' } }),
    ...(s.underline && { textDecoration: 'UNDERLINE' }),
    textAlignHorizontal: hangs[s.anchor],
  };
  const node = { type: 'TEXT', name: characters.length > 40 ? `${cutText(characters, 39)}…` : characters, ...own };
  if (s.multi) {
    const lineHeight = { value: s.lineH, unit: 'PIXELS' };
    const box = { x: r1(s.x), y: r1(s.y), width: Math.ceil(s.w + 4), height: Math.ceil(s.h) };
    return { ...node, ...box, lineHeight, textAutoResize: 'HEIGHT' };
  }
  const high = Math.round(1.4 * s.size);
  const measured = textWidth(characters, s.size, T);
  // Another program may have wider letters, and must not break the line.
  const width = s.anchor === 'start' ? Math.ceil(measured + 4) : Math.ceil(1.3 * measured + 12);
  // Takes the anchor back to the left edge: with x 200 and width 142, a middle anchor gives 129
  // and an end anchor 58.
  const x = s.x - { start: 0, middle: width / 2, end: width }[s.anchor];
  const line = { x: r1(x), y: r1(s.y - high / 2), width, height: high, lineHeight: { value: high, unit: 'PIXELS' } };
  return { ...node, ...line, textAlignVertical: 'CENTER', ...(s.anchor === 'start' && { textAutoResize: 'WIDTH_AND_HEIGHT' }) };
}

/** Figma turns against the clock. */
function figLine({ x1, y1, x2, y2, ...look }: LineNote): FigmaNode {
  // With y pointing down, atan2 grows clockwise, hence the minus: a line falling from 0,0 to 10,10
  // gets -45.
  const rotation = r1((-Math.atan2(y2 - y1, x2 - x1) * 180) / Math.PI);
  // The node is a flat line that starts at x1, y1 and is turned there. Two equal points would give
  // it no length, so it gets 1.
  return FigmaLine({ name: 'Line', x: r1(x1), y: r1(y1), width: Math.hypot(x2 - x1, y2 - y1) || 1, rotation, ...stroked(look) });
}

/** A picture. The node has its address until the picture itself has been fetched. */
function figPicture(note: ImageNote, T: WireframeTheme): FigmaNode {
  const shown = note.round ? shownIn(note) : note;
  const radius = note.round ? shown.w / 2 : note.r;
  const box = { name: 'Picture', ...placed(shown), cornerRadius: r1(radius) };
  if (!note.src) {
    const outline = note.isInside ? {} : stroked({ stroke: T.line, sw: T.lineW });
    // Takes the ends as shares of the box and measures them from the corner of the frame, not of
    // the screen: in a box of 80 by 60 the second line runs from 80,0 to 0,60.
    const cross = ([x1, y1, x2, y2]: readonly [number, number, number, number]) =>
      figLine({ k: 'line', x1: x1 * shown.w, y1: y1 * shown.h, x2: x2 * shown.w, y2: y2 * shown.h, stroke: note.stroke, sw: 1 });
    const children = [cross([0, 0, 1, 1]), cross([1, 0, 0, 1])];
    return FigmaFrame({ ...box, fills: figPaint(note.fill), ...outline, children, clipsContent: true });
  }
  const whole = cropFrame(shown, note.crop);
  const picture = (place: FigmaNodeOptions): FigmaNode => ({
    ...FigmaRectangle({ ...box, ...place, fills: [], opacity: note.opacity }),
    imageUrl: note.src,
  });
  // Compares the objects, not their sizes: getting the same one back means that nothing is
  // cropped, and one rectangle is enough.
  if (whole === shown) return picture({});
  // The whole picture lies in a frame that cuts it, so its place is relative to that frame: 80 in
  // a frame at 100 gives -20. The frame does the rounding, hence no radius here.
  const inside = picture({ ...placed({ ...whole, x: whole.x - shown.x, y: whole.y - shown.y }), cornerRadius: 0 });
  return FigmaFrame({ ...box, fills: [], children: [inside], clipsContent: true });
}

/** The nodes that still have only the address of their picture. */
export const figmaImages = (root: FigmaNode): { readonly url: string; readonly node: FigmaNode }[] => [
  ...(typeof root.imageUrl === 'string' ? [{ url: root.imageUrl, node: root }] : []),
  ...(root.children ?? []).flatMap(figmaImages),
];
