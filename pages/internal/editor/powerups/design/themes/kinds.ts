/*
 * Makes the themes offered for a selection, each a restyled copy of all its elements.
 * sectionsFor() looks at the element types and picks a function of kinds, which returns titled
 * sections. Most sections come from themesOf(), which applies the entries of a table such as
 * frames or textStyles; recolored() instead follows each colour through the palettes, so that
 * equal colours stay equal. The owns list of a section has to name the fields its themes set,
 * since the panel compares and writes by that list.
 */
import {
  contrast,
  type DesignElement,
  type DesignFill,
  type ElementOf,
  fillColors,
  hex6,
  inkOn,
  mixHex,
} from '#contract/powerups/design.ts';
import { holdsPoint } from '#stage/boxes.ts';
import { chartSeriesColors } from '../drawing/charts/parts.ts';
import { type DesignPalette, PALETTES, paint, roleOf } from './palettes.ts';
import { against, backdropOf } from './reading.ts';
import {
  type DesignTheme,
  drop,
  FONT_SETS,
  fontKeys,
  fontSetThemes,
  isText,
  labelParts,
  minSide,
  restyle,
  type ThemeSection,
} from './toolkit.ts';
import { walkColors } from './walk-colors.ts';

type Elements = readonly DesignElement[];
type Fields = Readonly<Record<string, unknown>>;

/** Sections of themes for each kind of selection. */
export const kinds = {
  chart(els: Elements): ThemeSection[] {
    const colored = themesOf<DesignPalette>(els, ['colors', 'color', 'track'], chartColors);
    // A chart takes just the heading font of each set.
    const written = themesOf<(typeof FONT_SETS)[number]>(els, ['font'], ({ head }) => ({ font: head.font }));
    return [
      { id: 'th-palette', title: 'Colours', ...colored(light) },
      { id: 'th-font', title: 'Fonts', ...written(FONT_SETS) },
    ];
  },

  image(els: Elements): ThemeSection[] {
    // The setters get the shorter side, so a radius or border keeps its proportion on a small and
    // a large picture alike.
    const framed = themesOf<Frame>(els, ['radius', 'mask', 'stroke', 'sw', 'shadow'], ({ set }, element) => set(minSide(element), element));
    const graded = themesOf<Grade>(els, ['filter', 'adj'], ({ set }) => set);
    return [
      { id: 'th-frame', title: 'Frames', ...framed(frames) },
      { id: 'th-grade', title: 'Colour', ...graded(grades) },
    ];
  },

  text(els: Elements): ThemeSection[] {
    // The largest text sets the measure for headings. With sizes 40, 33 and 16 the limit is 32:
    // the first two get the accent and the last one the ink.
    const most = Math.max(...els.filter(isText).map(({ size }) => size));
    const isLarge = (element: DesignElement) => isText(element) && element.size >= 0.8 * most;
    const colored = themesOf<DesignPalette>(els, ['color', 'fill'], ({ accents, ink }, element) => ({
      color: isLarge(element) ? accents[0] : ink,
    }));
    // Effects get the text's own colour, which they leave alone, to choose a stroke or ground that
    // goes with it.
    const styled = themesOf<TextStyle>(els, ['stroke', 'hollow', 'bg', 'echo', 'shadow'], ({ set }, element) =>
      isText(element) ? set(element.size, element.color) : {},
    );
    return [
      fontSection(els),
      { id: 'th-palette', title: 'Colours', ...colored(light) },
      { id: 'th-style', title: 'Effects', ...styled(textStyles) },
    ];
  },

  shape(els: Elements): ThemeSection[] {
    const styled = themesOf<Frame>(els, ['stroke', 'sw', 'dash', 'radius', 'shadow'], ({ set }, element) => set(minSide(element), element));
    return [
      { id: 'th-palette', title: 'Colours', owns: ['fill'], themes: recolored(els, ['fill'], light) },
      { id: 'th-style', title: 'Styles', ...styled(shapeStyles) },
    ];
  },

  /** A plate with its words. */
  label(els: Elements): ThemeSection[] {
    // Only a white plate gets a border, in the colour of its letters. With a shorter side of 80 it
    // is 2.4 wide, and it is never thinner than 1.
    const colored = themesOf<LabelColors>(els, ['fill', 'stroke', 'sw', 'color'], ({ plate, ink }, element) =>
      isText(element)
        ? { color: ink }
        : { fill: plate, ...(plate === '#ffffff' && { stroke: ink, sw: Math.max(1, 0.03 * minSide(element)) }) },
    );
    const formed = themesOf<PlateForm>(els, ['shape', 'radius'], ({ shape, radius }, element) => {
      if (element.type !== 'shape') return {};
      // A form without a radius keeps undefined here instead of becoming NaN. For Pill on a plate
      // 80 high and wider than that, 0.5 gives 40, which rounds the ends fully.
      return { shape, radius: radius && radius * minSide(element) };
    });
    return [
      { id: 'th-palette', title: 'Colours', ...colored(labelColors) },
      { id: 'th-form', title: 'Plates', ...formed(plateForms) },
      fontSection(els, true),
    ];
  },

  /** Several kinds of things: each colour keeps its part, and gets another value. */
  mixed(els: Elements): ThemeSection[] {
    const owns = ['color', 'fill', 'stroke', 'accent', 'bg', 'colors', 'track'];
    // The pale letters of a dark palette need a ground of their own.
    const palettes = els.some((element) => isGround(element, els)) ? PALETTES : light;
    // readable() takes the index and the whole list from map, so it judges letters against the
    // plates as this theme has just coloured them, not as they are on the page.
    const themes = recolored(els, owns, palettes).map(({ name, els }) => ({ name, els: els.map(readable) }));
    return [{ id: 'th-palette', title: 'Colours', owns, themes }, ...(els.some(isText) ? [fontSection(els)] : [])];
  },
} as const;

