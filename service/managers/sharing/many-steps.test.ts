/*
 * Leads a board through random sequences of sharing, withdrawing, moving and trashing, and
 * compares the service with a small model after each step. The model is a set of what Bert was
 * given, and the place where the board lies. Bert must be able to open the board exactly when the
 * model says so. Each step also tries to write a new word into the board, which must turn up in
 * none of the lists Bert asks for while the board is not shared. The walks use one service and the
 * same two accounts, so their ids carry a number.
 */
import fc from 'fast-check';
import { afterAll, expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import type { QZ_LabelManager } from '#contract/managers/QZ_LabelManager.ts';
import type { QZ_LogSharedManager } from '#contract/managers/QZ_LogSharedManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { startTestService } from '../../startTestService.ts';

const service = await startTestService();
afterAll(() => service.close());
const [ada, bert] = [await service.signUp('ada@example.com'), await service.signUp('bert@example.com')];
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
const members = service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager');
const derez = service.manager<QZ_DerezManager>('QZ_DerezManager');
const labels = service.manager<QZ_LabelManager>('QZ_LabelManager', bert);
const alerts = service.manager<QZ_LogSharedManager>('QZ_LogSharedManager');

/** What Ada does, each harmless by itself. It may be refused where it makes no sense. */
const step = fc.record({
  deed: fc.constantFrom('share workspace', 'withdraw workspace', 'share board', 'withdraw board', 'move', 'trash', 'restore'),
  at: fc.constantFrom('one', 'two', null),
  role: fc.constantFrom('Reviewer', 'Editor', 'Admin'),
});

test('whatever was shared, moved and withdrawn before, nobody learns what is written on a board that is not shared with them', async () => {
  let walks = 0;
  const walk = fc.asyncProperty(fc.array(step, { minLength: 4, maxLength: 12 }), async (steps) => {
    // Numbering gives board-0, one-0 and two-0 to the first walk and board-1 to the next. It also
    // covers the extra runs in which fast-check shrinks a failure.
    const [board, one, two] = ['board', 'one', 'two'].map((name) => `${name}-${walks}`) as [string, string, string];
    walks++;
    for (const id of [one, two]) await spaces.create(ada.company, { id, title: 'Workspace' }, ada);
    await projects.create(ada, { id: board, spaceId: one, title: 'Board', projectType: 'uidrawing', drawingType: 'wireframe' });
    await projects.savePage(ada, { projectid: board, eid: 'page', name: 'Page', data: '<page/>' });
    const made = { id: board, type: 'page', operation: 'addpage--__--page', label: 'Page', action: true, projectType: 'uidrawing' };
    await projects.addActivity(ada, { ...made, spaceid: one, projectid: board }, true);
    // Holds workspaces and the board alike. Null is never added, but the type admits it so that
    // the set can be asked about a board that lies in no workspace.
    const berts = new Set<string | null>();
    let place: string | null = one;
    for (const [index, { deed, at, role }] of steps.entries()) {
      // With null the move takes the board out of its workspace, while the workspace deeds fall
      // back on the first one.
      const to = at && { one, two }[at];
      const space = to ?? one;
      // The model changes in then, so a deed that is refused leaves it as it was. Trash and
      // restore do not touch it: being in the trash makes no difference to whom the board opens
      // for.
      const deeds: Record<typeof deed, () => Promise<unknown>> = {
        'share workspace': () => members.addCollaborator(ada, space, bert.username, role).then(() => berts.add(space)),
        'withdraw workspace': () =>
          members.removeCollaborator(ada, space, bert.username).then(() => {
            berts.delete(space);
            // Leaving the workspace where the board lies also ends a share on the board itself.
            // With the board in one, withdrawing one clears both entries, and withdrawing two
            // leaves the board shared.
            if (place === space) berts.delete(board);
          }),
        'share board': () => projects.addCollaborator(ada, board, bert.username, role).then(() => berts.add(board)),
        'withdraw board': () => projects.removeCollaborator(ada, board, bert.username).then(() => berts.delete(board)),
        move: () => spaces.updateProjectSpaceID(ada, board, to, '', '', '', '', '').then(() => (place = to)),
        trash: () => projects.moveToTrashCan(ada, '', board),
        restore: () => projects.restoreFromTrashCan(ada, '', board, '', '', ''),
      };
      await deeds[deed]().catch(() => {});

      // The closing x keeps words apart: without it plan1x1 would also be found inside plan1x10.
      // The beginning is what the searches below ask for.
      const word = `plan${walks}x${index}x`;
      const page = { projectid: board, eid: 'page', name: word, data: `<${word}/>` };
      const write = async () => [await projects.savePage(ada, page), await projects.rename(ada, '', { id: board, title: word })];
      // A refused write is no failure. The word is then perhaps nowhere, and the check of the
      // lists has less to find.
      await write().catch(() => {});
      const isShared = berts.has(board) || berts.has(place);
      const opened = await projects.getPageData(bert, board, '', 'page', false, null).catch(() => null);
      // Checked in both directions, so a share that wrongly stops working fails the test as well
      // as a leak does.
      expect(opened !== null).toBe(isShared);
      if (!isShared) expect(JSON.stringify(await allThatIsListed(one, two))).not.toContain(word);
    }
  });
  await fc.assert(walk, { numRuns: 25 });
});

/** For Bert. */
const allThatIsListed = (...places: string[]): Promise<unknown[]> =>
  Promise.all([
    derez.getWorkspaceLanding(bert),
    derez.getSpaceList(bert),
    derez.getRecentProjects(bert),
    labels.listProjects(bert, 'all', 0),
    labels.listProjects(bert, 'trash', 0),
    alerts.list(bert),
    spaces.searchAtelionProjects(bert, 'plan', false, false),
    spaces.searchPages(bert, 'plan'),
    projects.listDefaultProjects(bert, 0, 100, ''),
    ...places.flatMap((id) => [
      spaces.getAtelionData(bert, id, '', '', false, false),
      projects.listSpaceActivity(bert, '', id, 100, 0, '', 'all').catch(() => []),
    ]),
  ]);
