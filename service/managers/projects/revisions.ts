/*
 * Answers the calls about the revisions of a page: reading and changing a note take the role of a
 * Reviewer, adding and deleting that of an Editor. A new revision passes through `withText` and
 * ends in the `Revisions` store either as plain text or packed, with the other field empty.
 */
import { QZ_RevisionManager } from '#contract/managers/QZ_RevisionManager.ts';
import { Beside } from '../../base/Beside.ts';
import { answer, inProject, type Manager } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import { Revisions, revisionTables } from '../../store/Revisions.ts';
import { packedToKeep, withText } from './with-text.ts';

/** The history of pages. A copy of a project starts without one. */
export default {
  tables: revisionTables,
  calls: {
    QZ_RevisionManager: answer(QZ_RevisionManager, {
      list: inProject('Reviewer', ({ service }, project, { pageid, onlyByHand }) => {
        const all = service.use(Revisions).list(project, pageid);
        // Without `onlyByHand` the list is whole; with it, those marked `auto` are left out.
        return all.filter(({ auto }) => !auto || !onlyByHand);
      }),
      addRevision: inProject('Editor', (caller, before, { revision, data }) => {
        const { service, user } = caller;
        // The right may have ended meanwhile.
        const add = (text: Awaited<ReturnType<typeof packedToKeep>>) =>
          service.use(Revisions).add(caller.project(before.id, 'Editor'), revision, user.username, text);
        // For a text that `withText` left packed because it is longer than `longestPlain`. It is
        // stored as it came, but only after `readPackedPage` has run on it: if that rejects, `add`
        // is not reached.
        const addPacked = async (compressedData: string) => {
          await service.use(Beside).run('readPackedPage', compressedData);
          add({ data: '', compressedData });
        };
        // `data` replaces that of the revision, while `compressedData` still comes from the
        // revision itself.
        return withText(caller, { ...revision, data }, async (whole) => add(await packedToKeep(whole)), addPacked);
      }),
      deleteRevision: inProject('Editor', ({ service }, project, revision) => service.use(Revisions).delete(project, revision), {
        needs: 'canDeleteRevision',
      }),
      changeRevisionNote: inProject('Reviewer', ({ service }, project, { revision }) => {
        if (project.readonly || service.projects.isInTrash(project)) throw new Refusal('This project cannot be changed now.');
        if (!service.use(Revisions).changeNote(project, revision, revision.note)) throw new Refusal('This revision was deleted.');
      }),
    }),
  },
} satisfies Manager;