/** The themes for a selection, in sections; none where there are no themes for it. */
export function sectionsFor(els: Elements): ThemeSection[] {
  // With one type in the selection other is undefined; a second type is enough to rule out the
  // sections for a single kind.
  const [type, other] = new Set(els.map((element) => element.type));
  // The cast only gives the call a signature; the function that runs is the one for the actual
  // type. Icons and lines have none and go on to the checks below.
  if (type && !other && type in kinds) return kinds[type as 'chart'](els);
  if (labelParts(els)) return kinds.label(els);
  // One text, shape, icon or line is enough for the mixed palettes. Images with a table, for
  // example, get no sections.
  return els.some((element) => /^(text|shape|icon|line)$/.test(element.type)) ? kinds.mixed(els) : [];
}

/**
 * Has to stand above labelColors, which is built from it while the module loads. The functions in
 * kinds read it only when called.
 */
const light = PALETTES.filter(({ dark }) => !dark);

const fontSection = (els: Elements, isOnPlate = false): ThemeSection => ({
  id: 'th-font',
  title: 'Fonts',
  owns: fontKeys,
  themes: fontSetThemes(els, () => isOnPlate),
});

interface Named {
  readonly name: string;
}

/** A theme for each entry of a table, which says what every element gets. */
const themesOf =
  <Entry extends Named>(els: Elements, owns: readonly string[], set: (entry: Entry, element: DesignElement) => Fields) =>
  (entries: readonly Entry[]): Pick<ThemeSection, 'owns' | 'themes'> => ({
    owns,
    themes: entries.map(
      (entry): DesignTheme => ({ name: entry.name, els: els.map((element) => restyle(element, owns, set(entry, element))) }),
    ),
  });

/**
 * Gives each colour a role with roleOf() and paints that role from every palette. The accents list
 * is shared by all palettes, so a colour keeps its number from one theme to the next.
 */
function recolored(els: Elements, owns: readonly string[], palettes: readonly DesignPalette[]): DesignTheme[] {
  const accents: string[] = [];
  // push returns the new length, hence the -1: red, blue, red are numbered 0, 1, 0.
  const accentOf = (hex: string) => (accents.includes(hex) ? accents.indexOf(hex) : accents.push(hex) - 1);
  // A fill counts before a colour, and a fill can bring several colours. Elements with neither add
  // nothing.
  const colors = els.flatMap((element) =>
    'fill' in element ? fillColors(element.fill as DesignFill) : 'color' in element ? element.color : [],
  );
  // An object is the role of an accent; a single one makes the selection not plain.
  const isPlain = colors.every((color) => typeof roleOf(color, accentOf) !== 'object');
  // In a selection of black and white alone, the first colour becomes an accent.
  const lead = isPlain ? hex6(colors[0]) : '';
  const themed = (palette: DesignPalette) => {
    // The lead goes straight to the first accent, past its role. A colour for which paint() has
    // nothing stays as it is.
    const next = (color: string) => (lead && hex6(color) === lead ? palette.accents[0] : paint(roleOf(color, accentOf), palette)) ?? color;
    // Charts skip the walk and take their series colours from the palette directly, as in their
    // own section.
    const colorsFor = (element: DesignElement) =>
      element.type === 'chart'
        ? chartColors(palette, element)
        : walkColors(Object.fromEntries(owns.map((key) => [key, Reflect.get(element, key)])), next);
    return (element: DesignElement) => restyle(element, owns, colorsFor(element));
  };
  return palettes.map((palette) => ({ name: palette.name, els: els.map(themed(palette)) }));
}

