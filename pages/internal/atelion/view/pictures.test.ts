import { render } from 'lit';
import { expect, test } from 'vitest';
import '#styles/index.css';
import '#dashboard/dashboard.css';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { startTile } from '#subjects/workspaces/create/start-tile.ts';
import { blankBoard } from '#subjects/workspaces/create/starts.ts';
import { projectPicture } from './project-items.ts';

const drawn = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="8" height="5"/>')}`;
const views = {
  project: (thumbnailURL: string) => projectPicture(Object.assign(new QZ_Project(), { thumbnailURL })),
  start: (thumbnailURL: string) => startTile({ ...blankBoard, thumbnailURL }, { choose() {} }),
};

test.each([
  { what: 'project', address: drawn, shows: 'img' },
  { what: 'project', address: 'data:image/png,gone', shows: 'svg' },
  { what: 'start', address: drawn, shows: 'img' },
  { what: 'start', address: 'data:image/png,gone', shows: 'svg' },
] as const)('with the picture $address a $what shows its $shows alone', async ({ what, address, shows }) => {
  const card = document.createElement('div');
  document.body.replaceChildren(card);
  render(views[what](address), card);
  const shown = () => [...card.querySelectorAll('img, svg')].filter((each) => each.checkVisibility()).map(({ localName }) => localName);
  await expect.poll(shown).toEqual([shows]);
});
