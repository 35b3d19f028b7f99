/*
 * Tests which workspaces a new project may go to, and what happens when there is none to choose.
 * Plain objects stand in for the main object, with only the members that each test needs.
 */
import { expect, test } from 'vitest';
import { QZ_Atelion } from '../common/records/QZ_Atelion.ts';
import { ProjectController } from './ProjectController.ts';

const spaces = [
  { id: 'own', permissionType: 'Owner' },
  { id: 'edited', permissionType: 'Editor' },
  { id: 'reviewed', permissionType: 'Reviewer' },
  { id: 'deleted', permissionType: 'Owner', isdeleted: true },
  { id: 'default', permissionType: 'Owner', builtIn: true },
  { id: 'trash', permissionType: 'Owner', builtIn: true },
].map((space) => new QZ_Atelion().cast(space as never));

// On the home view the owned, the edited and the default workspace remain; the reviewed one, the
// deleted one and the trash drop out.
test.each([
  { HOME: true, offered: ['own', 'edited', 'default'] },
  { HOME: false, offered: [] },
])('with the home view $HOME a new project can go to $offered', ({ HOME, offered }) => {
  const controller = new ProjectController({ HOME, atelionController: { atelionCollection: spaces } } as never);
  expect(controller.offeredSpaces.map(({ id }) => id)).toEqual(offered);
});

test('a project in no workspace to choose gets one of its own', async () => {
  const made: unknown[] = [];
  const atelionController = {
    // The id repeats the title asked for, so "new Atelion" below shows that the project went into
    // the workspace just made.
    createSpaceServer: async (title: string) => ({ id: `new ${title}` }),
    projectController: { createProject: async ({ title, spaceId }: { title: string; spaceId: string }) => made.push([title, spaceId]) },
  };
  const controller = new ProjectController({ HOME: true, atelionController } as never);
  await controller.createProject(' Plan ', { id: 'a', name: 'A', type: [], palette: 'featured' });
  expect(made).toEqual([['Plan', 'new Atelion']]);
});
