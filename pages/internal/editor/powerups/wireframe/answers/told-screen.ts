import type { ToldScreen } from '#contract/ai/wireframe.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import type { WireframeNodes } from '../document/blocks.ts';
import { isHexColor } from '../drawing/looks/colors.ts';
import { COLOR_KEYS } from '../drawing/looks/style.ts';
import { look, styleable } from '../drawing/looks/themes.ts';
import { picProp } from '../drawing/registry.ts';
import { hiddenIds } from '../drawing/tree.ts';
import type { QZ_Wireframe_ID } from '../QZ_Wireframe_ID.ts';
import { widgetWordsOf } from './words.ts';

/** What our own model is told of a screen: its words, without places. Nothing where there are none. */
export function toldScreen(wireframe: QZ_Wireframe_ID): ToldScreen | undefined {
  const { document, wireLook, wireTheme } = wireframe;
  if (!document || document.nodes.length === 0) return undefined;
  const { nodes } = wireframe.arranged(document);
  const hidden = hiddenIds(nodes);
  const widgets = asRead(nodes.filter(({ id }) => !hidden.has(id))).flatMap((node) => {
    const { text, items } = widgetWordsOf(node.type, node.props);
    const colors = styleable(wireTheme) ? COLOR_KEYS.map((key) => node.style?.[key]) : [];
    const color = colors.find((value) => typeof value === 'string' && isHexColor(value));
    const told = { id: node.id, widget: node.type, text: text || (picProp(node.type) ? (node.name ?? '') : ''), items };
    return told.text || items.length > 0 || picProp(node.type) ? { ...told, ...(color !== undefined && { color: String(color) }) } : [];
  });
  return { title: wireframe.getFrameTitle(), accentColor: look(wireLook).accent, widgets };
}

/** Sorts widgets from top to bottom, and from left to right where they stand side by side. */
function asRead(nodes: WireframeNodes): WireframeNode[] {
  const bands: WireframeNode[][] = [];
  let foot = Number.NEGATIVE_INFINITY;
  for (const node of nodes.toSorted((one, other) => one.y - other.y)) {
    if (node.y >= foot) {
      bands.push([]);
      foot = node.y + node.h;
    }
    foot = Math.min(foot, node.y + node.h);
    bands.at(-1)?.push(node);
  }
  return bands.flatMap((band) => band.sort((one, other) => one.x - other.x));
}

/** The places for pictures that are still empty, each with what it could show. */
export function emptyPictures(wireframe: QZ_Wireframe_ID): { readonly id: string; readonly shows: string }[] {
  const told = toldScreen(wireframe)?.widgets ?? [];
  const nodes = new Map(wireframe.document?.nodes.map((node) => [node.id, node]));
  const title = wireframe.getFrameTitle();
  return told.flatMap(({ id, widget, text, items }, index) => {
    const node = nodes.get(id);
    const key = picProp(widget);
    if (!node || node.locked || !key || node.props?.[key] || node.props?.image === false) return [];
    // One without words belongs to those after it, or else to those before.
    const near = text ? undefined : (told.slice(index + 1).find((each) => each.text) ?? told.slice(0, index).findLast((each) => each.text));
    return { id, shows: [text || near?.text, items[0], title].filter(Boolean).join(', ') };
  });
}
