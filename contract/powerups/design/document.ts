import { clamp } from '../../clamp.ts';
import { isRecord } from '../../plain-data.ts';
import { type DocumentForm, encodedJSON } from '../document.ts';
import { cleanFill, type DesignFill } from './colors.ts';
import { cleanEl, type DesignElement, isKnownType } from './elements.ts';
import { readNumber, rounded } from './fields.ts';
import { guid, idsByPlace, safeId } from './ids.ts';
import { marksByParagraph } from './marks.ts';
import { preset } from './presets.ts';
import { allowedSide, type PageSides } from './resizing.ts';
import {
  type CameraMove,
  cleanCam,
  cleanLook,
  cleanTrans,
  cleanVideo,
  cleanVo,
  type PictureLook,
  type Transition,
  type VideoSettings,
  type Voice,
} from './scenes.ts';

export const MAX_PAGES = 50;

/** A page of a design. Its elements lie from back to front, in units of its own. */
export interface DesignPage {
  id: string;
  w: number;
  h: number;
  /** The size that it was laid out in, where it has got another one since. */
  base?: PageSides;
  bg: DesignFill;
  bgImg?: { src: string; op: number };
  look?: PictureLook;
  dur?: number;
  trans?: Transition;
  cam?: CameraMove;
  vo?: Voice;
  els: DesignElement[];
  /** Elements of types that this version does not know, with their places. They are stored again, and not drawn. */
  unknown?: { at: number; el: Record<string, unknown> }[];
}

/** A design, or a video, whose pages are its scenes. */
export interface DesignDocument {
  version: 1;
  /** The index of the page that shows. */
  page: number;
  pages: DesignPage[];
  preset?: string;
  /** The name that the AI gave it. While it has no other, the next one that is made from the beginning brings its own. */
  titled?: string;
  video?: VideoSettings;
  /** Marks in texts end with their paragraph. In a document without this they could go on in the next. */
  marks?: 'paragraph';
  /** Stored pages that are not read: those beyond the limit, or all but one. */
  rest?: unknown[];
  /** How many of the rest come before the pages. */
  before?: number;
}

/** Reads any value as a design. With `isSinglePage` only the page that shows is read, and the others wait in `rest`. */
export function cleanDoc(value: unknown, { isSinglePage = false } = {}): DesignDocument {
  if (!isRecord(value)) return { version: 1, page: 0, pages: [] };
  const stored = Array.isArray(value.pages) ? value.pages : 'els' in value || 'w' in value ? [value] : [];
  const given = value.marks === 'paragraph' ? stored : stored.map(withMarksByParagraph);
  const index = clamp(Math.round(readNumber(value.page) ?? 0), 0, Math.max(0, given.length - 1));
  const [from, to] = isSinglePage ? [index, index + 1] : [0, MAX_PAGES];
  const [seen, pageIds, idAt] = [new Set<string>(), new Set<string>(), idsByPlace(given)];
  const pages = given.slice(from, to).map((each, at) => {
    const page = cleanPage(each, seen, (...index) => idAt('p', from + at, ...index));
    if (pageIds.has(page.id)) page.id = idAt('p', from + at);
    pageIds.add(page.id);
    return page;
  });
  const rest = given.toSpliced(from, pages.length);
  const video = cleanVideo(value.video);
  return {
    version: 1,
    page: isSinglePage ? 0 : clamp(index, 0, Math.max(0, pages.length - 1)),
    pages,
    ...(preset(value.preset) && { preset: value.preset as string }),
    ...(typeof value.titled === 'string' && { titled: value.titled }),
    ...(video && { video }),
    ...(pages.length > 0 && { marks: 'paragraph' }),
    ...(rest.length > 0 && { rest, before: from }),
  };
}

function withMarksByParagraph(page: unknown): unknown {
  if (!isRecord(page) || !Array.isArray(page.els)) return page;
  const els = page.els.map((each: unknown) =>
    isRecord(each) && each.type === 'text' && typeof each.text === 'string' ? { ...each, text: marksByParagraph(each.text) } : each,
  );
  return { ...page, els };
}

