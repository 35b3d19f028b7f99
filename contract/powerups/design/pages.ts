import { isRecord } from '../../plain-data.ts';
import { cleanFill } from './colors.ts';
import { elementsWithNewIds, takenIds } from './copies.ts';
import { cleanPage, type DesignDocument, type DesignPage, MAX_PAGES, pageOf } from './document.ts';
import { readNumber } from './fields.ts';
import { guid } from './ids.ts';
import { preset, presetOfSize } from './presets.ts';
import { resizePage } from './resizing.ts';
import { cleanLook, type PictureLook } from './scenes.ts';

/** The id of every design's first page: two people who begin at the same moment have one page in common. */
const firstPage = 'page-1';

/** What a design was before anybody drew in it: the common page, as it begins here. */
export const beforeFirst = (document: DesignDocument): DesignDocument => ({
  ...document,
  pages: document.pages.filter(({ id }) => id === firstPage).map((page) => ({ ...page, els: [] })),
});

/** The path of a design version in the folder of its item. */
export const pageRoom = ({ pages, rest = [] }: DesignDocument, more = 1): boolean => pages.length + rest.length + more <= MAX_PAGES;

interface PageSize {
  readonly w: number;
  readonly h: number;
  /** The key of the size that was picked; one of the same size stands in for it. */
  readonly preset?: string;
}

interface Generated {
  readonly page: unknown;
  /** The page that it was asked for. */
  readonly id?: string | undefined;
  readonly modify?: boolean;
  /** What the whole design is called from now on; empty where it keeps its name. */
  readonly title?: string;
}

/** What is done to whole pages. All else that changes a design does it to the page that shows. */
export const pageChanges = {
  /** Gives the page that shows another size, with all that is on it. A design without a page begins with one. */
  resizePage(document: DesignDocument, { w, h, preset: key }: PageSize): void {
    if (!Number.isFinite(w) || !Number.isFinite(h)) return;
    const page = pageOf(document);
    if (page) resizePage(page, w, h);
    else begin(document, cleanPage({ id: firstPage, w, h }));
    notePreset(document, key);
  },

  /** Adds a page after the one that shows, and shows it: an empty one of its size, or its copy. Answers its id. */
  addPage(document: DesignDocument, { duplicate = false }: { duplicate?: boolean } = {}): string | undefined {
    const page = pageOf(document);
    if (!page || !pageRoom(document)) return undefined;
    const added = duplicate ? copyPage(page, takenIds(document)) : cleanPage({ id: guid(), w: page.w, h: page.h });
    document.pages.splice(++document.page, 0, added);
    return added.id;
  },

  /** The page that shows, or another one. A design keeps its last one. */
  deletePage(document: DesignDocument, { id = pageOf(document)?.id }: { id?: string | undefined } = {}): void {
    const at = document.pages.findIndex((page) => page.id === id);
    if (at < 0 || document.pages.length < 2) return;
    document.pages.splice(at, 1);
    if (at <= document.page) document.page = Math.max(0, document.page - 1);
  },

  /** Puts a template in the place of the page that shows. One without anything on it does nothing. */
  useTemplate(document: DesignDocument, { page }: { page: unknown }): void {
    const made = fromTemplate(page, undefined, takenIds(document));
    if (!made) return;
    const { id = firstPage } = pageOf(document) ?? {};
    replace(document, { ...made, id });
    notePreset(document);
  },

  /**
   * Takes what the AI has made for a page. `modify` says that it was to change what is there: then the page keeps its look, and those
   * in its pictures who were not described anew. When that page has gone meanwhile, the answer is a page of its own.
   */
  applyGen(document: DesignDocument, { page, id, modify = false, title }: Generated): void {
    const at = id === undefined ? document.page : document.pages.findIndex((each) => each.id === id);
    const present = document.pages[at];
    const others = document.pages.filter((each) => each !== present);
    const made = cleanPage(page, takenIds({ ...document, pages: others }));
    if (made.els.length === 0) return;
    if (title) document.titled = title;
    const look = modify ? keepCast(present?.look, made.look) : made.look;
    if (look) made.look = look;
    made.id = present?.id ?? (others.length > 0 ? guid() : firstPage);
    if (present) document.pages[at] = made;
    else {
      document.pages.splice(document.page + 1, 0, made);
      document.page = document.pages.indexOf(made);
    }
    const kept = modify && presetOfSize(made.w, made.h) ? document.preset : undefined;
    notePreset(document, kept);
  },

  /** The colour, gradient or pattern of the page, and the picture on it; nothing takes the picture away. */
  setBackground(document: DesignDocument, ground: { bg?: unknown; bgImg?: { src: string; op: number } | undefined }): void {
    const page = pageOf(document);
    if (!page) return;
    if ('bg' in ground) page.bg = cleanFill(ground.bg, page.bg);
    if (!('bgImg' in ground)) return;
    const { bgImg } = cleanPage({ bgImg: ground.bgImg });
    if (bgImg) page.bgImg = bgImg;
    else delete page.bgImg;
  },

  /** Stores the drawings of the cast, from which whoever comes back is drawn. Those who were described anew meanwhile get none. */
  keepDrawings(document: DesignDocument, { cast }: { cast: readonly { id: string; description: string; ref: string }[] }): void {
    for (const { look } of document.pages)
      for (const member of look?.cast ?? []) {
        const drawn = cast.find(({ id, description }) => id === member.id && description === member.description);
        if (drawn && !member.ref) member.ref = drawn.ref;
      }
  },

  /** How the pictures of the page look. Whoever is described in other words is drawn anew. */
  setLook(document: DesignDocument, { look }: { look: unknown }): void {
    const page = pageOf(document);
    if (!page) return;
    const next = cleanLook(look);
    for (const member of next?.cast ?? []) {
      const before = page.look?.cast?.find(({ id }) => id === member.id);
      if (before && before.description !== member.description) delete member.ref;
    }
    if (next) page.look = next;
    else delete page.look;
  },
};

