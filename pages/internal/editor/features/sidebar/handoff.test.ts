import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { areKeysAwaited } from '#common/utils/keys.ts';
import { followPresses, paintHandoff, rowBeneath, writeHandoff } from './handoff.ts';

const address = location.href;
afterEach(() => history.replaceState(null, '', address));

test('a press on the copy of the list is for the row that one sees there, and the second one of a double click for that of the first', async () => {
  Object.assign(globalThis, { qz_main: {} });
  const title = '<button class="qzWSItemTitle" style="display: block; width: 100%; height: 100%"></button>';
  const rows = ['a', 'b', 'c', 'd'].map((id) => `<div data-gid="default" data-id="${id}" style="height: 50px">${title}</div>`);
  const look = 'position: fixed; top: 0; left: 0; width: 100px; height: 100px; overflow: auto';
  document.body.innerHTML = `<aside id="qzWSSidebar"><nav class="qzWSBody" style="${look}">${rows.join('')}</nav></aside>`;
  document.querySelector('.qzWSBody')?.scrollTo(0, 100);
  // On a busy machine the second press would come too late for a double click.
  const pressing = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(0);
  onTestFinished(() => pressing.mockRestore());
  // The pressed row was found by a search, which the next page no longer has.
  const pressed = { gid: 'space:plans', id: 'found', isByKey: false, canRename: true, at: performance.timeOrigin, x: 12, y: 20 };
  // The row of the opened project comes first there, and moves the others.
  document.querySelector('.qzWSBody')?.insertAdjacentHTML('afterbegin', '<div style="height: 50px"></div>');
  writeHandoff('found', null, { pressed });
  document.body.innerHTML = '';
  history.replaceState(null, '', '?project=found');

  expect(paintHandoff()).toBe(true);
  const list = document.querySelector('.qzWSBody') as HTMLElement;
  await expect.poll(() => list.scrollTop).toBeGreaterThan(0);
  const press = (clientY: number, clientX = 10) => rowBeneath(new PointerEvent('pointerdown', { pointerId: 1, clientX, clientY }))?.id;
  expect([press(70), press(22), press(22, 80), press(40)]).toEqual(['d', 'found', 'c', 'c']);

  // The list takes presses itself by now, but not the second one on a row that has come to lie under the pointer.
  document.querySelector('#qzWSSidebar')?.removeAttribute('inert');
  const hold = vi.spyOn(list, 'setPointerCapture').mockReturnValue();
  const second = new PointerEvent('pointerdown', { clientX: 10, clientY: 22, cancelable: true });
  expect([press(70), rowBeneath(second)?.id, press(40)]).toEqual([undefined, 'found', undefined]);
  expect([hold.mock.calls.length, second.defaultPrevented]).toEqual([1, true]);

  // On a slow machine the second press comes before any script, and letters before it is taken with the first frame.
  for (const [clientY, isForName] of [
    [70, false],
    [22, true],
  ] as const) {
    vi.stubGlobal('shellEarlyPresses', [new PointerEvent('pointerdown', { clientX: 10, clientY })]);
    followPresses(() => {}, AbortSignal.abort());
    expect(areKeysAwaited()).toBe(isForName);
  }
  // A user who presses something else by then means that.
  const [take, end] = [vi.fn(), new AbortController()];
  followPresses(take, end.signal);
  const last = new PointerEvent('pointerdown');
  dispatchEvent(last);
  await new Promise(requestAnimationFrame);
  end.abort();
  expect(take.mock.calls).toEqual([[last]]);
  vi.unstubAllGlobals();
});
