/*
 * Turns a screen into paint objects, the absolutely placed boxes, texts, controls and pictures
 * that the editor can paste, and writes them as tagged JSON. paint takes the frame from layers and
 * goes from back to front: the device below, the widgets, the device above. Each widget is first
 * offered to paintControl and otherwise goes through paintLayer and paintNotes, which send every
 * note to the painter for its kind. Shapes with no counterpart among the objects end as SVG
 * pictures. Notes are in the pixels of their widget, so each painter adds the widget's place,
 * handed down as ox and oy or as a box.
 */
import { PAINT_TAG, type PaintedElement, type PaintObject } from '#contract/paint-object.ts';
import type { Wireframe } from '#contract/powerups/wireframe.ts';
import type { WireframeTheme } from '../drawing/looks/themes.ts';
import { Definitions, r1 } from '../drawing/pen/definitions.ts';
import {
  type EllipseNote,
  type ImageNote,
  type LineNote,
  movedNote,
  type Note,
  type NoteBox,
  type RectNote,
} from '../drawing/pen/notes.ts';
import { shownIn, svgTag, writeNotes } from '../drawing/pen/svg.ts';
import { textProp } from '../drawing/registry.ts';
import { storedPropText } from '../drawing/values.ts';
import { textWidth } from '../drawing/words/measure.ts';
import { paintInt } from './colors.ts';
import { type ExportOptions, type FrameRecord, layers, type WidgetLayer } from './layers.ts';
import { familyOf, shownWords, type TextNote } from './words.ts';

/** A screen as text that the wireframing editor pastes as components of its own. */
export function paint(wireframe: Pick<Wireframe, 'nodes'>, options?: ExportOptions): string {
  const frame = layers(wireframe, options);
  const { theme, under, over, title, w, h } = frame;
  // The first box without a fill in the upper layer is the device's outline. Its stroke moves to
  // the paper box underneath, and the filter further down drops this very object so that it is not
  // painted twice.
  const outline = over.find((note) => note.k === 'rect' && note.fill === 'none') as RectNote | undefined;
  // The outline of the device lies below the widgets, where none of them is cut by it.
  const page = (note: Note): Note =>
    outline && note.k === 'rect' && note.paper ? { ...note, stroke: outline.stroke, sw: outline.sw } : note;
  // The order of the list is the stacking order, and paintControl must answer undefined, not an
  // empty list, for paintLayer to take over.
  const objects = [
    ...paintNotes(under.map(page), theme, frame),
    ...frame.nodes.flatMap((layer) => paintControl(layer, frame) ?? paintLayer(layer, frame)),
    ...paintNotes(
      over.filter((note) => note !== outline),
      theme,
      frame,
    ),
  ];
  const [first, ...others] = objects;
  const ground = { pageBackgroundColor: paintInt(theme.paper || theme.bg) };
  // The page colour travels on the first object only; with no objects there is nothing to carry it
  // and the list stays empty.
  const all = first ? [{ ...first, container: { ...first.container, ...ground } }, ...others] : [];
  // Comparing with true keeps the field in the text, as JSON leaves out undefined.
  return PAINT_TAG + JSON.stringify({ v: 1, title, width: w, height: h, sketchy: theme.sketch === true, paint: all });
}

type Around = Pick<FrameRecord, 'pictures'>;

function paintLayer({ shapes, shadow, theme, x, y, w, h }: WidgetLayer, frame: Around): PaintObject[] {
  // Only the first box of a widget throws its shadow. The -1 matches no index, so without a shadow
  // or a box the notes stay as they are.
  const lifted = shadow ? shapes.findIndex(({ k }) => k === 'rect' || k === 'ellipse') : -1;
  const notes = shapes.map((note, index) => (index === lifted ? { ...note, shadow } : note) as Shape);
  return paintNotes(notes, theme, frame, { x, y, w, h });
}

/** Boxes may throw the shadow of their widget. */
interface Lifted {
  /**
   * A list gives the layers of the shadow one by one; true stands for the fixed soft one in
   * shadowsOf.
   */
  readonly shadow?: WidgetLayer['shadow'] | true;
}
type Filled = (Omit<RectNote, 'shadow'> & Lifted) | (EllipseNote & Lifted);
type Shape = Exclude<Note, RectNote | EllipseNote> | Filled;

