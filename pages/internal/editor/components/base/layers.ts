import type { IconName } from '#common/icons.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import type { TreeItem } from '#common/widgets/lists/tree-model.ts';
import { cutText } from '#contract/cut-text.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';

/** A component or a group as trees show it. */
export interface Layer extends TreeItem {
  readonly owner: Owner;
  /** The component is hidden. */
  readonly shide: boolean;
}

export const layerId = (owner: Owner): string => (isGroup(owner) ? `qzgrp_${owner.GROUPID}` : `lay_${owner.cid}`);

/** The layers of a page, topmost first. A group stands where its topmost member does. */
export function layersOf({ stackOrder, groupManager }: QZ_Page): Layer[] {
  const roots: Layer[] = [];
  const groups = new Map<Owner, Layer[]>();
  for (const component of stackOrder.data.toReversed()) {
    let siblings = roots;
    for (const group of groupManager.withParents(component.GROUPID).reverse()) {
      const children = groups.get(group) ?? [];
      if (!groups.has(group)) siblings.push({ ...layerOf(group), icon: group.symbolid ? 'components' : 'folder', children });
      groups.set(group, children);
      siblings = children;
    }
    siblings.push({ ...layerOf(component), icon: layerIcon(component) });
  }
  return roots;
}

const layerOf = (owner: Owner): Layer => ({ id: layerId(owner), label: layerName(owner), owner, shide: owner.HIDE });

export function layerIcon(component: QZ_Component): IconName {
  if (component.SHOW_SELECTOR_ONPREVIEW) return 'click';
  if (component.kindIcon) return component.kindIcon;
  if (component.TRANSFORM) return 'line';
  if ('linkArray' in component) return 'list';
  if ('imageID' in component) return 'photo';
  return 'text' in component && !('fillType' in component) ? 'letter-t' : 'shape';
}

export const layerName = (owner: Owner): string => (isGroup(owner) ? owner.groupname || 'Group' : getCompText(owner));

/** The name of a component for the user: the one that it was given, its words, or its kind. */
export function getCompText(component: QZ_Component & Named): string {
  if (component.compname) return component.compname;
  if (component.getLayerLabel) return shortened(component.getLayerLabel());
  const isUnseen = component.NAME === 'QZ_BYOC' || component.labelCollectionJSON;
  const written = isUnseen ? '' : writtenText(component).replace(/\s+/g, ' ').trim();
  return component.labelCollectionJSON?.[0]?.text || shortened(written) || artworkName(component) || kindTitleOf(component);
}

/** The name of a kind in plain words. Artwork is no photo. */
export const kindTitleOf = ({ kindTitle, NAME, shape, icon }: QZ_Component & Named): string =>
  (NAME === 'QZ_ImageComp' && (shape ? 'Shape' : icon ? 'Icon' : '')) ||
  (kindTitle ?? NAME.replace(/^QZ_|\d*(_html|_ID)?$/g, '').replace(/(?<=[a-z])[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`));

/** The title that a component gives itself, without markup; nothing where it has none of its own. */
export function displayTitleOf(component: QZ_Component): string {
  const title = (component.getDisplayTitle?.() ?? component.getLayerLabel?.() ?? '').trim();
  return title === kindTitleOf(component) ? '' : title;
}

/** What some kinds have that tells more about a component. */
interface Named {
  readonly text?: unknown;
  readonly labelCollectionJSON?: readonly { readonly text: string }[];
  readonly imageID?: string;
  readonly shape?: unknown;
  readonly icon?: unknown;
}

/** The readable content of a component besides a text of its own. */
export const saidContentOf = (component: QZ_Component): unknown =>
  component.getSaidContent ? component.getSaidContent() : (component as { readonly generatedContent?: unknown }).generatedContent;

const plainTexts = new WeakMap<QZ_Component, readonly [rich: string, plain: string]>();

/** The text of a component without its markup. */
export function writtenText(component: QZ_Component & Named): string {
  const { text, labelCollectionJSON: labels } = component;
  // What such a line has as its text never shows.
  if (labels) return labels.map((label) => plainWords(label.text)).join('\n');
  if (typeof text !== 'string') return '';
  if (component.plainText || !/[<&]/.test(text)) return text;
  const [rich, known = ''] = plainTexts.get(component) ?? [];
  const plain = rich === text ? known : getRefactoredText(text);
  plainTexts.set(component, [text, plain]);
  return plain;
}

/** The visible text of rich text, with a line feed where a line or a block ends. Nothing in it runs or loads. */
export function getRefactoredText(text: string): string {
  const template = document.createElement('template');
  template.innerHTML = text;
  const { content } = template;
  for (const unseen of content.querySelectorAll('script, style')) unseen.remove();
  for (const lineBreak of content.querySelectorAll('br')) lineBreak.replaceWith('\n');
  for (const block of content.querySelectorAll('div, p, li, h1, h2, h3, h4')) {
    if (block.previousSibling && !block.previousSibling.textContent?.endsWith('\n')) block.before('\n');
    if (block.nextSibling && !block.textContent.endsWith('\n')) block.append('\n');
  }
  return content.textContent.replaceAll('\u00a0', ' ');
}

const shortened = (text: string) => (text.length > 20 ? `${cutText(text, 18)}...` : text);

/** An icon or a shape of the libraries is called as its file is. */
function artworkName({ NAME, imageID, shape, icon }: QZ_Component & Named): string {
  if (NAME !== 'QZ_ImageComp' || !imageID || !(shape || icon)) return '';
  const file = imageID.slice(imageID.lastIndexOf('/') + 1);
  const words = file.replace(/\.svg|_qzdynamic/g, '').replace(/[a-z]\d+/gi, '');
  return words
    .replaceAll('-', ' ')
    .replace(/(?<=^| )\S/g, (letter) => letter.toUpperCase())
    .trim();
}
