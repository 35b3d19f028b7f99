/*
 * Checks the full and the thumbnail address of a cover for project files, store files and ids that
 * would lead out of their folder.
 */
import { expect, test } from 'vitest';
import { getCoverMediaUrl, getCoverThumbnailUrl } from './covers.ts';

const folders = { imageFolder: '/images/', assetFolder: '/app/' };

// Video thumbnails lose the ending, and pictures swap it for _thumb.jpg; a store file serves as
// its own thumbnail.
test.each([
  ['a.png', 'image', '/images/a.png', '/images/thumbnails/a_thumb.jpg'],
  ['v.mp4', 'video', '/images/v.mp4', '/images/thumbnails/v'],
  ['a?b#c', 'image', '/images/a%3Fb%23c', '/images/thumbnails/a%3Fb%23c_thumb.jpg'],
  ['lattico/store/t/images/a.png', 'image', '/app/lattico/store/t/images/a.png', '/app/lattico/store/t/images/a.png'],
  ['../../other/a.png', 'image', '', ''],
  ['lattico/store/../company/a.png', 'image', '', ''],
  ['..', 'image', '', ''],
])('the addresses of the cover %s', (id, type, whole, thumbnail) => {
  expect([getCoverMediaUrl(folders, id), getCoverThumbnailUrl(folders, id, type)]).toEqual([whole, thumbnail]);
});