/** Drawings that follow one another are one picture of the whole widget. */
function paintNotes(
  notes: readonly Shape[],
  theme: WireframeTheme,
  frame: Around,
  box: NoteBox = { x: 0, y: 0, w: 0, h: 0 },
): PaintObject[] {
  const objects: PaintObject[] = [];
  let drawing: Note[] = [];
  // Closes the run of drawings gathered so far. It has to run before any other kind of note is
  // painted, or that note would slip below drawings it covers, and once more at the end for a run
  // that nothing follows. Path, path, text, poly thus give a picture, a text and another picture.
  const finish = () => {
    if (drawing.length > 0) objects.push(paintDrawing(drawing, theme, box));
    drawing = [];
  };
  for (const note of notes) {
    if (note.k === 'poly' || note.k === 'path') drawing.push(note);
    else {
      finish();
      objects.push(...paintShape(note, theme, box.x, box.y, frame));
    }
  }
  finish();
  return objects;
}

function paintShape(note: Shape, theme: WireframeTheme, ox: number, oy: number, { pictures }: Around): PaintObject[] {
  switch (note.k) {
    case 'text':
      return [paintText(note, theme, ox, oy)];
    case 'rect':
    case 'ellipse':
      return paintRect(note, ox, oy);
    case 'line':
      return [paintLine(note, ox, oy)];
    case 'image':
      return [paintPicture(note, theme, ox, oy, pictures)];
    default:
      // A width of 0 tells paintDrawing to cover the note alone and not the whole widget.
      return [paintDrawing([note], theme, { x: ox, y: oy, w: 0, h: 0 })];
  }
}

interface Look {
  readonly bg?: number;
  readonly color?: number;
  readonly border?: number;
  readonly bw?: number;
  readonly r?: number;
  readonly font?: string;
  readonly size?: number;
  readonly weight?: number;
  readonly italic?: boolean;
  readonly lineH?: number;
  readonly align?: number;
  readonly padL?: number;
}

const px = (number: number) => ({ number, unit: 'px' });

/** The styles of a paint object, with every field that a reader may ask for. */
export function styles({ bg = 0, color = 0, border = 0, bw = 0, r = 0, font, size, weight = 400, italic, lineH, align = 0, padL }: Look) {
  // A border without a colour gets no width, so that it takes no room either.
  const width = border ? bw : 0;
  return {
    backgroundColor: bg,
    color,
    borderTopWidth: width,
    borderRightWidth: width,
    borderBottomWidth: width,
    borderLeftWidth: width,
    borderTopColor: border,
    borderRightColor: border,
    borderBottomColor: border,
    borderLeftColor: border,
    borderTopLeftRadius: px(r),
    borderTopRightRadius: px(r),
    borderBottomRightRadius: px(r),
    borderBottomLeftRadius: px(r),
    boxShadow: [] as unknown[],
    backgroundImage: [],
    fontFamily: font ? [font] : [],
    fontSize: size === undefined ? null : { number: size },
    fontWeight: weight,
    fontStyle: italic ? 'italic' : 'normal',
    lineHeight: lineH === undefined ? null : { number: lineH },
    textAlign: align,
    opacity: 1,
    paddingLeft: padL === undefined ? null : px(padL),
  };
}

const bounds = (left: number, top: number, width: number, height: number) => ({ left, top, width, height });
/** Readers know the fields that are null for none as missing ones. */
const PO = (container: object, rest?: object): PaintObject => ({ container: container as PaintedElement, ...rest });

const aligned = { start: 0, middle: 1, end: 2 } as const;

/**
 * Text of several lines keeps the box of its note and becomes a p. A single line has only an
 * anchor point, so its box is worked out from the measured width. Its y is the middle of the line:
 * size 10 at y 50 gives a text from 44 to 56 in a span from 43 to 57.
 */
export function paintText(s: TextNote, T: WireframeTheme, ox: number, oy: number): PaintObject {
  const { size, weight, italic, anchor, color, opacity } = s;
  const type = { color: paintInt(color, opacity), font: familyOf(s.font ? s : T), size, weight, italic, align: aligned[anchor] };
  const text = shownWords(s);
  if (s.multi) {
    const [x, y] = [s.x + ox, s.y + oy];
    // One box per line, and at least one even for a text without lines. The boxes have empty
    // texts, as the words stand whole in the node.
    const boxes = Array.from({ length: Math.max(1, s.lines.length) }, (_, i) => bounds(x, y + i * s.lineH, s.w, s.lineH));
    const textNodes = [{ text, textBounds: boxes.map((box) => ({ text: '', bounds: box })) }];
    return PO({ type: 'p', bounds: bounds(x, y, s.w, s.h), styles: styles({ ...type, lineH: s.lineH }), textNodes });
  }
  // The letter spacing is added once per letter to the measured width.
  const wide = textWidth(text, size, T) + s.spacing * text.length;
  // With an x of 100 and a width of 40, the left edge is 100 for start, 80 for middle and 60 for
  // end.
  const left = s.x - { start: 0, middle: wide / 2, end: wide }[anchor] + ox;
  const textBounds = [{ text, bounds: bounds(left, s.y - 0.6 * size + oy, wide, 1.2 * size) }];
  return PO({
    type: 'span',
    bounds: bounds(left, s.y - 0.7 * size + oy, wide, 1.4 * size),
    styles: styles({ ...type, lineH: 1.2 * size }),
    textNodes: [{ text, textBounds }],
  });
}

