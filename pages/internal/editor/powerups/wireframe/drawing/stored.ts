/*
 * Turns a screen into the plain object that gets saved. Each node has its numbers rounded and its
 * name and style tidied, and then loses the props that equal the defaults of its type. Optional
 * fields are left out altogether when they hold nothing, so equal screens give equal data.
 */
import { cutText } from '#contract/cut-text.ts';
import type { Wireframe, WireframeNode } from '#contract/powerups/wireframe.ts';
import { cleanStyle, STYLE, type StyleField } from './looks/style.ts';
import { defaults } from './registry.ts';

const longestName = 120;

/** A screen as it is stored: what a widget has by default is left out, and what it doesn't know stays. */
export function storedForm({ nodes, frame, device, layouts }: Wireframe): Wireframe {
  return {
    version: 1,
    nodes: nodes.map(storedNode),
    ...(frame && { frame: { w: frame.w, h: frame.h } }),
    ...(device && { device }),
    ...(layouts !== undefined && { layouts }),
  };
}

function storedNode({ id, type, x, y, w, h, parent, ...node }: WireframeNode): WireframeNode {
  // Trimming comes before cutting, so blanks at the start don't use up the length. A name of
  // blanks alone becomes empty and is left out below.
  const name = cutText(node.name?.trim() ?? '', longestName);
  const style = tidyStyle(cleanStyle(node.style));
  const props = ownProps(type, node.props);
  return {
    id,
    type,
    x: tidy(x),
    y: tidy(y),
    w: tidy(w),
    h: tidy(h),
    ...(parent !== undefined && { parent }),
    ...(node.fillW && { fillW: true }),
    ...(node.fillH && { fillH: true }),
    ...(node.fixH && { fixH: true }),
    ...(node.pinX && { pinX: node.pinX }),
    ...(node.pinY && { pinY: node.pinY }),
    ...(name && { name }),
    ...(node.hidden === true && { hidden: true }),
    ...(node.locked === true && { locked: true }),
    ...(style && { style }),
    ...(props && { props }),
  };
}

/** No "12.299999999999997", which no two windows work out alike. */
const tidy = (value: number, step = 0.01) => Number((Math.round(value / step) * step).toFixed(2));

function tidyStyle(style: WireframeNode['style']): WireframeNode['style'] {
  const fields: Readonly<Record<string, StyleField>> = STYLE;
  // A field without a step of its own, or one that `STYLE` doesn't have, is rounded to 0.01.
  const tidied = (key: string, value: unknown) => (typeof value === 'number' ? tidy(value, fields[key]?.step) : value);
  return style && Object.fromEntries(Object.entries(style).map(([key, value]) => [key, tidied(key, value)]));
}

function ownProps(type: string, props: WireframeNode['props'] = {}): WireframeNode['props'] {
  const usual = defaults(type);
  // Compared as JSON, so that a list with the same items counts as the default although it is
  // another array. A prop that the widget doesn't know has no default to equal, and so it stays.
  const own = Object.entries(props).filter(([key, value]) => JSON.stringify(value) !== JSON.stringify(usual[key]));
  return own.length ? Object.fromEntries(own) : undefined;
}
