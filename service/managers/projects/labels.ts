/*
 * Stores the labels that users make for themselves, and answers calls that list, change and order
 * them. Each query names the signed-in user as creator, so two users may have labels with the same
 * id and neither reaches the other's. The projects of a label are one text, which projectIdsOf
 * takes apart and projectsText puts together. The creation date is also the order: adding puts a
 * label last, and updateLabels gives out new dates.
 */
import { QZ_LabelManager } from '#contract/managers/QZ_LabelManager.ts';
import {
  type BuiltInLabel,
  builtInLabels,
  isBuiltInLabel,
  type LabelCounts,
  type LabelRecord,
  projectIdsOf,
  projectsText,
} from '#contract/records/LabelRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, type Manager, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import { userColumn } from '../../store/Database.ts';

/** Each user's own labels. */
export default {
  tables: {
    labels: `
      CREATE TABLE labels (
        creator ${userColumn},
        id TEXT NOT NULL,
        name TEXT NOT NULL,
        color TEXT NOT NULL,
        projects TEXT NOT NULL,
        createDate INTEGER NOT NULL,
        PRIMARY KEY (creator, id)
      ) WITHOUT ROWID`,
  },

  calls: {
    QZ_LabelManager: answer(QZ_LabelManager, {
      list: signedIn((caller) => {
        // Each built-in label gives a pair of its counter's name and a number; the pairs become
        // fields beside "labels" in the answer.
        const counts = Object.entries(builtInLabels).map(([id, { counter }]) => [
          counter,
          caller.service.projects.countLabelled(caller.user, id as BuiltInLabel),
        ]);
        return { ...(Object.fromEntries(counts) as LabelCounts), labels: listOwn(caller) };
      }),
      listProjects: signedIn(({ service, user }, { labelId, start }) => {
        if (isBuiltInLabel(labelId)) return service.projects.listLabelled(user, labelId, { start });
        const sql = 'SELECT projects FROM labels WHERE creator = ? AND id = ?';
        const label = service.database.get<Pick<LabelRecord, 'projects'>>(sql, user.username, labelId);
        // A label that the user does not have gives an empty list, not a refusal.
        return label ? service.projects.listLabelled(user, 'all', { start, ids: projectIdsOf(label) }) : [];
      }),
      add: signedIn(({ service, user }, { label }) => {
        // Putting labels in order dates them ahead, and a new one still comes last.
        service.database.run(
          `INSERT OR IGNORE INTO labels VALUES ($creator, $id, $name, $color, $projects,
             max($createDate, (SELECT coalesce(max(createDate), 0) + 1 FROM labels WHERE creator = $creator)))`,
          { ...label, createDate: label.createDate.getTime(), creator: user.username },
        );
      }),
      update: signedIn(({ service: { database }, user }, { label }) => {
        const sql = 'SELECT name, projects FROM labels WHERE creator = ? AND id = ?';
        const present = database.get<Pick<LabelRecord, 'name' | 'projects'>>(sql, user.username, label.id);
        if (!present) throw new Refusal('This label was deleted.');
        // "former" is the label as the sender knew it. Without it the stored label takes its
        // place, and the sent name and projects win.
        const { former = present } = label;
        const name = label.name === former.name ? present.name : label.name;
        const [before, after] = [projectIdsOf(former), projectIdsOf(label)].map((ids) => new Set(ids)) as [Set<string>, Set<string>];
        // Only what the sender changed is applied to the stored projects. With former A, B, sent
        // A, C and stored A, B, D, B goes because it was removed, D stays because the sender did
        // not know of it, and C is added: A, D, C.
        const kept = projectIdsOf(present).filter((id) => after.has(id) || !before.has(id));
        const projects = projectsText([...new Set([...kept, ...[...after].filter((id) => !before.has(id))])]);
        database.run('UPDATE labels SET name = ?, projects = ? WHERE creator = ? AND id = ?', name, projects, user.username, label.id);
      }),
      deleteLabel: signedIn(({ service, user }, { label }) => {
        service.database.run('DELETE FROM labels WHERE creator = ? AND id = ?', user.username, label.id);
      }),
      updateLabels: signedIn(({ service: { database }, user }, { labels }) =>
        database.transaction(() => {
          // One transaction for all dates, so that no half of a new order remains. An id without a
          // label of this user changes nothing.
          for (const { id, createDate } of labels)
            database.run('UPDATE labels SET createDate = ? WHERE creator = ? AND id = ?', createDate.getTime(), user.username, id);
        }),
      ),
    }),
  },
} satisfies Manager;

/** The user's own labels, without projects that are gone for good, or that the user has lost. */
function listOwn({ service, user }: Caller): LabelRecord[] {
  const rows = service.database.all<LabelRecord>('SELECT * FROM labels WHERE creator = ? ORDER BY createDate', user.username);
  if (rows.length === 0) return [];
  // Once for all labels: a user may have fifty of them, and ten thousand projects.
  const visible = service.projects.listVisible(user);
  return rows.map((row) => {
    // Only the answer leaves these projects out; the stored row keeps them.
    const ids = projectIdsOf(row).filter((id) => visible.has(id));
    // A project whose value in the map is false stays in the list but is not counted, and one that
    // is named twice counts once.
    const count = new Set(ids.filter((id) => visible.get(id))).size;
    return { ...row, clientid: user.company, createDate: new Date(row.createDate), projects: projectsText(ids), count };
  });
}
