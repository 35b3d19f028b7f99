import { holdsWords } from '#common/kept/holds-words.ts';
import type { Change } from '#contract/rooms/changes.ts';
import type { Edit } from '#contract/rooms/edits.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { baseOf, isMerged, isWords, readMergedJSON } from '../model/sharing/merge.ts';
import { type Brought, leavesOf } from './brought.ts';
import { isProperty } from './writes.ts';

/** A text as its page was fetched, before the edits of this window that still waited were done to it again. */
export interface FetchedText {
  readonly cid: string;
  readonly propName: string;
  readonly text: string;
  readonly edits: readonly Change<'propSingle' | 'propArray' | 'propObject'>[];
  /** What its user saw as they made the first of these; nothing where that was in an earlier window. */
  readonly seen: unknown;
}

/** The texts in which these edits write. `before` are those of an earlier fetching. */
export function fetchedTexts(page: QZ_Page, edits: readonly Edit[], before: readonly FetchedText[] = []): FetchedText[] {
  const changes = edits.flatMap((edit) => (edit.cmd === 'changesync' && isProperty(edit.changeobj) ? edit.changeobj : []));
  const firsts = new Map(changes.toReversed().map((change) => [`${change.cid} ${change.propName}`, change]));
  return [...firsts.values()].toReversed().flatMap((first) => {
    const { cid, propName } = first;
    const component = page.getComponentByCID(cid);
    const text = component?.e2xml.settings.properties[propName];
    if (!component || typeof text !== 'string' || !isMerged(component, propName)) return [];
    const edits = changes.filter((change) => change.cid === cid && change.propName === propName);
    // Done again, an edit forgets what it was made to.
    const known = before.find((each) => each.edits.includes(first));
    return { cid, propName, text, edits, seen: known ? known.seen : baseOf(first) };
  });
}

/** The words that others have brought to such a text, and that it lacks now. */
export function takenFrom(page: QZ_Page, { cid, propName, text, edits, seen }: FetchedText): Brought | undefined {
  const now = page.getComponentByCID(cid)?.e2xml.settings.properties[propName];
  if (typeof now !== 'string' || now === text) return undefined;
  const there = new Set([...linesOf(now), ...(typeof seen === 'string' ? linesOf(seen) : [])]);
  // What an edit has replaced stands in its patch; of what it has deleted, nobody knows any more how that was.
  const replaced = seen === undefined ? edits.map((change) => ('patch' in change && change.patch) || '').join('\n') : '';
  const words = linesOf(text).filter((line) => line && !there.has(line) && !holdsWords(replaced, line));
  return words.length > 0 ? { cid, words } : undefined;
}

/** Whether the documents of a component hold something that it lacked before, which may be drawn and not written. */
export function hasMore(component: QZ_Component, before?: QZ_Component): boolean {
  const known = new Set(before && documentsOf(before).flatMap(linesOf));
  return documentsOf(component).some((text) => linesOf(text).some((line) => !known.has(line)));
}

const documentsOf = (component: QZ_Component) =>
  Object.entries(component.e2xml.settings.properties).flatMap(([name, text]) =>
    typeof text === 'string' && isMerged(component, name) && !isWords(component, name) ? text : [],
  );

/** Each text that a document holds, or the words of any other. */
function linesOf(text: string): string[] {
  const value = readMergedJSON(text);
  return leavesOf(typeof value === 'object' ? value : text);
}
