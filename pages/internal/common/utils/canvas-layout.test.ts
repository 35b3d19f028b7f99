/*
 * Checks where the canvas ends between the bars and panels around it, and how the bar of a frame
 * replaces the pill at the bottom. The page is built anew from fixed boxes with known edges before
 * each test, so the expected limits can be worked out from their styles.
 */
import { beforeEach, expect, test } from 'vitest';
import {
  dockCanvasBottomBar,
  getCanvasBottomBar,
  getCanvasBottomChrome,
  getCanvasBottomLimit,
  getCanvasRightLimit,
  getLeftStackRight,
  getTopBarInset,
  getVisibleEditorLeft,
  undockCanvasBottomBar,
} from './canvas-layout.ts';

const part = (id: string, style: string) => `<div id="${id}" style="position: fixed; ${style}"></div>`;
const find = (id: string) => document.getElementById(id) as HTMLElement;
const limits = () => [getVisibleEditorLeft(), getLeftStackRight(), getTopBarInset(), getCanvasRightLimit(), getCanvasBottomLimit()];

beforeEach(() => {
  // The left boxes adjoin at 200 and 240 and end at 240 + 260 = 500; the chat begins at 900 and
  // the pill at 700. The frame's bar at 650 does not count until it is docked.
  document.body.innerHTML = `<div class="qz-window"><header class="qz-bar" style="position: fixed; top: 0; height: 44px"></header></div>
    ${part('qzWSSidebar', 'left: 0; width: 200px; height: 9px')}${part('qzNavBar', 'left: 200px; width: 40px; height: 9px')}
    ${part('qzNavBarContent', 'left: 240px; width: 260px; height: 9px')}${part('qzVekaChatContainer', 'left: 900px; width: 300px; height: 9px')}
    ${part('qzBoardToolbar', 'top: 700px; width: 300px; height: 40px; border: 2px solid red; background: white')}
    ${part('frameBar', 'top: 650px; width: 9px; height: 40px')}`;
});

test('the canvas ends where bars and panels begin', () => {
  expect(limits()).toEqual([200, 500, 44, 900, 700]);
  expect(getLeftStackRight(['#qzNavBar'])).toBe(240);
  find('qzNavBarContent').hidden = true;
  find('qzNavBarContent').style.display = 'none';
  // A panel without width takes no room, so the right limit moves from 900 to the window's edge.
  find('qzVekaChatContainer').style.width = '0';
  expect(limits()).toEqual([200, 240, 44, innerWidth, 700]);
  document.body.innerHTML = '';
  expect([...limits(), getCanvasBottomChrome()]).toEqual([0, 0, 0, innerWidth, innerHeight, undefined]);
});

test('the bar of a frame takes the place of the pill and gives it back', async () => {
  const [pill, frameBar] = [find('qzBoardToolbar'), find('frameBar')];
  expect(getCanvasBottomChrome()).toMatchObject({
    border: 2,
    chrome: { background: 'rgb(255, 255, 255)', border: '2px solid rgb(255, 0, 0)' },
  });
  expect(undockCanvasBottomBar(frameBar)).toBe(false);

  dockCanvasBottomBar(frameBar);
  expect(getCanvasBottomBar()).toBe(frameBar);
  await faded(pill);
  expect(pill.checkVisibility({ visibilityProperty: true })).toBe(false);
  // The pill is still hidden and the docked bar has left the page, so nothing limits the bottom.
  // Undocking it must work even so.
  frameBar.remove();
  expect(getCanvasBottomLimit()).toBe(innerHeight);

  expect(undockCanvasBottomBar(frameBar)).toBe(true);
  dockCanvasBottomBar(frameBar);
  // Undocked again at once, while the pill may still be fading: it must end fully opaque.
  undockCanvasBottomBar(frameBar);
  await faded(pill);
  expect([getComputedStyle(pill).opacity, getCanvasBottomBar()]).toEqual(['1', pill]);
});

/**
 * Waits for the animations running at the time of the call; without any it resolves at once.
 */
const faded = (pill: Element) => Promise.all(pill.getAnimations().map(({ finished }) => finished));
