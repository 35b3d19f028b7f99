import { expect, test } from 'vitest';
import { projectImageURL } from '../records/asset-addresses.ts';
import { addressNow } from './picture-address.ts';

test.each(['a1', 'film.webm', 'thumbnails/film'])('%s of a project is found in the library of its copy', (id) => {
  globalThis.qz_main = { editorController: { projectObj: { id: 'copy', company: 'fern' } } } as unknown as typeof qz_main;
  const inProject = (projectid: string) => projectImageURL({ id, clientid: 'fern', projectid });
  expect(addressNow(inProject('original'))).toBe(inProject('copy'));
});
