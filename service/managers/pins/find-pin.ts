import { DomUtils } from 'htmlparser2';
import type { PinPlace } from '#contract/managers/QZ_FeedbackManager.ts';
import { type PinEntry, type PinList, pinProperties } from '#contract/records/PinEntry.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { parseJSON } from '../../base/parse-json.ts';
import { parseShallow } from '../../base/shallow.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { type Searched, searched } from '../../store/searched.ts';

export interface FoundPin extends PinPlace {
  readonly eid: string;
  /** The entries as their last writer had them. */
  readonly entries: readonly Partial<PinEntry>[];
  /** Whether the page knows this id, of whatever. */
  isTaken(id: string): boolean;
}

const kinds = { comments: ['QZ_CommentComp', 'QZ_AudioCommentComp', 'QZ_VideoCommentComp'], reactions: ['QZ_ReactionComp'] };

/** A pin as the saved page and the edits since then have it. Nothing of this is taken from the request. */
export function findPin(service: Service, project: ProjectRecord, place: PinPlace): FoundPin {
  const { pageid, cid, list } = place;
  const page = readPinnedPage(service, project, pageid);
  const pin = componentsIn(page, cid).findLast(({ attribs }) => attribs.cid === cid);
  if (!pin || !kinds[list].includes(pin.attribs.type ?? '')) throw new Refusal('This pin is not on the board.');
  const edited = page.unsaved.findLast((change) => change.cid === cid && change.propName === pinProperties[list]);
  const entries = entriesIn(edited?.propValue ?? propertyOf(pin, pinProperties[list]), list);
  return { ...place, eid: pin.attribs.eid ?? cid, entries, isTaken: page.isTaken };
}

/** Which of these pins stand on a page, by its saved text and what was done since. */
export function standingOn(service: Service, project: ProjectRecord, pageid: string, cids: ReadonlySet<string>): string[] {
  const { saved, unsaved } = pageNow(service, project, pageid);
  const standing = new Set(saved && pinsOf(saved));
  for (const { type, cids: removed, components } of unsaved) {
    if (type === 'removeComponents') for (const cid of removed) standing.delete(cid);
    if (type === 'undoChange') for (const data of markupsIn(components)) for (const cid of pinsOf(searched({ data }))) standing.add(cid);
  }
  return [...standing].filter((cid) => cids.has(cid));
}

/** However many pins are looked for, a text is gone through once. */
const pinsOf = (text: Searched): string[] =>
  text
    .partsWith(
      ...Object.values(kinds)
        .flat()
        .map((kind) => `type="${kind}"`),
    )
    .flatMap((part) => /^<component\b[^<]*?\scid="([^"]*)"/.exec(part.trimStart())?.[1] ?? []);

/** What was said in a pin, by its id or by that of one of its comments, on whatever page. */
export function findThread(service: Service, project: ProjectRecord, id: string): readonly Partial<PinEntry>[] {
  const name = pinProperties.comments;
  const sql = 'SELECT eid FROM pages WHERE projectid = ? AND deleteDate IS NULL';
  for (const { eid } of service.database.all<{ eid: string }>(sql, project.id)) {
    const page = pageNow(service, project, eid);
    const isMeant = (cid: unknown, text: unknown) => cid === id || String(text).includes(id);
    const edited = page.unsaved.findLast(({ cid, propName, propValue }) => propName === name && isMeant(cid, propValue));
    const saved = componentsIn(page, id).findLast((pin) => isMeant(pin.attribs.cid, propertyOf(pin, name)));
    const entries = entriesIn(edited?.propValue ?? (saved && propertyOf(saved, name)), 'comments');
    if (entries.length > 0) return entries;
  }
  return [];
}

export function readPinnedPage(service: Service, project: ProjectRecord, pageid: string) {
  if (project.readonly || service.projects.isInTrash(project)) throw new Refusal('This board can only be looked at.');
  return pageNow(service, project, pageid);
}

/** The page as it was saved, and what was changed since. */
function pageNow({ pages, edits }: Service, project: ProjectRecord, pageid: string) {
  const page = pages.find(project, pageid);
  const saved = page?.data || page?.compressedData ? searched(page) : undefined;
  const unsaved = edits.unsaved(project.id, pageid).edits.map((edit) => Object(Object(edit).changeobj ?? edit));
  const isTaken = (id: string) => saved?.includes(id) || JSON.stringify(unsaved).includes(id);
  return { saved, unsaved, isTaken };
}

/**
 * The components that name this id. The value of a property may be a Reviewer's words, which must not pass for a pin. A pin holds no other
 * component, so of a large board only a few letters are parsed.
 */
function componentsIn({ saved, unsaved }: ReturnType<typeof pageNow>, id: string) {
  const markups = unsaved.filter(({ type }) => type !== 'propSingle').flatMap(markupsIn);
  const parts = [saved, ...markups.map((data) => searched({ data }))].flatMap((text) => text?.partsWith(id) ?? []);
  return parts.flatMap((part) => DomUtils.getElementsByTagName('component', parseShallow(part, { xmlMode: true })));
}

const propertyOf = ({ children }: ReturnType<typeof componentsIn>[number], name: string): string =>
  DomUtils.textContent(DomUtils.findAll(({ attribs }) => attribs.name === name, children));

function entriesIn(text: unknown, list: PinList): Partial<PinEntry>[] {
  const entries: unknown = Object(readJSON(String(text ?? '')))[list];
  return Array.isArray(entries) ? entries.filter(Boolean) : [];
}

/** An edit holds the components that it makes as XML, some inside a JSON text. */
function markupsIn(value: unknown): string[] {
  if (typeof value === 'string') return value.trimStart().startsWith('<') ? [value] : markupsIn(Object.values(Object(readJSON(value))));
  return typeof value === 'object' && value ? Object.values(value).flatMap(markupsIn) : [];
}

function readJSON(text: string): unknown {
  try {
    return /^[[{]/.test(text) ? parseJSON(text) : undefined;
  } catch {
    return undefined;
  }
}
