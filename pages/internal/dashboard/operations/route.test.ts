/*
 * Feeds addresses to detectURLPath and compares the views it reads from them: the last space in a
 * nested address wins, and ai counts only after a "#".
 */
import { expect, test } from 'vitest';
import { routeOperations } from './route.ts';

const home = { type: 'maindash', spaceid: '' };
const cases = {
  'http://app.localhost/dashboard.html': home,
  '#/space': home,
  '#/space/': home,
  '#/space/s1': { type: 'space', spaceid: 's1' },
  '#/space/s1/space/s2': { type: 'space', spaceid: 's2' },
  '#/space/s1/ai': { type: 'space', spaceid: 's1' },
  '#/ai': { type: 'ai', spaceid: '' },
  'http://app.localhost/ai': home,
};

test('the address names the view', () => {
  // The address is passed as the message, so that a failure names its case.
  for (const [address, route] of Object.entries(cases)) expect(routeOperations.detectURLPath(address), address).toEqual(route);
});