export function chartColors(
  { accents, muted, soft }: DesignPalette,
  element: DesignElement,
): Pick<ElementOf<'chart'>, 'colors' | 'color' | 'track'> {
  // Pies and donuts colour their slices, so they get all accents even with one series; another
  // chart with one series gets only the first.
  const isManyColored = element.type === 'chart' && (/^(pie|donut)$/.test(element.kind) || chartSeriesColors(element).length > 1);
  return { colors: accents.slice(0, isManyColored ? accents.length : 1), color: muted, track: soft };
}

const middleOf = ({ x, y, w, h }: DesignElement) => ({ x: x + w / 2, y: y + h / 2 });
/**
 * Only shapes can be plates, and one without a fill lets what is below show through.
 */
const isFilled = (element: DesignElement) => element.type === 'shape' && element.fill !== 'none';
/**
 * The middle decides: an element that hangs over the edge of a plate still lies on it while its
 * centre is inside. The turn of the plate is taken into account.
 */
const isOn = (element: DesignElement, plate: DesignElement) =>
  isFilled(plate) && holdsPoint({ x: plate.x, y: plate.y, width: plate.w, height: plate.h, angle: plate.rot ?? 0 }, middleOf(element));
/** All others lie on it. */
const isGround = (plate: DesignElement, els: Elements) =>
  isFilled(plate) && els.every((element) => element === plate || isOn(element, plate));

/**
 * A contrast of exactly 3 still passes; anything lower gets new ink.
 */
const leastContrast = 3;

/** Letters keep their colour unless it is lost on the shape below them. */
function readable(element: DesignElement, index: number, els: Elements): DesignElement {
  // Text with a bg brings its own ground, so the shape below does not matter.
  if (!isText(element) || element.bg) return element;
  // Later elements lie higher, so only those before this one can be its plate.
  const hasPlate = els.slice(0, index).some((other) => isOn(element, other));
  // Without a plate the list is empty and ground undefined, which leaves the colour alone: the
  // page behind is not judged here.
  const [ground] = (hasPlate && backdropOf({ els, bg: 'none' }, index)) || [];
  return ground && contrast(element.color, ground) < leastContrast ? { ...element, color: inkOn(ground) } : element;
}

/**
 * An entry whose sizes follow the element; kinds uses it for images and for shapes.
 */
interface Frame extends Named {
  /** The fields of the frame, in proportion to the shorter side `m`. */
  set(m: number, element: DesignElement): Fields;
}

const frame = (name: string, set: Frame['set']): Frame => ({ name, set });

/**
 * Factors are parts of the shorter side: at 200, Rounded has a radius of 12 and Framed a border of
 * 4. Below 100 the border of Framed stays at 2 so that it does not vanish.
 */
const frames: readonly Frame[] = [
  frame('Plain', () => ({})),
  frame('Rounded', (m, element) => ({ radius: 0.06 * m, shadow: drop(element, 0.04, 0.1, '#0f172a', 0.2) })),
  frame('Soft', (m) => ({ radius: 0.14 * m })),
  frame('Polaroid', (m, element) => ({ stroke: '#ffffff', sw: 0.045 * m, shadow: drop(element, 0.03, 0.08, '#0f172a', 0.28) })),
  frame('Framed', (m) => ({ stroke: '#111111', sw: Math.max(2, 0.02 * m) })),
  frame('Gallery', (m, element) => ({ stroke: '#f5efe6', sw: 0.06 * m, shadow: drop(element, 0.02, 0.06, '#000000', 0.3) })),
  frame('Circle', () => ({ mask: 'ellipse' })),
  frame('Hexagon', () => ({ mask: 'hexagon' })),
  frame('Heart', () => ({ mask: 'heart' })),
  frame('Star', () => ({ mask: 'star' })),
  frame('Diamond', () => ({ mask: 'diamond' })),
];

/**
 * Border widths have a floor of 2 here as well. The shadow of Comic is a hard copy without blur,
 * moved by a twentieth of the shorter side.
 */
