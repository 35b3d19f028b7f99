/*
 * Tests the label controller against a fake service whose answers live in local variables. One
 * test follows a list that is longer than one answer through scrolling and a new fetch, the other
 * checks that two quick changes are stored in order.
 */
import { expect, test } from 'vitest';
import { mostListed, projectIdsOf } from '#contract/records/LabelRecord.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import { AtelionController } from '../AtelionController.ts';
import { ProjectLabelController } from './ProjectLabelController.ts';

/**
 * The main object is a stub with just what these tests touch, and its lifetime is never aborted.
 */
function openLabels(): ProjectLabelController {
  const { signal: lifetime } = new AbortController();
  return new ProjectLabelController(
    new AtelionController({ HOME: true, lifetime, dashboardController: {}, showRoute() {}, redraw() {} } as never),
  );
}

test('the end of a long list brings the projects that one answer did not have, and they stay when it is fetched anew', async () => {
  let projects = Array.from({ length: mostListed + 5 }, (_, index) => ({ id: `p${index}` }));
  fakeService({
    list: () => ({ totalProjectsCount: projects.length, labels: [] }),
    listProjects: (_user: never, _label: string, start: number) => projects.slice(start, start + mostListed),
  });
  const labels = openLabels();
  await labels.selectLabel('all');
  expect([labels.projects?.length, labels.selectedLabel?.count]).toEqual([mostListed, mostListed + 5]);
  // At the top, 0 + 800 is far below 90000 - 200, so nothing more is fetched.
  const well = { scrollTop: 0, clientHeight: 800, scrollHeight: 90_000 };
  await labels.followScroll(well as Element);
  expect(labels.projects).toHaveLength(mostListed);

  // Now 89200 + 800 reaches the end. Of the two calls made at once the second finds a request
  // waiting and returns.
  well.scrollTop = 89_200;
  await Promise.all([labels.followScroll(well as Element), labels.followScroll(well as Element)]);
  expect([labels.projects?.length, labels.hasMore]).toEqual([mostListed + 5, false]);
  // Somebody has changed the last one.
  projects = projects.slice(-1).concat(projects.slice(0, -1));
  // The new fetch asks for as many as are shown, so it goes on past the first answer, and the
  // moved project comes first.
  await labels.listLabels();
  expect([labels.projects?.length, labels.projects?.[0]?.id]).toEqual([mostListed + 5, `p${mostListed + 4}`]);
});

test('on a slow line a project that is dragged onto a label right after another does not drive that out', async () => {
  let stored = { id: 'urgent', name: 'Urgent', projects: '' };
  // The first update takes 50 ms and the second none. If they ran side by side, the first would
  // finish last and overwrite "two".
  const delays = [50, 0];
  fakeService({
    list: () => ({ labels: [stored] }),
    async update(label: typeof stored) {
      await new Promise((resolve) => setTimeout(resolve, delays.shift()));
      stored = label;
    },
  });
  const labels = openLabels();
  await labels.listLabels();
  const drop = (id: string) => labels.addProjectToLabel({ id } as never, labels.ownLabels[0] as never);
  const first = drop('one');
  // A batch has what is done at once.
  await Promise.resolve();
  await Promise.all([first, drop('two')]);
  expect(projectIdsOf(stored)).toEqual(['one', 'two']);
});
