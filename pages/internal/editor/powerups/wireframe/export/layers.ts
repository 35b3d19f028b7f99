import type { Wireframe } from '#contract/powerups/wireframe.ts';
import type { FetchedPicture } from '../../base/fetch-pictures.ts';
import { chrome } from '../drawing/chrome.ts';
import { deviceOr } from '../drawing/devices.ts';
import { drawableSize, drawWidget, shownStyle } from '../drawing/drawn.ts';
import { type ShadowLayer, shadowSpec } from '../drawing/looks/shadows.ts';
import type { NodeStyle } from '../drawing/looks/style.ts';
import { look, type WireframeLook, type WireframeTheme } from '../drawing/looks/themes.ts';
import type { Note, NoteBox } from '../drawing/pen/notes.ts';
import { type Registered, type StoredProps, WIDGETS, withDefaults } from '../drawing/registry.ts';
import { hiddenIds, nodeMap, visibleBox } from '../drawing/tree.ts';

/** How the screen is drawn that leaves. */
export interface ExportOptions {
  readonly theme?: WireframeLook;
  readonly device?: string;
  readonly w?: number;
  readonly h?: number;
  readonly title?: string;
  /** What stands for a picture that was fetched, by its stored address. */
  readonly pictures?: ReadonlyMap<string, FetchedPicture>;
}

/** One widget, in pixels of the frame. */
export interface WidgetLayer extends NoteBox {
  readonly id: string;
  readonly type: string;
  readonly label: string;
  readonly parent: string | undefined;
  readonly props: StoredProps;
  readonly def: Registered | undefined;
  /** The shapes in the widget's own pixels. */
  readonly shapes: readonly Note[];
  /** What its words are drawn in. */
  readonly theme: WireframeTheme;
  readonly shadow: readonly ShadowLayer[] | undefined;
  /** What it has of its own over the look of the screen. */
  readonly style: NodeStyle | undefined;
}

export interface FrameRecord {
  readonly theme: WireframeTheme;
  /** The device below and above its screen. */
  readonly under: readonly Note[];
  readonly over: readonly Note[];
  /** Back to front. */
  readonly nodes: readonly WidgetLayer[];
  readonly title: string;
  readonly w: number;
  readonly h: number;
  readonly screen: { readonly x: number; readonly y: number };
  readonly pictures: ReadonlyMap<string, FetchedPicture>;
}

/** A screen as all exports read it: what shows of it, widget by widget, by the notes of its drawing. */
export function layers(wireframe: Pick<Wireframe, 'nodes'>, options: ExportOptions = {}): FrameRecord {
  const theme = look(options.theme);
  const device = deviceOr(options.device);
  const [w, h] = [Math.round(options.w ?? device.w), Math.round(options.h ?? device.h)];
  const { screen, under, over } = chrome(options.device, w, h, theme);
  const byId = nodeMap(wireframe.nodes);
  const hidden = hiddenIds(wireframe.nodes, byId);
  const shown = wireframe.nodes.filter((node) => !hidden.has(node.id));
  const kids = new Map<string, number>();
  for (const { parent } of shown) if (parent !== undefined) kids.set(parent, (kids.get(parent) ?? 0) + 1);
  const nodes = shown.flatMap((node): WidgetLayer[] => {
    if (!visibleBox(node, byId)) return [];
    const def = WIDGETS.get(node.type);
    const { notes, theme: own, props } = drawWidget(node, theme, kids.get(node.id));
    const [width, height] = drawableSize(node);
    return [
      {
        id: node.id,
        type: node.type,
        parent: node.parent,
        label: node.name?.trim() || def?.label || node.type,
        x: node.x + screen.x,
        y: node.y + screen.y,
        w: width,
        h: height,
        props: withDefaults(node),
        def,
        shapes: def?.trim ? notes.map((note) => trimmed(note, height)) : notes,
        // Notes have their sizes and spaces as they are drawn.
        theme: { ...own, textScale: 1, tracking: 0 },
        shadow: def?.lift ? shadowSpec(own, props.shadow) : undefined,
        style: shownStyle(theme, node),
      },
    ];
  });
  return { theme, under, over, nodes, title: options.title ?? '', w, h, screen, pictures: options.pictures ?? new Map() };
}

/** A box without the part that the drawing cuts off below its widget. */
const trimmed = (note: Note, h: number): Note =>
  note.k === 'rect' && note.y + note.h > h ? { ...note, h: Math.max(1, h - note.y) } : note;
