import { randomUUID } from 'node:crypto';
import { type PinPlace, QZ_FeedbackManager } from '../../../contract/managers/QZ_FeedbackManager.ts';
import { type PinEntry, pinProperties } from '../../../contract/records/PinEntry.ts';
import type { ProjectRecord } from '../../../contract/records/ProjectRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, inProject, inProjectOrPublic, type Manager } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { userColumn } from '../../store/Database.ts';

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
  },
  calls: {
    QZ_FeedbackManager: answer(QZ_FeedbackManager, {
      addPinEntry: inProject('Reviewer', (caller, project, { content: { id, ...content }, place }) => {
        const { service, user } = caller;
        const { firstName, lastName, company: clientid, username } = user;
        if (place) checkWritable(service, project, place);
        const entry: PinEntry = { id, createDate: new Date().toISOString(), firstName, lastName, ...content, clientid, username };
        const sql = 'INSERT OR IGNORE INTO pinEntries (projectid, id, creator, entry) VALUES (?, ?, ?, ?)';
        if (!service.database.run(sql, project.id, id, username, JSON.stringify(entry))) throw new Refusal('This was posted before.');
        const placed = [{ names: [id], after: [], index: Number.MAX_SAFE_INTEGER, value: entry }];
        if (place) changePin(caller, project, place, { placed, isNew: true }, [entry]);
        return entry;
      }),

      removePinEntry: inProject('Reviewer', (caller, project, { id, place }) => {
        const { service, user } = caller;
        checkWritable(service, project, place);
        const sql = 'DELETE FROM pinEntries WHERE projectid = ? AND id = ? AND creator = ?';
        if (!service.database.run(sql, project.id, id, user.username)) throw new Refusal('This belongs to somebody else.');
        changePin(caller, project, place, { removed: [[id]] }, []);
      }),

      findForgedEntries: inProjectOrPublic(
        ({ service }, project, { entries }) => forgedOf(service, project.id, entries),
        (service, project, { entries }) => forgedOf(service, project.id, entries),
      ),
    }),
  },
  copyProject({ database }, from, to) {
    database.run('INSERT INTO pinEntries SELECT ?, id, creator, entry FROM pinEntries WHERE projectid = ?', to.id, from.id);
  },
} satisfies Manager;

const vouchedFields = ['username', 'firstName', 'lastName', 'createDate', 'message'] as const;

function forgedOf({ database }: Service, projectId: string, entries: ({ id: string } & Record<string, unknown>)[]): string[] {
  const isTrue = (given: (typeof entries)[number]) => {
    const row = database.get<{ entry: string }>('SELECT entry FROM pinEntries WHERE projectid = ? AND id = ?', projectId, given.id);
    const made: PinEntry | undefined = row && JSON.parse(row.entry);
    return made && vouchedFields.every((name) => made[name] === given[name]);
  };
  return entries.filter((entry) => !isTrue(entry)).map(({ id }) => id);
}

function checkWritable({ projects, pages, edits }: Service, project: ProjectRecord, { pageid, cid, list }: PinPlace): void {
  if (project.readonly || projects.isInTrash(project)) throw new Refusal('This board can only be looked at.');
  // The pin is in the saved text, or in that of an edit, where JSON has escaped its quotation marks.
  const texts = `${pages.find(project, pageid)?.data}${JSON.stringify(edits.unsaved(project.id, pageid)).replaceAll('\\', '')}`;
  const kinds = list === 'comments' ? '(?:Audio|Video)?Comment' : 'Reaction';
  const tags = texts.match(new RegExp(`<component [^<>]*type="QZ_${kinds}Comp"[^<>]*>`, 'g'));
  if (!tags?.some((tag) => tag.includes(` cid="${cid}"`))) throw new Refusal('This pin is not on the board.');
}

/** An edit of the service's own, for somebody who may not edit: it adds or removes one entry of one list, and can do nothing else. */
function changePin({ service, user }: Caller, project: ProjectRecord, place: PinPlace, change: object, added: PinEntry[]): void {
  const { pageid, eid, cid, list, others } = place;
  const patch = JSON.stringify({ keys: [[list, { removed: [], changed: [], placed: [], ...change }]] });
  const propValue = JSON.stringify({ cid, [list]: [...others, ...added] });
  const changeobj = { type: 'propSingle', eid, cid, propName: pinProperties[list], propValue, action: null, patch } as const;
  const signature = { document: pageid, writer: `${user.username}/${randomUUID()}`, number: 1 };
  const edit = service.edits.append(project.id, { cmd: 'changesync', pageid, changeobj, ...signature });
  if (edit) service.rooms.tell(project.id, edit);
}
