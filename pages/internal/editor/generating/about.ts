import { pictureAddress } from '#common/media/picture-address.ts';
import type { Point } from '#common/utils/geometry.ts';
import type { ReferenceData, SelectedComponent, StyleData } from '#contract/ai/assistant.ts';
import { boxAround } from '#stage/boxes.ts';
import { isLook } from '../components/base/is-look.ts';
import { kindTitleOf, saidContentOf, writtenText } from '../components/base/layers.ts';
import { outerBox } from '../model/box-around.ts';
import { compressForAI, compressIds, createIdMappings, type IdMappings } from '../model/compact-form.ts';
import { isGroup, type Owner } from '../model/PropertyStore.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import { convertMarkdownToPlainText } from '../powerups/markdown/plain-text.ts';

// What a question or a wish of the user is about, told of components that the caller names.

/** The most characters of the structured text of what is to be changed. */
const longestCluster = 150_000;

/** The components of a selection, each once: a frame brings what lies on it, a group its members. */
export function componentsIn(items: readonly Owner[], { withFrames = true, withGroupsAround = true } = {}): QZ_Component[] {
  const around = ({ GROUPID, onPage }: QZ_Component) => onPage?.groupManager.getGroupByID(GROUPID)?.components ?? [];
  const all = items.flatMap((item) => {
    if (isGroup(item)) return item.components;
    const children = withFrames && item.SECTION ? (item as QZ_Component & { children: readonly QZ_Component[] }).children : [];
    return [item, ...children, ...(withGroupsAround && item.GROUPID ? around(item) : [])];
  });
  return [...new Set(all)].filter(({ cid }) => cid);
}

export const summaryOf = (components: readonly QZ_Component[]): SelectedComponent[] =>
  components.map((component) => ({
    cid: component.cid,
    componentType: component.NAME,
    componentLabel: kindTitleOf(component),
    canModify: component.MODIFYAI,
  }));

/** The one component that a wish to change or convert something is about: the first that the AI can change. */
export function changeTarget(components: readonly QZ_Component[]) {
  const component = components.find(({ MODIFYAI, CONVERTAI }) => MODIFYAI || CONVERTAI);
  if (!component) return undefined;
  const { eid: componentId, cid: componentCid, NAME: componentType, MODIFYAI: canModify, CONVERTAI: canConvert } = component;
  return { componentId, componentCid, componentType, componentLabel: kindTitleOf(component), canModify, canConvert };
}

/** The ten colours and five fonts that these use most. White and black say nothing. */
export function usedStyle(components: readonly QZ_Component[]): StyleData {
  const colors = new Map<string, { hex: string; count: number }>();
  const fonts = new Map<string, StyleData['fonts'][number]>();
  for (const component of components) {
    const values = component as QZ_Component & Styled;
    const { fillColors, borderColors, fontColor, backgroundColor, borderColor, fillColor } = values;
    const lists = [fillColors, borderColors].flatMap((list) => (Array.isArray(list) ? list : []));
    for (const color of [...lists, fontColor, backgroundColor, borderColor, fillColor]) {
      const hex = hexOf(color);
      if (hex) count(colors, hex, { hex });
    }
    const { fontType, isGoogleFontUsed: isGoogleFont = false, fontSize } = values;
    if (!fontType || ['sans-serif', 'serif', 'monospace'].includes(fontType.toLowerCase())) continue;
    count(fonts, fontType.toLowerCase(), { fontType, isGoogleFont, fontSize: Number(fontSize) || 14 });
  }
  return { colors: mostUsed(colors).slice(0, 10), fonts: mostUsed(fonts).slice(0, 5) };
}

/**
 * What components say, a line for each, in the order in which one reads the page. What lies on a frame or stands below a heading follows that,
 * set in. What says nothing is left out.
 */
