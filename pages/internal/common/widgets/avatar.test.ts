/*
 * Draws avatars into one container that is emptied after each test, and checks the initials and
 * the handling of a picture that cannot be shown.
 */
import { html, render } from 'lit';
import { afterEach, expect, test } from 'vitest';
import { avatar, initials, type Person } from './avatar.ts';

const place = document.body.appendChild(document.createElement('div'));
afterEach(() => render(html``, place));

const picture = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

// In the second case the lone dash loses its only character and drops out, so the first and last
// words give A and L.
test.each([
  ['Guest (Ada)', 'GA'],
  ['“Ada” Byron - Lovelace', 'AL'],
  ['Élodie', 'ÉL'],
  ['(ada)', 'AD'],
  ['R2 & D2', 'RD'],
])('the initials of %s are %s', (name, letters) => expect(initials(name)).toBe(letters));

test('who has no picture leaves none out for the next person in that place', async () => {
  const show = (person: Person) => render(avatar(person), place);
  show({ id: 'ada', name: 'Ada Byron', picture: 'data:image/png;base64,' });
  await expect.poll(() => place.querySelector('img')).toBeNull();
  expect(place.textContent?.trim()).toBe('AB');
  show({ id: 'grace', name: 'Grace Hopper', picture });
  expect(place.querySelector('img')?.src).toBe(picture);
});
