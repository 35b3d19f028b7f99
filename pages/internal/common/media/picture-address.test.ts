/*
 * Checks that stored picture addresses are brought up to date: a library picture moves to the
 * project now open, and an address already led through the service is not wrapped twice.
 */
import { expect, test } from 'vitest';
import { projectImageURL } from '../records/asset-addresses.ts';
import { seenThroughService } from './outside-picture.ts';
import { addressNow } from './picture-address.ts';

test.each(['a1', 'film.webm', 'thumbnails/film'])('%s of a project is found in the library of its copy', (id) => {
  // With no `fileProjDir` here, the address is built from this project's id and company.
  globalThis.qz_main = { editorController: { projectObj: { id: 'copy', company: 'fern' } } } as unknown as typeof qz_main;
  const inProject = (projectid: string) => projectImageURL({ id, clientid: 'fern', projectid });
  expect(addressNow(inProject('original'))).toBe(inProject('copy'));
});

test('a picture of words that were copied in another window is found where it lies', () => {
  const picture = 'https://pictures.example/hills.png';
  const copied = (address: string) => `http://127.0.0.1:9/files/outside?${new URLSearchParams({ u: address })}`;
  // `data:` is no web protocol, so nothing is unwrapped and the whole address goes into `u`.
  expect(seenThroughService(copied(picture))).toBe(seenThroughService(picture));
  // Whatever else names such a path lies elsewhere itself.
  expect(seenThroughService(copied('data:,'))).toContain(encodeURIComponent(copied('data:,')));
});
