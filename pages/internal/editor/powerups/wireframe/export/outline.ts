/*
 * Turns a screen into plain text for a reader who cannot see it, such as a tool that writes code.
 * prompt has layers build the frame, describe puts title, device and look above it, and
 * outlineTree lists the widgets as a tree with a summary of each. The tree follows stored parents
 * first and falls back on geometry where a widget names none.
 */
import { cutText } from '#contract/cut-text.ts';
import type { Wireframe } from '#contract/powerups/wireframe.ts';
import { isData, widgetWordsOf } from '../answers/words.ts';
import { deviceOr } from '../drawing/devices.ts';
import { lookSpec, THEMES } from '../drawing/looks/themes.ts';
import { r1 } from '../drawing/pen/definitions.ts';
import { listOf, rowCells } from '../drawing/values.ts';
import { type ExportOptions, type FrameRecord, layers, type WidgetLayer } from './layers.ts';
import { familyOf, shownWords } from './words.ts';

/** The widgets of a screen as an indented list: what lies in what, where, how large and with which words. */
export function outlineTree({ nodes, screen }: FrameRecord): string {
  const byId = new Map(nodes.map((layer) => [layer.id, layer]));
  // A stored parent wins, even if the widget lies outside of it.
  const above = new Map(nodes.map((layer) => [layer, layer.parent ?? smallestAround(layer, nodes)?.id]));
  // Climbs from holder to holder until there is none or an id comes up twice. With a in b and b in
  // a, the climb from a meets b, a and b again.
  const isLooped = (layer: WidgetLayer) => {
    const met = new Set<string>();
    for (let id = above.get(layer); id !== undefined && byId.has(id); id = above.get(byId.get(id) as WidgetLayer)) {
      if (met.has(id)) return true;
      met.add(id);
    }
    return false;
  };
  const inside = new Map<string | undefined, WidgetLayer[]>();
  for (const layer of nodes) {
    // Looped widgets move to the top level. Left in their loop they would be lost, since write
    // starts at the top and would not reach them.
    const holder = isLooped(layer) ? undefined : above.get(layer);
    inside.set(holder, [...(inside.get(holder) ?? []), layer]);
  }
  // Sorts what one holder contains and puts the contents of each widget right after its own line,
  // two spaces deeper.
  const write = (holder: string | undefined, indent: string): string[] =>
    (inside.get(holder) ?? []).toSorted(inReadingOrder).flatMap((layer) => {
      const { label, type, x, y, w, h } = layer;
      const words = summary(layer);
      // layers added the offset of the screen to each place; here it comes off again.
      const line = `${indent}- ${label} [${type}] at ${r1(x - screen.x)},${r1(y - screen.y)} size ${r1(w)}x${r1(h)}`;
      return [words ? `${line}: ${words}` : line, ...write(layer.id, `${indent}  `)];
    });
  return write(undefined, '').join('\n');
}

/**
 * Tops less than 8 pixels apart count as one row, read from left to right.
 */
const inReadingOrder = (one: WidgetLayer, other: WidgetLayer) => (Math.abs(one.y - other.y) < 8 ? one.x - other.x : one.y - other.y);

const slack = 2;

/**
 * A holder must have the larger area, so a widget cannot hold itself or a twin of its size, and
 * holders found this way cannot form a loop. Of equally small ones the first in the list stays.
 */
function smallestAround(layer: WidgetLayer, nodes: readonly WidgetLayer[]): WidgetLayer | undefined {
  const area = layer.w * layer.h;
  let best: WidgetLayer | undefined;
  for (const other of nodes) {
    const size = other.w * other.h;
    const holds =
      size > area &&
      layer.x >= other.x - slack &&
      layer.y >= other.y - slack &&
      layer.x + layer.w <= other.x + other.w + slack &&
      layer.y + layer.h <= other.y + other.h + slack;
    if (holds && (!best || size < best.w * best.h)) best = other;
  }
  return best;
}

const mostLetters = 2000;
/** The props that say how a widget stands, and nothing of what it shows. */
const unsaid = new Set(['textSize', 'crop', 'labelPos', 'gap', 'pad', 'sizing', 'minH', 'widths', 'src']);

/** The words of a widget, and what of its state one would have to see. */
export function summary({ shapes, type, props, def, style = {} }: WidgetLayer): string {
  const drawn = shapes.flatMap((note) => (note.k === 'text' ? shownWords(note).replaceAll(/\s+/g, ' ').trim() || [] : []));
  // Data widgets speak through their stored values, as a drawing may not spell out its numbers.
  const words = isData(type) ? widgetWordsOf(type, props).items : drawn;
  const icons = shapes.flatMap((note) => (note.k === 'icon' && note.name ? [note.name] : []));
  // Switches are named only when on, and choices only when they differ from the default, while
  // numbers are given even at their default. A prop that points into a list gives the entry:
  // active 1 of One and Two becomes active "Two".
  const state = Object.entries(def?.props ?? {}).flatMap(([key, { d, enum: choices, icon, hidden, of }]) => {
    const value = props[key];
    if (icon || hidden || unsaid.has(key)) return [];
    if (typeof d === 'boolean') return value === true ? [key] : [];
    if (of) return [`${key} "${rowCells(listOf(props[of])[Math.round(Number(value))] ?? '')[0]}"`];
    return typeof d === 'number' || (choices && value !== d) ? [`${key} ${value}`] : [];
  });
  const own = Object.entries(style).map(([key, value]) => (value === true ? key : `${key} ${value}`));
  const text = words.join(' | ');
  // The plural counts the icons drawn, but each name is listed once.
  const named = icons.length > 0 ? [`${icons.length > 1 ? 'icons' : 'icon'} ${[...new Set(icons)].join(' ')}`] : [];
  const more = [...state, ...named, ...own].join(', ');
  // The limit holds for the words alone; state, icons and style follow uncut.
  return [text.length > mostLetters ? `${cutText(text, mostLetters).trimEnd()}…` : text, more && `(${more})`].filter(Boolean).join(' ');
}

/** What a request to build the screen says of it. */
function describe(frame: FrameRecord, { theme, device }: ExportOptions): string {
  const { theme: id, mode, accent } = lookSpec(theme);
  const { theme: colors, title, w, h, screen } = frame;
  // An accent chosen for this screen goes before that of the theme.
  const look = [
    `${THEMES[id].label}, ${mode}`,
    `accent ${accent || colors.accent}`,
    `ground ${colors.paper}`,
    `text ${colors.text}`,
    `font ${familyOf(colors)}`,
  ];
  return [
    `Screen: ${title || 'Untitled'}`,
    `Device: ${deviceOr(device).label}, ${w} x ${h} pixels${screen.y > 0 ? `, of which the top ${screen.y} are the device's own bar` : ''}`,
    `Look: ${look.join(', ')}`,
    '',
    'Widgets, each with its place and size in pixels from the top left corner of the screen, and its words:',
    outlineTree(frame) || 'None yet.',
  ].join('\n');
}

/** Asks a tool that writes code for this screen. */
export function prompt(wireframe: Pick<Wireframe, 'nodes'>, options: ExportOptions = {}): string {
  return [
    'Build this UI screen as a clean, responsive interface.',
    'Match the layout, hierarchy, spacing, text and component types described below. It is a wireframe: keep its structure and content, and give it production quality styling in the look named below.',
    '',
    describe(layers(wireframe, options), options),
  ].join('\n');
}