/**
 * Boxes and ellipses both become a div, an ellipse by corners of half its shorter side. The
 * opacity goes into the packed colours. What extra holds comes last and replaces the type, which
 * is how a field becomes a control.
 */
export function paintRect(s: Filled, ox: number, oy: number, extra: object = {}): PaintObject[] {
  const bg = paintInt(s.fill, s.opacity);
  const border = s.sw > 0 ? paintInt(s.stroke, s.opacity) : 0;
  // With neither fill nor border nothing is painted, and a shadow goes with it.
  if (!bg && !border) return [];
  const r = s.k === 'ellipse' ? Math.min(s.w, s.h) / 2 : Math.min(s.r, s.w / 2, s.h / 2);
  // Borders are whole pixels and at least 1. Taking off 0.1 first makes a half round down, so 1.5
  // gives 1 and 2.5 gives 2.
  const look = { ...styles({ bg, border, bw: Math.max(1, Math.round(s.sw - 0.1)), r }), boxShadow: shadowsOf(s) };
  return [PO({ type: 'div', bounds: bounds(s.x + ox, s.y + oy, s.w, s.h), styles: look, ...extra })];
}

function shadowsOf({ shadow }: Filled): object[] {
  const entry = (dx: number, dy: number, blur: number, color: number) => ({
    offsetX: { number: dx },
    offsetY: { number: dy },
    blur: { number: blur },
    spread: { number: 0 },
    color,
  });
  if (shadow === true) return [entry(0, 8, 24, paintInt('rgba(0,0,0,0.1)'))];
  return (shadow ?? []).map(({ dx, dy, blur, color, opacity }) => entry(dx, dy, blur, paintInt(color, opacity)));
}

/** A field, a tick or a choice; nothing for any other widget. */
function paintControl(layer: WidgetLayer, frame: FrameRecord): PaintObject[] | undefined {
  const { def, type, props, shapes, theme: T, x, y, w, h } = layer;
  if (!def?.control) return undefined;
  const font = familyOf(T);
  // These controls are one object over the whole widget, with their words as value; their shapes
  // are not painted.
  if (def.control !== 'text') {
    const value = storedPropText(props[textProp(type) ?? '']);
    const look = styles({ color: paintInt(T.text), font, size: 13 });
    return [PO({ type: def.control, bounds: bounds(x, y, w, h), styles: look, value, isChecked: props.checked === true })];
  }
  const boxes = shapes.filter((note) => note.k === 'rect');
  // The largest box is taken for the field, and of equal ones the first.
  const field = boxes.reduce<RectNote | undefined>((best, box) => (best && best.w * best.h >= box.w * box.h ? best : box), undefined);
  if (!field) return undefined;
  // Tests the anchor point of a single line, so a label above the field stays outside and is
  // painted as text of its own.
  const isInside = (note: Note) =>
    note.k === 'text' &&
    !note.multi &&
    note.x >= field.x &&
    note.x <= field.x + field.w &&
    note.y >= field.y &&
    note.y <= field.y + field.h;
  const value = shapes.find(isInside) as TextNote | undefined;
  return shapes.flatMap((note) => {
    // The field takes these words as its value; painted as well, they would appear twice.
    if (note === value) return [];
    if (note !== field) return paintNotes([note], T, frame, layer);
    return paintRect(field, x, y, { type: def.control, value: value?.text ?? '' }).map(({ container }) => {
      // The field looks like the text it swallowed, and the gap between its edge and that text
      // becomes padding. Without such a text it falls back to the muted colour and size 13.
      const own = {
        color: paintInt(value?.color ?? T.muted, value?.opacity),
        fontSize: { number: value?.size ?? 13 },
        fontFamily: [font],
        ...(value && { paddingLeft: px(Math.round(value.x - field.x)) }),
      };
      return PO({ ...container, styles: { ...container.styles, ...own } });
    });
  });
}

// What goes as a picture

export const svgData = (svg: string): string => `data:image/svg+xml,${encodeURIComponent(svg)}`;

/**
 * Pictures made here have their shown size as natural size; a fetched one hands in its own.
 */
