import type { Wireframe, WireframeNode } from '#contract/powerups/wireframe.ts';
import { chrome } from './chrome.ts';
import { deviceOr } from './devices.ts';
import { type Drawable, drawableSize, drawWidget, nodeTheme } from './drawn.ts';
import { shadowSpec } from './looks/shadows.ts';
import { type Flags, look, themeFor, type WireframeLook, type WireframeTheme } from './looks/themes.ts';
import { Definitions, escaped, r1 } from './pen/definitions.ts';
import { boxAttributes, fontAttributes, svgTag, writeNotes } from './pen/svg.ts';
import { drawnProps, WIDGETS } from './registry.ts';
import { clipChain, hiddenIds, nodeMap } from './tree.ts';

export interface PictureOptions {
  /** Names this picture among those of the page, so that it is written alike each time. */
  id?: string;
  /** The present address of a picture: one that is still on its way, or that the project was copied with, lies elsewhere. */
  addressOf?: (stored: string) => string;
}

export interface ScreenOptions extends PictureOptions, Flags {
  /** Widgets on their way out of a container are not cut by it. */
  moving?: ReadonlySet<string>;
}

export interface ScreenRenderOptions extends PictureOptions {
  theme?: WireframeLook;
  device?: string;
  w?: number;
  h?: number;
  title?: string;
  blocks?: boolean;
}

const titleBand = 28;

/** The widgets of a screen, without its device. @public */
export function nodesSvg(
  wireframe: Pick<Wireframe, 'nodes'> | undefined,
  spec: WireframeLook | undefined,
  options: ScreenOptions = {},
): string {
  const defs = new Definitions(options.id);
  const theme = themeFor(spec, options);
  const nodes = writeScreen(wireframe?.nodes ?? [], theme, defs, options);
  return `<g ${fontAttributes(theme)}>${defs}${nodes}</g>`;
}

/** A whole screen in its device. */
export function render(wireframe: Pick<Wireframe, 'nodes'> | undefined, options: ScreenRenderOptions = {}): string {
  const { title, blocks, id, addressOf } = options;
  const theme = themeFor(options.theme, { blocks });
  const plain = look(options.theme);
  const device = deviceOr(options.device);
  const [w, h] = [Math.round(options.w ?? device.w), Math.round(options.h ?? device.h)];
  const band = title ? titleBand : 0;
  const { screen, under, over, clip } = chrome(options.device, w, h, plain);
  const defs = new Definitions(id);
  const frame = { theme: plain, seed: 'device', defs };
  const clipped = defs.clip(`<path d="${clip.d}"/>`, 'wfScreenClip');
  const heading = title ? `<text x="12" y="19" font-size="14" font-weight="700" fill="#1f2937">${escaped(title)}</text>` : '';
  const content = writeScreen(wireframe?.nodes ?? [], theme, defs, { addressOf });
  const body = `<g transform="translate(0 ${band})">${writeNotes(under, frame)}<g clip-path="${clipped}"><g transform="translate(${r1(screen.x)} ${r1(screen.y)})">${content}</g></g>${writeNotes(over, frame)}</g>`;
  return `${svgTag(w, h + band, plain)}${defs}${heading}${body}</svg>`;
}

const writeScreen = (...screen: Parameters<typeof writeWidgets>) => [...writeWidgets(...screen).values()].join('');

/** Each widget that shows, back to front, with what cuts it. */
export function writeWidgets(
  nodes: readonly WireframeNode[],
  theme: WireframeTheme,
  defs: Definitions,
  { moving, addressOf }: ScreenOptions,
): Map<string, string> {
  const byId = nodeMap(nodes);
  const hidden = hiddenIds(nodes, byId);
  const shown = hidden.size ? nodes.filter(({ id }) => !hidden.has(id)) : nodes;
  const kids = new Map<string, number>();
  for (const { parent } of shown) if (parent !== undefined) kids.set(parent, (kids.get(parent) ?? 0) + 1);
  const widgets = new Map<string, string>();
  for (const node of shown) {
    let written = nodeSvg(node, theme, defs, { kids: kids.get(node.id), addressOf });
    for (const container of clipChain(node, byId)) {
      if (moving?.has(node.id) && !moving.has(container.id)) continue;
      written = `<g clip-path="${clipPathOf(container, theme, defs)}">${written}</g>`;
    }
    widgets.set(node.id, written);
  }
  return widgets;
}

/** One widget at its place. */
export function nodeSvg(
  node: Drawable & { id: string; x: number; y: number },
  theme: WireframeTheme,
  defs: Definitions,
  { kids = 0, addressOf }: Pick<PictureOptions, 'addressOf'> & { kids?: number } = {},
): string {
  const { notes, theme: own, props } = drawWidget(node, theme, kids);
  const [w, h] = drawableSize(node);
  const shadow = WIDGETS.get(node.type)?.lift && shadowSpec(own, props.shadow);
  const filter = shadow ? ` filter="${defs.shadow(shadow, { w, h })}"` : '';
  const font = own.font === theme.font ? '' : ` font-family="${escaped(own.font)}"`;
  const written = writeNotes(notes, { theme: own, seed: node.id || node.type, defs, addressOf });
  const body = WIDGETS.get(node.type)?.trim ? `<g clip-path="${defs.clip(aboveFoot(node), 'wfTrim')}">${written}</g>` : written;
  return `<g class="wf-node" data-id="${escaped(node.id)}" transform="translate(${r1(node.x)} ${r1(node.y)})"${font}${filter}>${body}</g>`;
}

/** All but what a widget draws below its box; its outline is whole at the other sides. */
function aboveFoot(node: Drawable): string {
  const [w, h] = drawableSize(node);
  return `<rect ${boxAttributes({ x: -4, y: -4, w: w + 8, h: h + 4 })}/>`;
}

/** What a container leaves to be seen of what it holds. */
export function clipPathOf(container: WireframeNode, theme: WireframeTheme, defs: Definitions): string {
  const [w, h] = drawableSize(container);
  const widget = WIDGETS.get(container.type);
  const props = drawnProps(container.type, container.props);
  const wanted = widget?.clipRadius?.({ w, h, props }, nodeTheme(theme, container, props)) ?? 0;
  const radius = Math.max(0, Math.min(wanted || 0, w / 2, h / 2));
  return defs.clip(`<rect ${boxAttributes({ x: container.x, y: container.y, w, h })}${radius ? ` rx="${r1(radius)}"` : ''}/>`);
}
