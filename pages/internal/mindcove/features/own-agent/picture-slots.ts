import type { PictureSlot } from '#contract/ai/agent-frames.ts';
import { isRecord } from '#contract/plain-data.ts';

// What an agent draws can have pictures that are still to be made. In the place of each stands what it shows: "prompt::a red bicycle".

/** A picture that was made for one. */
export interface Asset {
  readonly url?: string;
  /** The picture's id in the library. */
  readonly imageID?: string;
  readonly name?: string;
  readonly width?: number;
  readonly height?: number;
}

type Medium = 'json' | 'markdown' | 'html';
type Parent = Readonly<Record<string, unknown>>;
/** Answers what takes the place of a slot; nothing leaves it as it is. */
interface Visit {
  (prompt: string, parent: Parent | null, medium: Medium, field: string): string | undefined;
  /** What the record of a slot gets besides. */
  readonly more?: (parent: Parent) => object | undefined;
}

const [longest, shortest] = [1024, 200];

/** The size of a picture for the record that holds it, in pixels. */
export function slotSize(parent: Parent | null): { width: number; height: number } {
  const [width, height] = [parent?.w ?? parent?.width, parent?.h ?? parent?.height].map((side) => Math.trunc(Number(side)) || 0) as [
    number,
    number,
  ];
  if (!width || !height) return { width: longest, height: longest };
  let size = { width, height };
  const ratio = width / height;
  const fit = (isWidth: boolean, side: number) =>
    isWidth ? { width: side, height: Math.round(side / ratio) } : { width: Math.round(side * ratio), height: side };
  if (Math.max(size.width, size.height) > longest) size = fit(size.width >= size.height, longest);
  if (Math.min(size.width, size.height) < shortest) size = fit(size.width <= size.height, shortest);
  const clamp = (side: number) => Math.min(longest, Math.max(shortest, side));
  return { width: clamp(size.width), height: clamp(size.height) };
}

/** The size of a picture that an img tag asks for, in pixels. A side that it does not name is as long as the other. */
export function htmlSlotSize(tag: string): { w?: number; h?: number } {
  const image = new DOMParser().parseFromString(tag, 'text/html').querySelector('img');
  const read = (side: 'width' | 'height') => {
    const styled = image?.style[side] ?? '';
    const given = image?.getAttribute(`data-img-${side}`) || (styled.endsWith('px') && styled) || image?.getAttribute(side);
    return /^[\d.]+(px)?$/.test(given || '') ? Math.round(Number.parseFloat(given || '')) || undefined : undefined;
  };
  const [w, h] = [read('width'), read('height')];
  return w || h ? { w: w ?? h, h: h ?? w } : {};
}

/** Words in quotes end with their quote, whatever brackets are among them; others with the bracket that none of theirs has opened. */
const markdownSlot = /!\[([^\]]*)\]\(\s*prompt::\s*(?:(["'])(.*?)\2|((?:[^()"']|\([^()]*\))(?:[^()]|\([^()]*\))*)?)\s*\)/g;

/** Calls `visit` for each picture of a markdown text whose address is a prompt. An empty answer removes the picture. */
export const walkMarkdownImageSlots = (markdown: string, visit: Visit): string =>
  markdown.replaceAll(markdownSlot, (tag: string, alt: string, _quote: string, quoted = '', plain = '') => {
    const prompt = promptIn(quoted || plain);
    const address = prompt && visit(prompt, null, 'markdown', '');
    if (typeof address !== 'string' || !prompt) return tag;
    return address && `![${alt}](${address})`;
  });

const walkHTMLSlots = (html: string, visit: Visit): string =>
  html.replaceAll(/<img\b[^>]*?\ssrc\s*=\s*(["'])prompt::(.*?)\1[^>]*>/gis, (tag: string, quote: string, words: string) => {
    const prompt = promptIn(words.replaceAll('&quot;', '"'));
    const address = prompt && visit(prompt, htmlSlotSize(tag), 'html', 'src');
    if (typeof address !== 'string' || !prompt) return tag;
    return address && tag.replace(`${quote}prompt::${words}${quote}`, () => `"${address}"`);
  });

/** Visits all places for pictures in a value. Some of its fields hold JSON texts. */
export function walkImageSlots(value: unknown, visit: Visit, parent: Parent | null = null, field = ''): unknown {
  if (Array.isArray(value)) return value.map((each) => walkImageSlots(each, visit, parent, field));
  if (isRecord(value))
    return {
      ...Object.fromEntries(Object.entries(value).map(([name, each]) => [name, walkImageSlots(each, visit, value, name)])),
      ...visit.more?.(value),
    };
  if (typeof value !== 'string' || !value.includes('prompt::')) return value;
  if (value.startsWith('prompt::')) return visit(promptIn(value.slice(8)), parent, 'json', field) ?? value;
  if (/^\s*[[{]/.test(value)) {
    try {
      return JSON.stringify(walkImageSlots(JSON.parse(value), visit));
    } catch {
      // The text only looks like JSON.
    }
  }
  return walkHTMLSlots(walkMarkdownImageSlots(value, visit), visit);
}

/** The pictures that are to be made. Two of the same words are one. */
export function slotsIn(payload: unknown): PictureSlot[] {
  const slots = new Map<string, PictureSlot>();
  walkImageSlots(payload, (prompt, parent) => {
    const ck = `prompt:${prompt.toLowerCase().replaceAll(/\s+/g, ' ')}`;
    if (prompt && !slots.has(ck)) slots.set(ck, { id: prompt, prompt, ...slotSize(parent), ck });
    return undefined;
  });
  return [...slots.values()];
}

/** Puts each picture into its place. Where there is none the place stays empty. */
export function fillSlots<Payload>(payload: Payload, assets: readonly (Asset & { readonly id?: string })[]): Payload {
  const wordsOf = (text = '') => text.toLowerCase().replaceAll(/\s+/g, ' ');
  const made = new Map(assets.map((asset) => [wordsOf(asset.id), asset]));
  const sizes = new Map<Parent, object>();
  const fill = (prompt: string, parent: Parent | null, medium: Medium, field: string) => {
    const asset = made.get(wordsOf(prompt));
    const { width, height } = asset ?? {};
    // A component of a layout lets its picture cover its box.
    if (width && height && parent?.t && (parent.w || parent.width)) sizes.set(parent, { oes: { width, height } });
    // A component names a picture of the library by its id, all else by its address.
    const isAddress = medium !== 'json' || /url|src/i.test(field);
    return (isAddress ? asset?.url : asset?.imageID) ?? '';
  };
  return walkImageSlots(payload, Object.assign(fill, { more: (parent: Parent) => sizes.get(parent) })) as Payload;
}

/** The prompt without the quotes around it. */
const promptIn = (words: string): string => words.trim().replace(/^["']/, '').replace(/["']$/, '').trim();
