import { afterEach, expect, test, vi } from 'vitest';
import { areKeysAwaited } from '#common/utils/keys.ts';
import { followPresses, paintHandoff, rowBeneath, rowsInPlace, writeHandoff } from './handoff.ts';

const address = location.href;
afterEach(() => history.replaceState(null, '', address));

test('a press on the copy of the list is for the row that was seen there, and the second one of a double click for that of the first', async () => {
  Object.assign(globalThis, { qz_main: {} });
  const title = '<button class="qzWSItemTitle" style="display: block; width: 100%; height: 100%"></button>';
  const rows = ['a', 'b', 'c', 'd'].map((id) => `<div data-gid="default" data-id="${id}" style="height: 50px">${title}</div>`);
  const look = 'position: fixed; top: 0; left: 0; width: 100px; height: 100px; overflow: auto';
  document.body.innerHTML = `<aside id="qzWSSidebar"><nav class="qzWSBody" style="${look}">${rows.join('')}</nav></aside>`;
  document.querySelector('.qzWSBody')?.scrollTo(0, 100);
  // It was found by a search, which the next page no longer has.
  const pressed = { gid: 'space:plans', id: 'found', isByKey: false, canRename: true, at: Date.now(), x: 12, y: 20 };
  const shownRows = rowsInPlace();
  // Its own row comes first there, and moves the others.
  document.querySelector('.qzWSBody')?.insertAdjacentHTML('afterbegin', '<div style="height: 50px"></div>');
  writeHandoff('found', null, { pressed, shownRows });
  document.body.innerHTML = '';
  history.replaceState(null, '', '?project=found');

  expect(paintHandoff()).toBe(true);
  const press = (clientY: number, clientX = 10) => rowBeneath(new PointerEvent('pointerdown', { pointerId: 1, clientX, clientY }))?.id;
  expect([press(70), press(22), press(22, 80), press(40)]).toEqual(['d', 'found', 'c', 'c']);

  // The list takes presses itself by now, but none on a row that has just come to lie under the hand.
  document.querySelector('#qzWSSidebar')?.removeAttribute('inert');
  const hold = vi.spyOn(document.querySelector('.qzWSBody') as Element, 'setPointerCapture');
  expect([press(70), press(22), press(40)]).toEqual(['d', 'found', 'c']);
  expect(hold).toHaveBeenCalledTimes(3);
  document.querySelector('.qzWSBody > div')?.remove();
  document.querySelector('.qzWSBody')?.scrollTo(0, 100);
  expect([press(70), press(22), press(40)]).toEqual([undefined, 'found', undefined]);

  // On a slow machine the second press comes before any script, and letters before it is taken with the first frame.
  for (const [clientY, isForName] of [
    [70, false],
    [22, true],
  ] as const) {
    vi.stubGlobal('shellEarlyPresses', [new PointerEvent('pointerdown', { clientX: 10, clientY })]);
    followPresses(() => {}, AbortSignal.abort());
    expect(areKeysAwaited()).toBe(isForName);
  }
  // Who presses something else by then means that.
  const [take, end] = [vi.fn(), new AbortController()];
  followPresses(take, end.signal);
  const last = new PointerEvent('pointerdown');
  dispatchEvent(last);
  await new Promise(requestAnimationFrame);
  end.abort();
  expect(take.mock.calls).toEqual([[last]]);
  vi.unstubAllGlobals();
});

test('a press on the head of a group is for that, and not for the one that the next page has moved there', () => {
  const head = (gid: string) =>
    `<div data-gid="${gid}"><button class="qzWSGroupTitle" style="display: block; width: 100%; height: 50px"></button><button class="qzWSRowBtn" hidden></button></div>`;
  const look = 'position: fixed; top: 0; left: 0; width: 100px';
  document.body.innerHTML = `<aside id="qzWSSidebar"><nav class="qzWSBody" style="${look}">${head('private')}${head('space:plans')}</nav></aside>`;
  const shownRows = rowsInPlace();
  document.querySelector('.qzWSBody')?.insertAdjacentHTML('afterbegin', head('recents'));
  writeHandoff('next', null, { shownRows });
  document.body.innerHTML = '';
  history.replaceState(null, '', '?project=next');
  paintHandoff();
  let event = new PointerEvent('pointerdown');
  const press = (clientY: number, clientX = 10) => {
    event = new PointerEvent('pointerdown', { pointerId: 1, clientX, clientY, cancelable: true });
    const { gid, id } = rowBeneath(event) ?? {};
    return [gid, id];
  };
  const heads = [
    ['private', ''],
    ['space:plans', ''],
  ];
  expect([press(20), press(70)]).toEqual(heads);
  // A button comes into sight there, which the copy does not show.
  expect(press(70, 80)).toEqual([undefined, undefined]);
  document.querySelector('#qzWSSidebar')?.removeAttribute('inert');
  vi.spyOn(document.querySelector('.qzWSBody') as Element, 'setPointerCapture').mockReturnValue();
  expect([press(20), press(70)]).toEqual(heads);
  // Nor does what lies there take the focus.
  expect(event.defaultPrevented).toBe(true);
});