export function pageWords(components: readonly QZ_Component[], longest = Number.POSITIVE_INFINITY): string {
  const all = new Set(components);
  const above = new Map<QZ_Component, QZ_Component>();
  for (const [frame, children] of components[0]?.onPage?.frames?.childrenByFrame() ?? [])
    if (all.has(frame)) for (const child of children) if (all.has(child)) above.set(child, frame);
  const texts = components.filter(({ NAME }) => NAME === 'QZ_Text');
  for (const note of components.filter(({ NAME }) => NAME === 'QZ_Note2')) {
    const heading = headingOver(note, texts, above);
    if (heading) above.set(note, heading);
  }
  const below = new Map<QZ_Component | undefined, QZ_Component[]>();
  for (const component of components) {
    const ground = above.get(component);
    const siblings = below.get(ground);
    if (siblings) siblings.push(component);
    else below.set(ground, [component]);
  }
  const lines: string[] = [];
  let length = 0;
  const tell = (ground: QZ_Component | undefined, indent: string) => {
    const told = below.get(ground) ?? [];
    for (const component of told.toSorted((one, other) => Math.round((one.y - other.y) / 50) || one.x - other.x)) {
      const words = saidBy(component);
      length += words.length;
      if (length > longest) return;
      if (words || below.has(component)) lines.push(`${indent}${kindTitleOf(component)}: ${words || '(untitled)'}`);
      tell(component, `${indent}- `);
    }
  };
  tell(undefined, '');
  return lines.join('\n');
}

/** The nearest text over a note on the same ground. */
function headingOver(note: QZ_Component, texts: readonly QZ_Component[], frames: ReadonlyMap<QZ_Component, QZ_Component>) {
  const isOver = (text: QZ_Component) =>
    frames.get(text) === frames.get(note) &&
    text.y + text.height <= note.y + 10 &&
    text.x < note.x + note.width &&
    note.x < text.x + text.width;
  return texts.filter(isOver).toSorted((one, other) => other.y - one.y)[0];
}

/** The style reference that components give for a new screen; undefined where all are artifacts, which are no part of a screen. */
export function referenceOf(components: readonly QZ_Component[]): ReferenceData | undefined {
  const parts = components.filter((component) => !isArtifact(component));
  if (parts.length === 0) return undefined;
  const shell = parts.find(isDeviceShell);
  const { x, y, width, height } = boxAround((shell ? [shell] : parts).map(outerBox));
  const pictures = parts.map((component) => pictureAddress((component as { imageID?: string }).imageID));
  const imageUrls = [...new Set(pictures.filter(Boolean))].slice(0, 50);
  const inside = parts.filter((component) => !isDeviceShell(component));
  const { compdata } = structureOf(inside, { x, y });
  return {
    componentData: compdata.length > longestCluster ? '' : compdata,
    words: pageWords(parts, longestCluster),
    styleData: usedStyle(parts),
    ...(imageUrls.length > 0 && { imageUrls }),
    refWidth: Math.round(width),
    refHeight: Math.round(height),
    ...(shell && { deviceType: kindTitleOf(shell) }),
  };
}

export type Cluster =
  | { readonly compdata: string; readonly idMappings: IdMappings; readonly count: number }
  | { readonly tooLarge: true; readonly size: number }
  | { readonly artifactsOnly: true; readonly excludedTypes: readonly string[] };

/** Components that are to be changed together, in the short form. The answer speaks of them by the ids of `idMappings`. */
export function clusterOf(components: readonly QZ_Component[]): Cluster | undefined {
  const designs = components.filter(isArtifact);
  const parts = components.filter((component) => !designs.includes(component) && !isDeviceShell(component));
  if (parts.length === 0)
    return designs.length > 0 ? { artifactsOnly: true, excludedTypes: [...new Set(designs.map(({ NAME }) => NAME))] } : undefined;
  const structure = structureOf(parts);
  const { length: size } = structure.compdata;
  return size > longestCluster ? { tooLarge: true, size } : { ...structure, count: parts.length };
}

function structureOf(components: readonly QZ_Component[], origin?: Readonly<Point>) {
  const layout = compressForAI(components, origin);
  const idMappings = createIdMappings(layout);
  return { compdata: JSON.stringify(compressIds(layout, idMappings)), idMappings };
}

interface Styled extends Partial<Record<'fontColor' | 'backgroundColor' | 'borderColor' | 'fillColor' | 'fontType', string>> {
  readonly fillColors?: readonly string[];
  readonly borderColors?: readonly string[];
  readonly isGoogleFontUsed?: boolean;
  readonly fontSize?: unknown;
}

const isArtifact = ({ SECTION, MODIFYAI }: QZ_Component) => Boolean(SECTION && MODIFYAI);
const isDeviceShell = ({ NAME }: QZ_Component) => /^QZ_(Android\d|iPhone|iPad|BrowserFrame|Window)/.test(NAME);