const shapeStyles: readonly Frame[] = [
  frame('Plain', () => ({})),
  frame('Rounded', (m) => ({ radius: 0.12 * m })),
  frame('Outlined', (m) => ({ stroke: '#111111', sw: Math.max(2, 0.02 * m) })),
  frame('Dashed', (m) => ({ stroke: '#111111', sw: Math.max(2, 0.02 * m), dash: 'dashed' })),
  frame('Lifted', (m, element) => ({ radius: 0.06 * m, shadow: drop(element, 0.05, 0.14, '#0f172a', 0.28) })),
  frame('Comic', (m) => ({
    stroke: '#111111',
    sw: Math.max(2, 0.025 * m),
    shadow: { x: 0.05 * m, y: 0.05 * m, blur: 0, color: '#111111', op: 1 },
  })),
];

/**
 * Fixed values, as a filter does not depend on the size of the picture.
 */
interface Grade extends Named {
  readonly set: Fields;
}

/**
 * A grade sets either filter or adj, while its section owns both, so a tile counts as worn only
 * when the other field agrees too.
 */
const filter = (name: string, key: string): Grade => ({ name, set: { filter: key } });
const adjusted = (name: string, adj: Fields): Grade => ({ name, set: { adj } });

const grades: readonly Grade[] = [
  { name: 'Original', set: {} },
  filter('Mono', 'grayscale'),
  filter('Noir', 'noir'),
  filter('Sepia', 'sepia'),
  filter('Warm', 'warm'),
  filter('Cool', 'cool'),
  filter('Vivid', 'vivid'),
  filter('Faded', 'fade'),
  adjusted('Bright', { b: 15, c: 10 }),
  adjusted('Matte', { c: -18, s: -12, b: 6 }),
  adjusted('Drama', { c: 30, s: -25 }),
  adjusted('Pop', { s: 40, c: 12 }),
];

interface TextStyle extends Named {
  /**
   * Gets the letter size, by which strokes, padding and shadows are scaled, and the present colour
   * of the text.
   */
  set(size: number, color: string): Fields;
}

const textStyles: readonly TextStyle[] = [
  { name: 'Plain', set: () => ({}) },
  { name: 'Marker', set: (size, color) => ({ bg: { color: against(color, '#ffe066', '#4338ca'), pad: 0.12 * size, radius: 0 } }) },
  { name: 'Badge', set: (size, color) => ({ bg: { color: against(color, '#f1f5f9', '#1e293b'), pad: 0.3 * size, radius: 0.5 * size } }) },
  {
    name: 'Outlined',
    // The stroke is 4 wide at size 50; at size 10 it would be 0.8 and is raised to 1.
    set: (size, color) => ({
      stroke: { color: against(color, '#ffffff', '#111111'), w: Math.max(1, 0.08 * size) },
      shadow: { x: 0, y: 0.04 * size, blur: 0.12 * size, color: '#000000', op: 0.35 },
    }),
  },
  { name: 'Hollow', set: (size, color) => ({ stroke: { color, w: Math.max(1, 0.035 * size) }, hollow: true }) },
  { name: 'Echo', set: (size, color) => ({ echo: { x: 0.06 * size, y: 0.06 * size, color: against(color, '#cbd5e1', '#475569') } }) },
  { name: 'Lifted', set: (size) => ({ shadow: { x: 0, y: 0.08 * size, blur: 0.2 * size, color: '#000000', op: 0.35 } }) },
  { name: 'Neon', set: (size) => ({ shadow: { x: 0, y: 0, blur: 0.5 * size, color: '#e879f9', op: 0.9 } }) },
];

interface LabelColors extends Named {
  /**
   * kinds.label compares this with the exact string '#ffffff' to decide on a border. White written
   * in another way would lose its outline.
   */
  readonly plate: string;
  readonly ink: string;
}

/** Full, pale and as an outline. */
const labelColors: readonly LabelColors[] = light.flatMap(({ name, accents: [accent = '#111111'], ink }) => [
  { name, plate: accent, ink: inkOn(accent) },
  { name: `${name} pale`, plate: mixHex(accent, '#ffffff', 0.82), ink },
  { name: `${name} line`, plate: '#ffffff', ink: accent },
]);

interface PlateForm extends Named {
  readonly shape: string;
  /**
   * A part of the plate's shorter side, not pixels: 0.16 on a side of 50 is 8.
   */
  readonly radius?: number;
}

/**
 * Three forms share the rect shape and differ only in radius, which is why the section owns both
 * fields.
 */
const plateForms: readonly PlateForm[] = [
  { name: 'Square', shape: 'rect' },
  { name: 'Rounded', shape: 'rect', radius: 0.16 },
  { name: 'Pill', shape: 'rect', radius: 0.5 },
  { name: 'Ellipse', shape: 'ellipse' },
  { name: 'Ticket', shape: 'ticket' },
  { name: 'Ribbon', shape: 'ribbon' },
];
