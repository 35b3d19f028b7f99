import { DomUtils } from 'htmlparser2';
import type { PinPlace } from '#contract/managers/QZ_FeedbackManager.ts';
import { type PinEntry, pinProperties } from '#contract/records/PinEntry.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { parseShallow } from '../../base/shallow.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';

export interface FoundPin extends PinPlace {
  readonly eid: string;
  /** As its last writer had them. */
  readonly entries: readonly Partial<PinEntry>[];
  /** Whether the board knows this id, of whatever. */
  isTaken(id: string): boolean;
}

const kinds = { comments: ['QZ_CommentComp', 'QZ_AudioCommentComp', 'QZ_VideoCommentComp'], reactions: ['QZ_ReactionComp'] };

/** A pin as the saved page and the edits since then have it. Nothing of this is taken from who asks. */
export function findPin(service: Service, project: ProjectRecord, place: PinPlace): FoundPin {
  const { pageid, cid, list } = place;
  const { saved, unsaved, isTaken } = readBoard(service, project, pageid);
  // The value of a property may be a Reviewer's words, which must not pass for a pin.
  const markups = [saved, ...unsaved.filter(({ type }) => type !== 'propSingle').flatMap(markupsIn)].filter((text) => text.includes(cid));
  const pin = markups
    .flatMap((text) => DomUtils.getElementsByTagName('component', parseShallow(text, { xmlMode: true })))
    .findLast(({ attribs }) => attribs.cid === cid);
  if (!pin || !kinds[list].includes(pin.attribs.type ?? '')) throw new Refusal('This pin is not on the board.');

  const name = pinProperties[list];
  const edited = unsaved.findLast((change) => change.cid === cid && change.propName === name);
  const text = edited?.propValue ?? DomUtils.textContent(DomUtils.findAll(({ attribs }) => attribs.name === name, pin.children));
  const entries: unknown = Object(parseJSON(text))[list];
  return { ...place, eid: pin.attribs.eid ?? cid, entries: Array.isArray(entries) ? entries.filter(Boolean) : [], isTaken };
}

/** The page as it was saved, and what was changed since. */
export function readBoard({ projects, pages, edits }: Service, project: ProjectRecord, pageid: string) {
  if (project.readonly || projects.isInTrash(project)) throw new Refusal('This board can only be looked at.');
  const saved = pages.find(project, pageid)?.data ?? '';
  const unsaved = edits.unsaved(project.id, pageid).edits.map((edit) => Object(Object(edit).changeobj ?? edit));
  const isTaken = (id: string) => (saved + JSON.stringify(unsaved)).includes(id);
  return { saved, unsaved, isTaken };
}

/** An edit holds the components that it makes as XML, some inside a JSON text. */
function markupsIn(value: unknown): string[] {
  if (typeof value === 'string') return value.trimStart().startsWith('<') ? [value] : markupsIn(Object.values(Object(parseJSON(value))));
  return typeof value === 'object' && value ? Object.values(value).flatMap(markupsIn) : [];
}

function parseJSON(text: string): object | undefined {
  try {
    return /^[[{]/.test(text) ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
}