/** Whether all pages of a stored design and their elements are known by ids of their own; the reader gives them some. */
export function hasIds(value: unknown): boolean {
  if (!isRecord(value) || !Array.isArray(value.pages)) return false;
  const things = value.pages.flatMap((page) => (isRecord(page) && Array.isArray(page.els) ? [page, ...page.els] : page));
  const ids = things.map((thing) => (isRecord(thing) ? thing.id : undefined));
  return ids.every(safeId) && new Set(ids).size === ids.length;
}

/** `freshId` makes the id of the page, or with an index that of an element, where there is no good one. */
export function cleanPage(value: unknown, seen: Set<string> = new Set(), freshId: (...index: number[]) => string = guid): DesignPage {
  const given = isRecord(value) ? value : {};
  const [els, unknown]: [DesignElement[], NonNullable<DesignPage['unknown']>] = [[], []];
  for (const [index, each] of (Array.isArray(given.els) ? given.els : []).entries()) {
    const element = cleanEl(each, seen, () => freshId(index));
    if (element) els.push(element);
    else if (isRecord(each) && typeof each.type === 'string' && !isKnownType(each.type))
      unknown.push({ at: els.length + unknown.length, el: each });
  }
  dissolveSingles(els);
  const size = readSides(given);
  const base = isRecord(given.base) ? readSides(given.base) : size;
  const [dur, bgImg] = [given.dur === null ? undefined : readNumber(given.dur), cleanGroundPicture(given.bgImg)];
  const parts = { look: cleanLook(given.look), trans: cleanTrans(given.trans), cam: cleanCam(given.cam), vo: cleanVo(given.vo) };
  return {
    id: safeId(given.id) ? given.id : freshId(),
    ...size,
    ...((base.w !== size.w || base.h !== size.h) && { base }),
    bg: cleanFill(given.bg, '#ffffff'),
    ...(bgImg && { bgImg }),
    ...(dur !== undefined && { dur: rounded(clamp(dur, 0.5, 120)) }),
    ...Object.fromEntries(Object.entries(parts).filter(([, part]) => part)),
    els,
    ...(unknown.length > 0 && { unknown }),
  };
}

/** What is stored: nothing that was not read is lost. */
export function saveForm({ rest = [], before = 0, ...document }: DesignDocument): Record<string, unknown> {
  const pages = document.pages.map(({ unknown, ...page }) => {
    if (!unknown) return page;
    const els: unknown[] = [...page.els];
    for (const { at, el } of unknown) els.splice(at, 0, el);
    return { ...page, els };
  });
  return { ...document, page: document.page + before, pages: [...rest.slice(0, before), ...pages, ...rest.slice(before)] };
}

/** How a design is stored in its component. A text that cannot be read is a design that has not begun. */
export const designForm: DocumentForm = {
  read(text) {
    try {
      return encodedJSON.read(text);
    } catch {
      return {};
    }
  },
  write: (document) => encodedJSON.write(saveForm(document as DesignDocument)),
};

export const pageOf = ({ pages, page }: DesignDocument): DesignPage | undefined => pages[page];

const readSides = ({ w, h }: Readonly<Record<string, unknown>>): PageSides => ({
  w: allowedSide(readNumber(w) ?? 1080),
  h: allowedSide(readNumber(h) ?? 1080),
});

function cleanGroundPicture(value: unknown): DesignPage['bgImg'] {
  if (!isRecord(value) || typeof value.src !== 'string' || !value.src) return undefined;
  return { src: value.src.slice(0, 2000), op: clamp(readNumber(value.op) ?? 1, 0, 1) + 0 };
}

/** A group has two members or more. */
export function dissolveSingles(els: readonly DesignElement[]): void {
  const count = new Map<string | undefined, number>();
  for (const { g } of els) count.set(g, (count.get(g) ?? 0) + 1);
  for (const element of els) if (count.get(element.g) === 1) delete element.g;
}
