/*
 * Records who made each comment and reaction, and changes pins on the page for users who need not
 * be editors. A new entry is first written to pinEntries and then placed in its pin, so a repeated
 * id is refused before the page changes. The edits made here end in changePage, which appends them
 * to the project's edits and tells the room. A window can later send the entries it shows and get
 * back the ids of those that differ from the records.
 */
import { randomUUID } from 'node:crypto';
import { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import { type PinEntry, pinProperties, resolutionId } from '#contract/records/PinEntry.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { writeProperty } from '#contract/saved-property.ts';
import { Happenings } from '../../automations/Happenings.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, inProject, inProjectOrPublic, type Manager } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { authorColumn, userColumn } from '../../store/Database.ts';
import { type FoundPin, findPin, readPinnedPage, standingOn } from './find-pin.ts';

/**
 * The comments and reactions of a board lie in its pins, where whoever edits the board could write any name. So each is made here, and
 * a window asks which of those that it shows are as they were made.
 */
export default {
  tables: {
    pinEntries: `
      CREATE TABLE pinEntries (
        projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
        id TEXT NOT NULL,
        creator ${userColumn},
        entry TEXT NOT NULL,
        PRIMARY KEY (projectid, id)
      );`,
    'entries of pins are found by their ids, in whatever project': 'CREATE INDEX pinEntriesById ON pinEntries (id);',
    'the service vouches for who has no account any more': `
      CREATE TABLE keptEntries (
        projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
        id TEXT NOT NULL,
        creator ${authorColumn},
        entry TEXT NOT NULL,
        PRIMARY KEY (projectid, id)
      );
      INSERT INTO keptEntries SELECT projectid, id, creator, entry FROM pinEntries ORDER BY rowid;
      DROP TABLE pinEntries;
      ALTER TABLE keptEntries RENAME TO pinEntries;`,
  },
  calls: {
    QZ_FeedbackManager: answer(QZ_FeedbackManager, {
      addPinEntry: inProject('Reviewer', (caller, project, { content: { id, ...given }, place }) => {
        const { service, user } = caller;
        const { firstName, lastName, company: clientid, username } = user;
        const pin = place && findPin(service, project, place);
        // With a pin, allowedOn cuts the content down to what may be added there. Without a place
        // there is no pin to change: the entry is only recorded, and the caller gets it back.
        const content = pin ? allowedOn(pin, { id, ...given }, username) : given;
        const entry: PinEntry = { id, createDate: new Date().toISOString(), firstName, lastName, ...content, clientid, username };
        post(service, project, entry);
        const placed = [{ names: [id], after: [], index: Number.MAX_SAFE_INTEGER, value: entry }];
        // The patch names just the new entry, while the list beside it is the whole new content of
        // the pin, with the entry at its end.
        if (pin) changePin(caller, project, pin, { placed, isNew: true }, [...pin.entries, entry]);
        return entry;
      }),

      addPin: inProject('Reviewer', (caller, project, { content: { id, ...given }, pin: { pageid, cid, x, y } }) => {
        const { service, user } = caller;
        const { firstName, lastName, company: clientid, username } = user;
        const { saved, isTaken } = readPinnedPage(service, project, pageid);
        if (project.drawingType !== 'mindcove' || !saved) throw new Refusal('There is no such board.');
        // The id of the pin itself must be new on the page. The id of its first comment is checked
        // against the same page in allowedOn, through the isTaken handed on in the pin.
        if (isTaken(cid)) throw new Refusal('This was posted before.');
        // A pin that is not on the page yet, described as findPin would describe one, so that
        // allowedOn and writePin can work with it. Its list is 'comments', so allowedOn insists on
        // a message.
        const pin: FoundPin = { pageid, cid, list: 'comments', eid: randomUUID(), entries: [], isTaken };
        const content = allowedOn(pin, { id, ...given }, username);
        const entry: PinEntry = { id, createDate: new Date().toISOString(), firstName, lastName, ...content, clientid, username };
        post(service, project, entry);
        const copy = { componentObj: null, componentXML: writePin(pin, x, y, entry), pasteInPlace: true, componentParent: null };
        const components = JSON.stringify([{ componentQueue: [copy] }]);
        changePage(caller, project, pageid, { type: 'undoChange', components, currentGroupEdit: null });
        return entry;
      }),

      /** Takes an entry from its pin. The record stays: a copy of the pin may hold it too. */
      removePinEntry: inProject('Reviewer', (caller, project, { id, place }) => {
        const { service, user } = caller;
        const pin = findPin(service, project, place);
        // The right to remove rests on the creator column of the record, not on the name written
        // in the pin, which an editor of the board could have changed. An entry without a record
        // in this project is refused too.
        const sql = 'SELECT 1 FROM pinEntries WHERE projectid = ? AND id = ? AND creator = ?';
        if (!service.database.get(sql, project.id, id, user.username)) throw new Refusal('This belongs to somebody else.');
        const others = pin.entries.filter((entry) => entry.id !== id);
        changePin(caller, project, pin, { removed: [[id]] }, others);
      }),

      resolvePin: inProject('Reviewer', (caller, project, { cid, resolved, place }) => {
        const { service, user } = caller;
        const { username, firstName } = user;
        // The cid comes after the spread, so the pin looked up is the one whose resolution is
        // recorded, whatever the place says.
        const pin = place && findPin(service, project, { ...place, cid, list: 'comments' });
        // Without a place no pin is changed here, and the caller needs the role of an editor. The
        // result is dropped: the call matters only for what it refuses.
        if (!pin) caller.project(project.id, 'Editor');
        const [id, now] = [resolutionId(cid), new Date()];
        // The old resolution has to go first, since keep ignores an id that is there already:
        // resolving twice would otherwise leave the first name and date. When a pin is reopened,
        // this deletion is all that happens to the record.
        service.database.run('DELETE FROM pinEntries WHERE projectid = ? AND id = ?', project.id, id);
        if (resolved) {
          keep(service, project, { id, username, firstName, createDate: now.toISOString() });
          service.use(Happenings).note('resolved', project.id, cid);
        }
        const by = { resolvedBy: username, resolvedByName: firstName, resolvedAt: now.getTime() };
        // Spreading false adds nothing, so reopening sends only resolved, while resolving sends
        // the name, the first name and the time before it. The time is the one in the record, here
        // in milliseconds.
        if (pin) setProperties(caller, project, pin, { ...(resolved && by), resolved });
        return now.getTime();
      }),

      findStandingPins: inProject('Editor', ({ service }, project, { pages, cids, cut }) => {
        // While the edit of the cut has not arrived, the saved page still holds what was cut, so
        // that page is left out of the search. Once the edit is there, all pages are searched.
        const isUnderWay = cut && !service.edits.hasOfWindow(project.id, cut);
        const others = isUnderWay ? pages.filter((eid) => eid !== cut.document) : pages;
        const wanted = new Set(cids);
        // A pin that stands on several pages is reported once.
        return [...new Set(others.flatMap((eid) => standingOn(service, project, eid, wanted)))];
      }),

      findForgedEntries: inProjectOrPublic(
        ({ service }, project, { entries }) => forgedOf(service, project.id, entries),
        (service, project, { entries }) => forgedOf(service, project.id, entries),
      ),
    }),
  },
  // Records are looked up by project, so a copied board needs its own rows, or its comments would
  // all count as forged.
  copyProject: ({ database }, from, to) => database.copyRows('pinEntries', from.id, to.id),
} satisfies Manager;

/**
 * The fields in which a shown entry must equal its record. A field missing on both sides is equal:
 * a reaction has no message in its record, and counts as forged once it is shown with one.
 */
const vouchedFields = ['username', 'firstName', 'lastName', 'clientid', 'createDate', 'message', 'duration'] as const;

/** A comment may start automations; a reaction, which has no message, is none. */
function post(service: Service, project: ProjectRecord, entry: PinEntry): void {
  // Recording comes before the note, so a comment posted twice starts automations once.
  if (!keep(service, project, entry)) throw new Refusal('This was posted before.');
  if (entry.message !== undefined) service.use(Happenings).note('comment', project.id, entry.id);
}

/** False when there is one with its id. */
function keep({ database }: Service, { id }: ProjectRecord, entry: Pick<PinEntry, 'id' | 'username'> & Partial<PinEntry>): boolean {
  // An existing row stays untouched and no row is counted, which gives false. The creator has a
  // column of its own, so that removal can ask for it without parsing the entry.
  const sql = 'INSERT OR IGNORE INTO pinEntries (projectid, id, creator, entry) VALUES (?, ?, ?, ?)';
  return database.run(sql, id, entry.id, entry.username, JSON.stringify(entry)) > 0;
}

/**
 * Returns the ids of the entries that have no record in this project or differ from it in a
 * vouched field. With records for a and b, and the message of b altered on the board, asking for
 * a, b and c gives b and c.
 */
function forgedOf({ database }: Service, projectId: string, entries: ({ id: string } & Record<string, unknown>)[]): string[] {
  const isTrue = (given: (typeof entries)[number]) => {
    const row = database.get<{ entry: string }>('SELECT entry FROM pinEntries WHERE projectid = ? AND id = ?', projectId, given.id);
    const made: PinEntry | undefined = row && JSON.parse(row.entry);
    return made && vouchedFields.every((name) => made[name] === given[name]);
  };
  return entries.filter((entry) => !isTrue(entry)).map(({ id }) => id);
}

/** What a user who may not edit can add: words, or one reaction; never a recording, nor anything under the id of what is there already. */
function allowedOn(pin: FoundPin, { id, message }: Pick<PinEntry, 'id' | 'message'>, by: string): Pick<PinEntry, 'message'> {
  if (pin.isTaken(id)) throw new Refusal('This was posted before.');
  if (pin.list === 'comments') {
    if (!message?.trim()) throw new Refusal('The message is empty.');
    return { message };
  }
  // One reaction for each user and pin. The empty result below drops a message that was sent
  // along, so a reaction cannot carry text.
  if (pin.entries.some(({ username }) => username === by)) throw new Refusal('You have reacted already.');
  return {};
}

/** An edit of the service's own, for somebody who may not edit: it adds or removes one entry of one list, and can do nothing else. */
function changePin(caller: Caller, project: ProjectRecord, pin: FoundPin, change: object, entries: readonly object[]): void {
  const { pageid, eid, cid, list } = pin;
  // The change overrides the empty defaults. Removing e7 from the comments gives keys
  // [["comments", {removed: [["e7"]], changed: [], placed: []}]].
  const patch = JSON.stringify({ keys: [[list, { removed: [], changed: [], placed: [], ...change }]] });
  const propValue = JSON.stringify({ cid, [list]: entries });
  const changeobj = { type: 'propSingle', eid, cid, propName: pinProperties[list], propValue, action: null, patch } as const;
  changePage(caller, project, pageid, changeobj);
}

/**
 * Each property becomes an edit of its own, in the order in which the object lists them.
 */
function setProperties(caller: Caller, project: ProjectRecord, { pageid, eid, cid }: FoundPin, values: object): void {
  for (const [propName, propValue] of Object.entries(values))
    changePage(caller, project, pageid, { type: 'propSingle', eid, cid, propName, propValue, action: null });
}

/** A pin as copies hold a component: 10 pixels beside its place, and as large as its frame. */
function writePin({ eid, cid }: FoundPin, x: number, y: number, entry: PinEntry): string {
  // The new pin holds exactly one comment, so the count is 1 and the creator is whoever wrote it.
  // A place of x 90 and y 40 is written as 100 and 50.
  const properties = { commentJson: JSON.stringify({ cid, comments: [entry] }), commentCount: 1, creator: entry.username };
  const settings = Object.entries(properties).map(([name, value]) => writeProperty(name, value));
  const place = `x="${x + 10}" y="${y + 10}" w="50" h="50"`;
  return `<component type="QZ_CommentComp" eid="${eid}" cid="${cid}" ${place}><settings>${settings.join('')}</settings></component>`;
}

function changePage({ service, user }: Caller, project: ProjectRecord, pageid: string, changeobj: Change): void {
  // Each call gets a new writer, so number 1 is the first of its writer and cannot clash with the
  // numbering of the user's windows.
  const signature = { document: pageid, writer: `${user.username}/${randomUUID()}`, number: 1 };
  const edit = service.edits.append(project.id, { cmd: 'changesync', pageid, changeobj, ...signature });
  // The room hears of the edit only after it was appended, and of nothing when append returns
  // none.
  if (edit) service.rooms.tell(project.id, edit);
}
