/*
 * Feeds addresses as people paste them, without a scheme or with capitals and extra parameters,
 * through recognition, embedding and the reading of video links.
 */
import { expect, test } from 'vitest';
import { QZ_Global } from '../QZ_Global.ts';
import { QZ_EmbedUtils } from './QZ_EmbedUtils.ts';

const own = QZ_Global.serverURL();
/**
 * Videos are not framed directly but through a page of the own server, which gets the player's
 * address encoded.
 */
const video = `${own}embedpass.jsp?url=${encodeURIComponent('https://www.youtube.com/embed/abc')}&type=youtube`;

// Columns are the address, the expected type and the address for the frame. What is unsupported
// comes back with a scheme at most.
test.each([
  ['m.youtube.com/watch?x=1&v=abc', 'youtube', video],
  ['//youtu.be/abc?t=3', 'youtube', video],
  ['https://YouTube.com/shorts/abc#x', 'youtube', video],
  ['www.figma.com/design/k/n?node-id=1&t=s', 'figma', 'https://embed.figma.com/design/k/n?node-id=1&embed-host=quazel'],
  [`${own}wire/p1?x`, 'quazel', `${own}get/embed/p1`],
  [`${own}iview/p1`, 'quazel', `${own}get/iembed/p1`],
  [`${own}get/embed/p1`, 'quazel', `${own}get/embed/p1`],
  ['google.co.uk/maps/place/Bath', 'googlemaps', 'https://google.co.uk/maps/place/Bath'],
  ['vimeo.com/', 'unsupported', 'https://vimeo.com/'],
  ['notyoutube.com/watch?v=abc', 'unsupported', 'https://notyoutube.com/watch?v=abc'],
  ['http://', 'unsupported', 'http://'],
])('%s is %s', (address, type, embedded) => {
  expect(QZ_EmbedUtils.getEmbedTypeFromURL(address)).toBe(type);
  expect(QZ_EmbedUtils.generateEmbedURL(type, address)).toBe(embedded);
});

// 1h2m3s is 3600 + 120 + 3 = 3723. A time that does not fit the pattern, such as 1.5, counts as 0.
// `undefined` stands for no video, as with an id of ten characters.
test.each([
  ['WWW.YOUTUBE.COM/watch?v=abcdefghijk&t=1h2m3s', 3723],
  ['youtu.be/abcdefghijk?t=42', 42],
  ['youtube-nocookie.com/LIVE/abcdefghijk?start=2m', 120],
  ['youtu.be/abcdefghijk?t=1.5', 0],
  ['youtu.be/abcdefghij', undefined],
  ['example.com/watch?v=abcdefghijk', undefined],
])('the video of %s starts at %s', (address, start) => {
  expect(QZ_EmbedUtils.getYouTubeVideo(address)).toEqual(start === undefined ? null : { id: 'abcdefghijk', start });
});
