import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { followed } from '../drawing/looks/style-uses.ts';
import { setPart } from '../drawing/parts.ts';
import type { PartPath } from '../drawing/pen/notes.ts';
import { textProp, WIDGETS } from '../drawing/registry.ts';
import type { Places } from '../layout/new-letters.ts';
import { stackLayout } from '../layout/stacks.ts';
import { addwidget } from './adding.ts';
import { amend } from './amending.ts';
import { isWidgetLocked } from './blocks.ts';
import { isStack } from './containers.ts';
import { cropChanges } from './cropping.ts';
import { widgetLayerChanges } from './layers.ts';
import type { WireframeScreen } from './screen.ts';
import { followLayout, stackChanges } from './stacking.ts';
import { tableChanges } from './tables.ts';
import { changeWidgets } from './widget-changes.ts';

/** What a widget says about following its container. What is `undefined` goes by its place there, or by its content. */
export type FollowingFields = { readonly [Key in 'pinX' | 'pinY' | 'fillW' | 'fillH' | 'fixH']?: WireframeNode[Key] | undefined };

/** All that can be done to a wireframe, by name. */
export const wireframeChanges = {
  ...widgetLayerChanges,
  ...stackChanges,
  ...tableChanges,
  ...cropChanges,
  addwidget,
  amend,

  /** One of the texts of a widget: its main words, unless `path` names others. The box of a paragraph stays, and cuts what is too long. */
  write(screen: WireframeScreen, { id, text, path }: { id: string; text: string; path?: PartPath }): void {
    const write = (node: WireframeNode) => {
      const k = path?.k ?? textProp(node.type);
      if (k !== undefined) setPart(node, { ...path, k }, text);
    };
    const isParagraph = ({ type }: WireframeNode) => {
      const k = path?.k ?? textProp(type) ?? '';
      return path?.i === undefined && WIDGETS.get(type)?.props[k]?.para === true;
    };
    changeWidgets(screen, [id], write, isParagraph);
  },

  /** Other props for these widgets; one that is `undefined` has its default again. */
  setprops(screen: WireframeScreen, { ids, props }: { ids: readonly string[]; props: Readonly<Record<string, unknown>> }): void {
    const { nodes } = screen;
    const stacks = new Set(nodes.filter(isStack));
    changeWidgets(screen, ids, (node) => {
      node.props = { ...node.props, ...props };
    });
    for (const node of nodes.filter(({ id }) => ids.includes(id))) followLayout(nodes, node, stacks.has(node));
  },

  /** Gives widgets the places that follow from the letters of their words. */
  settle({ nodes, look }: WireframeScreen, { places }: { places: Places }): void {
    for (const node of nodes) Object.assign(node, places[node.id]);
    stackLayout(nodes, look);
  },

  setfollowing({ nodes }: WireframeScreen, { ids, how }: { ids: readonly string[]; how: FollowingFields }): void {
    for (const node of nodes.filter((each) => ids.includes(each.id) && !isWidgetLocked(nodes, each))) {
      Object.assign(node, how);
      if (how.fillH) delete node.fixH;
    }
  },

  /** Gives widgets a look of their own over the theme; a field that is `undefined` follows that again. */
  setstyle(screen: WireframeScreen, { ids, style }: { ids: readonly string[]; style: Readonly<Record<string, unknown>> }): void {
    changeWidgets(screen, ids, (node) => {
      node.style = { ...node.style, ...style };
      node.props = { ...node.props, ...followed(node.type, style) };
    });
  },

  /** Removes these fields of the widgets' own style, and gives these props their defaults again. */
  resetstyle(
    screen: WireframeScreen,
    { ids, keys, props = [] }: { ids: readonly string[]; keys: readonly string[]; props?: readonly string[] },
  ): void {
    const without = (values: object | undefined, gone: readonly string[]) =>
      Object.fromEntries(Object.entries(values ?? {}).filter(([key]) => !gone.includes(key)));
    changeWidgets(screen, ids, (node) => {
      node.style = without(node.style, keys);
      node.props = without(node.props, props);
    });
  },
};