function paintImage({ x, y, w: width, h: height }: NoteBox, src: string, naturalSize = { width, height }, r = 0): PaintObject {
  return PO({ type: 'img', bounds: bounds(x, y, width, height), styles: styles({ r }), textNodes: [], naturalSize }, { src });
}

/**
 * An SVG that is loaded as an image is not drawn without its namespace.
 */
const svgNamespace = 'http://www.w3.org/2000/svg';

export function lineSvg({ x1, y1, x2, y2, stroke, sw, dash }: LineNote, { x, y, w, h }: NoteBox): string {
  const ends = `x1="${r1(x1 - x)}" y1="${r1(y1 - y)}" x2="${r1(x2 - x)}" y2="${r1(y2 - y)}"`;
  const dashes = dash ? ` stroke-dasharray="${dash}"` : '';
  return `<svg xmlns="${svgNamespace}" width="${r1(w)}" height="${r1(h)}" viewBox="0 0 ${r1(w)} ${r1(h)}" overflow="visible"><line ${ends} stroke="${stroke}" stroke-width="${sw}" stroke-linecap="round"${dashes}/></svg>`;
}

function paintLine(s: LineNote, ox: number, oy: number): PaintObject {
  // Half the stroke for the round ends and half a pixel more, which also gives a level line some
  // height. A stroke of 2 from 10,20 to 50,20 makes a box at 8.5,18.5 of 43 x 3.
  const away = s.sw / 2 + 0.5;
  const [x, y] = [Math.min(s.x1, s.x2) - away, Math.min(s.y1, s.y2) - away];
  const box = { x, y, w: Math.abs(s.x2 - s.x1) + 2 * away, h: Math.abs(s.y2 - s.y1) + 2 * away };
  // The SVG counts from the box in widget pixels, while the picture is placed in those of the
  // frame.
  return paintImage({ ...box, x: x + ox, y: y + oy }, svgData(lineSvg(s, box)));
}

/** One that shows whole stays a picture; what is cut, or has not come, goes as a drawing. */
function paintPicture(s: ImageNote, theme: WireframeTheme, ox: number, oy: number, pictures: Around['pictures']): PaintObject {
  const picture = pictures.get(s.src);
  // Any share above 0 counts as a cut. A picture that was not fetched is drawn with an empty
  // address.
  if (!picture || s.crop?.some((share) => share > 0))
    return paintDrawing([s], theme, { x: ox, y: oy, w: 0, h: 0 }, () => picture?.src ?? '');
  const { x, y, w, h } = shownIn(s);
  return paintImage({ x: x + ox, y: y + oy, w, h }, picture.src, picture, s.round ? w / 2 : s.r);
}

/** Notes as one picture, which covers at least the box. */
function paintDrawing(notes: readonly Note[], theme: WireframeTheme, box: NoteBox, addressOf?: (stored: string) => string): PaintObject {
  const around = notes.map(reachOf);
  // Paths give no size of their own, so the widget's box makes sure of the room they need.
  if (box.w > 0) around.push({ x: 0, y: 0, w: box.w, h: box.h });
  const [x, y] = [Math.min(...around.map((each) => each.x)), Math.min(...around.map((each) => each.y))];
  const [right, bottom] = [Math.max(...around.map((each) => each.x + each.w)), Math.max(...around.map((each) => each.y + each.h))];
  const defs = new Definitions('p');
  // Moves the notes so that the top left corner of their common box is at 0,0. That corner may be
  // negative where a stroke sticks out, and the place of the picture adds it back.
  const body = writeNotes(
    notes.map((note) => movedNote(note, -x, -y)),
    { theme, seed: 'export', defs, ...(addressOf && { addressOf }) },
  );
  const [w, h] = [right - x, bottom - y];
  return paintImage({ x: x + box.x, y: y + box.y, w, h }, svgData(`${svgTag(r1(w), r1(h), theme)}${defs}${body}</svg>`));
}

/** The room that a drawing takes. Of path data only its widget tells. */
function reachOf(note: Note): NoteBox {
  if (note.k === 'poly') {
    const [xs, ys] = [note.points.map(([x]) => x), note.points.map(([, y]) => y)];
    // A whole stroke width on each side, more than the half that lies outside the points, leaves
    // room for corners.
    const away = note.sw;
    const [x, y] = [Math.min(...xs) - away, Math.min(...ys) - away];
    return { x, y, w: Math.max(...xs) + away - x, h: Math.max(...ys) + away - y };
  }
  if (note.k === 'path' || note.k === 'line') return { x: 0, y: 0, w: 1, h: 1 };
  // A note without a height counts as 1 high.
  return { x: note.x, y: note.y, w: note.w, h: 'h' in note ? note.h : 1 };
}