function hexOf(color: unknown): string {
  const text = typeof color === 'string' ? color.trim().toUpperCase() : '';
  const hex = /^#[\dA-F]{3}$/.test(text) ? text.replace(/[\dA-F]/g, '$&$&') : text;
  return /^#[\dA-F]{6}$/.test(hex) && hex !== '#FFFFFF' && hex !== '#000000' ? hex : '';
}

function count<Value extends object>(found: Map<string, Value & { count: number }>, key: string, value: Value): void {
  const known = found.get(key);
  if (known) known.count++;
  else found.set(key, { ...value, count: 1 });
}

const mostUsed = <Counted extends { readonly count: number }>(found: ReadonlyMap<string, Counted>) =>
  [...found.values()].toSorted((one, other) => other.count - one.count);

/** The words of a component, however it holds them. */
export function saidBy(component: QZ_Component): string {
  const content = saidContentOf(component);
  return (content ? wordsOfValue(content) : writtenText(component)).trim().replace(/[^\S\n]+/g, ' ');
}

/** The phrases in a component, each by itself and as people see it there, for those who search for words. */
export function phrasesOf(component: QZ_Component): string[] {
  const content = saidContentOf(component);
  // A model is told of a document in markdown.
  const isMarkdown = typeof content === 'string' && !component.getSaidContent;
  const phrases = isMarkdown
    ? [convertMarkdownToPlainText(content.replace(/^```.*$/gm, ''))]
    : content
      ? phrasesIn(content)
      : [saidBy(component)];
  return phrases.flatMap((phrase) => phrase.split('\n')).flatMap((line) => line.trim() || []);
}

function phrasesIn(value: unknown): string[] {
  if (typeof value === 'object' && value !== null)
    return Object.entries(value).flatMap(([key, item]) => {
      // The descriptions of cards, frames and events are markdown.
      if (key === 'description' && typeof item === 'string') return convertMarkdownToPlainText(item);
      return isLook(key) ? [] : phrasesIn(item);
    });
  const words = wordsOfValue(value).trim();
  return words ? [words] : [];
}

/** A value with all that lies in it, in one line. */
export function wordsOfValue(value: unknown): string {
  if (Array.isArray(value)) return value.map(wordsOfValue).filter(Boolean).join('; ');
  if (typeof value === 'object' && value !== null) {
    const told = Object.entries(value).filter(([key, item]) => item !== false && !isLook(key));
    return told
      .map(([key, item]) => {
        if (item === true) return key;
        const words = wordsOfValue(item);
        return words && typeof item !== 'object' && !isText.test(key) ? `${inWords(key)}: ${words}` : words;
      })
      .filter(Boolean)
      .join(', ');
  }
  return typeof value === 'string' ? readableDate(value) : typeof value === 'number' ? String(value) : '';
}

/** What stands in such a field speaks for itself. */
const isText = /^(?:\d+|title|name|text|label|item|words|content|description|data|value|question|heading|generated\w*)$/i;

const inWords = (key: string) => key.replaceAll(/[_-]+|(?<=[a-z])(?=[A-Z])/g, ' ').toLowerCase();

/** Made once: a table has thousands of days. */
const [ofMonth, ofDay, ofTime] = [
  new Intl.DateTimeFormat('en-GB', { month: 'long', year: 'numeric' }),
  new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'long', year: 'numeric' }),
  new Intl.DateTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit' }),
];

/** Nobody reads out "2027-01-16T00:00:00.000Z". */
function readableDate(text: string): string {
  if (/^\d{4}-(?:0[1-9]|1[0-2])$/.test(text)) return ofMonth.format(new Date(`${text}-15T12:00`));
  const [, day, time] = /^(\d{4}-\d\d-\d\d)(?:T(\d\d:\d\d)(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:?\d\d)?)?$/.exec(text) ?? [];
  if (!day) return text;
  // A day without a time is the same everywhere.
  const isDay = !time || time === '00:00';
  const date = new Date(isDay ? `${day}T12:00` : text);
  if (Number.isNaN(date.getTime())) return text;
  return isDay ? ofDay.format(date) : `${ofDay.format(date)}, ${ofTime.format(date)}`;
}