/** A copy of a stored page with ids that are not `taken`, in another size where one is given. One without a size or elements is none. */
export function fromTemplate(source: unknown, size?: Pick<PageSize, 'w' | 'h'>, taken: Set<string> = new Set()): DesignPage | undefined {
  if (!isRecord(source) || !readNumber(source.w) || !readNumber(source.h)) return undefined;
  const els = elementsWithNewIds(Array.isArray(source.els) ? source.els : [], taken);
  if (els.length === 0) return undefined;
  const page = { ...cleanPage({ ...source, id: guid(), els: [] }), els };
  if (size?.w && size.h && (size.w !== page.w || size.h !== page.h)) resizePage(page, size.w, size.h);
  return page;
}

function begin(document: DesignDocument, page: DesignPage): void {
  Object.assign(document, { page: 0, pages: [page] });
}

function replace(document: DesignDocument, page: DesignPage): void {
  if (pageOf(document)) document.pages[document.page] = page;
  else begin(document, page);
}

function notePreset(document: DesignDocument, key?: string): void {
  const page = pageOf(document);
  const found = preset(key) ?? (page && presetOfSize(page.w, page.h, document.video !== undefined));
  if (found) document.preset = found.key;
  else delete document.preset;
}

/** Copies a page. The copy has ids of its own, also for elements that this version does not know. */
export function copyPage({ unknown, ...page }: DesignPage, taken: Set<string>): DesignPage {
  return {
    ...structuredClone(page),
    id: guid(),
    els: elementsWithNewIds(page.els, taken),
    ...(unknown && { unknown: unknown.map(({ at, el }) => ({ at, el: { ...structuredClone(el), id: guid() } })) }),
  };
}

/** What the AI says of the look, and what was drawn before of those whom it describes in the same words. */
function keepCast(present: PictureLook | undefined, made: PictureLook | undefined): PictureLook | undefined {
  if (!present || !made) return made ?? structuredClone(present);
  const cast = made.cast?.map((member) => {
    const before = present.cast?.find(({ id, description }) => id === member.id && description === member.description);
    return member.ref || !before?.ref ? member : { ...member, ref: before.ref };
  });
  return { ...made, ...(cast && { cast }) };
}
