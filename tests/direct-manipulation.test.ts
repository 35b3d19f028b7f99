/*
 * A table of gestures is played on one page of seven components, and after each gesture the
 * places, sizes, angles and number of undo steps are compared. A gesture names only the components
 * it changes, and the others must be where they were. One undo then has to restore the beginning,
 * because the next gesture starts from the same page. Two more tests check that zooming holds the
 * point under the pointer and that Space pans without changing anything.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { Hand } from './harness/Hand.ts';
import { openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';

const box = (id: string, x: number, y: number, more = '') =>
  `<component type="QZ_Rectangle2" eid="${id}" cid="${id}" x="${x}" y="${y}" w="100" h="60" ${more}><settings></settings></component>`;
/**
 * The places are chosen for the gestures. Dragged by 27, "a" would come to 127, and the left edge
 * of "b" at 130 is near enough to draw it there unless Alt is held. "thin" is only 6 high, so its
 * handles lie close to its middle.
 */
const components = [
  box('a', 100, 100),
  box('b', 130, 300),
  box('turned', 400, 100, 'angle="90"'),
  box('g1', 400, 300, 'groupid="g"'),
  box('g2', 520, 300, 'groupid="g"'),
  box('locked', 100, 500, 'locked="true"'),
  box('thin', 251, 517).replace('h="60"', 'h="6"'),
];

/** What each gesture leaves elsewhere than before: place, size and angle of the changed components. */
const gestures: { does: string; act: (hand: Hand) => Promise<void>; gives: Record<string, string>; steps?: number }[] = [
  { does: 'a drag moves', act: (hand) => hand.drag([150, 130], [200, 130], 'Alt'), gives: { a: '150,100 100x60 0' } },
  { does: 'an edge near another comes to it', act: (hand) => hand.drag([150, 130], [177, 130]), gives: { a: '130,100 100x60 0' } },
  { does: 'Alt places freely', act: (hand) => hand.drag([150, 130], [177, 130], 'Alt'), gives: { a: '127,100 100x60 0' } },
  {
    does: 'Escape takes a drag back',
    async act(hand) {
      await hand.to([150, 130]);
      await hand.window.mouse.down();
      await hand.to([250, 230]);
      // Escape comes while the button is still down, so the release after it must not put "a" down
      // at the new place.
      await hand.press('Escape');
      await hand.window.mouse.up();
    },
    gives: {},
    steps: 0,
  },
  {
    does: 'a side is pulled',
    async act(hand) {
      await hand.click([150, 130]);
      // The right side of "a" is at 200. Pulled to 233 it makes the width 133, and the left side
      // stays.
      await hand.drag([200, 130], [233, 130], 'Alt');
    },
    gives: { a: '100,100 133x60 0' },
  },
  {
    does: 'a corner keeps the opposite one, Shift the proportions',
    async act(hand) {
      await hand.click([150, 130]);
      // Pulling the corner 50 to the left makes the width 150, which is one and a half times as
      // much. Shift makes the height follow to 90, and as the lower right corner stays at 200,
      // 160, the top moves to 70.
      await hand.drag([100, 100], [50, 100], 'Shift');
    },
    gives: { a: '50,70 150x90 0' },
  },
  {
    does: 'the lower side of a turned component is its right one',
    async act(hand) {
      await hand.click([450, 130]);
      // Turned by 90 degrees, the component covers 80 to 180 from top to bottom. Pulling its lower
      // side by 20 makes the width 120 and moves the middle to 450, 140. Half of 120 by 60 taken
      // from that gives the place 390, 110.
      await hand.drag([450, 180], [450, 200]);
    },
    gives: { turned: '390,110 120x60 90' },
  },
  {
    does: 'a band selects what lies within it, and all of it moves',
    async act(hand) {
      // The band reaches from 50, 50 to 300, 400 and holds "a" and "b" completely. Dragging "a"
      // then moves both by 20, as one step.
      await hand.drag([50, 50], [300, 400]);
      await hand.drag([150, 130], [150, 150], 'Alt');
    },
    gives: { a: '100,120 100x60 0', b: '130,320 100x60 0' },
  },
  {
    does: 'a group moves as a whole',
    // Only "g1" is grabbed, but "g2" has the same groupid and goes down by 40 as well.
    act: (hand) => hand.drag([450, 330], [450, 370], 'Alt'),
    gives: { g1: '400,340 100x60 0', g2: '520,340 100x60 0' },
  },
  {
    does: 'a member moves alone after a double click',
    async act(hand) {
      await hand.doubleClick([450, 330]);
      // After the double click the same drag takes "g1" alone, so "g2" keeps its place.
      await hand.drag([450, 330], [450, 370], 'Alt');
      await hand.press('Escape');
    },
    gives: { g1: '400,340 100x60 0' },
  },
  {
    does: 'something thin is moved by its middle, also when it has its handles',
    async act(hand) {
      await hand.click([301, 520]);
      // The first click selects it, so the drag begins at its middle with the handles showing. It
      // must move by 6 and 37 and not change its size.
      await hand.drag([301, 520], [307, 557], 'Alt');
    },
    gives: { thin: '257,554 100x6 0' },
  },
  {
    does: 'the wheel scrolls the page beneath a drag',
    async act(hand) {
      await hand.to([150, 130]);
      await hand.window.keyboard.down('Alt');
      await hand.window.mouse.down();
      // A small step of 3 starts the drag before the wheel turns.
      await hand.to([153, 130]);
      const top = () => hand.window.locator('#qzPageArea').evaluate((area) => area.getBoundingClientRect().top);
      const before = await top();
      await hand.window.mouse.wheel(0, 40);
      // The scroll must have happened before the release. The pointer stays still on the screen
      // while the page goes up by 40, so "a" ends 3 further right and 40 further down.
      await expect.poll(top).toBe(before - 40);
      await hand.window.mouse.up();
      await hand.window.keyboard.up('Alt');
    },
    gives: { a: '103,140 100x60 0' },
  },
  {
    does: 'a second paste lies beside the first, and in view when the page was scrolled',
    async act(hand) {
      await hand.click([150, 130]);
      await hand.press('Control+c', 'Control+v', 'Control+v');
      // The page starts with seven components, so what comes after them was pasted. Each paste
      // lies 10 further right than the last.
      const places = () => hand.window.evaluate(() => qz_main.editorController?.page?.childComponents.data.slice(7).map(({ x }) => x));
      await expect.poll(places).toEqual([110, 120]);
      // Each paste is a step of its own, so two undos are needed to get back to none.
      await hand.press('Control+z');
      await hand.press('Control+z');
    },
    gives: {},
    steps: 0,
  },
  {
    does: 'the middle button moves the view, and does not paste what was marked in a field',
    async act(hand) {
      await hand.click([150, 130]);
      await hand.window.getByRole('spinbutton', { name: 'X', exact: true }).click();
      // This marks the number in the field. On Linux a middle click pastes what is marked, and
      // that must not happen here.
      await hand.press('Control+a');
      await hand.to([300, 250]);
      await hand.window.mouse.down({ button: 'middle' });
      // Pressed and released at one point, so the view itself does not move.
      await hand.window.mouse.up({ button: 'middle' });
      // The paste would come a moment later.
      await hand.window.waitForTimeout(200);
    },
    gives: {},
    steps: 0,
  },
  { does: 'what is locked stays', act: (hand) => hand.drag([150, 530], [200, 560]), gives: {}, steps: 0 },
  {
    does: 'a held arrow key is one step',
    async act(hand) {
      await hand.click([150, 130]);
      // Pressing a key again without letting it go counts as a repeat of a held key. Three of them
      // move "a" by 3, and they must count as one step.
      for (let times = 0; times < 3; times++) await hand.window.keyboard.down('ArrowRight');
      await hand.window.keyboard.up('ArrowRight');
    },
    gives: { a: '103,100 100x60 0' },
  },
  {
    does: 'after a click on a button of the window the arrows move what is selected',
    async act(hand) {
      await hand.click([150, 130]);
      // There is nothing to undo at this point, and force makes Playwright click without waiting
      // for the button to be enabled.
      await hand.window.getByRole('button', { name: 'Undo' }).click({ force: true });
      await hand.press('ArrowRight');
    },
    gives: { a: '101,100 100x60 0' },
  },
  {
    does: 'a step in a number field is taken back from there, and the next step is taken there',
    async act(hand) {
      await hand.click([150, 130]);
      await hand.window.getByRole('spinbutton', { name: 'X', exact: true }).click();
      // X goes to 101, back to 100 and to 101 again. One step remains, and the undo key must work
      // although the field has the focus.
      await hand.press('ArrowUp', 'Control+z', 'ArrowUp');
    },
    gives: { a: '101,100 100x60 0' },
  },
  {
    does: 'also when all three keys come before the next frame',
    async act(hand) {
      await hand.click([150, 130]);
      await hand.window.getByRole('spinbutton', { name: 'X', exact: true }).click();
      // Sending the events from one function leaves the window no frame between them. Through
      // Playwright each key would be a call of its own.
      await hand.window.evaluate(() => {
        for (const key of ['ArrowUp', 'z', 'ArrowUp']) {
          const options = { key, ctrlKey: key === 'z', bubbles: true, cancelable: true };
          // The focused element is looked up anew for each event, in case a key has replaced the
          // field.
          for (const type of ['keydown', 'keyup']) document.activeElement?.dispatchEvent(new KeyboardEvent(type, options));
        }
      });
    },
    gives: { a: '101,100 100x60 0' },
  },
];

const read = (window: Page) =>
  window.evaluate(() => {
    const { page } = qz_main.editorController as QZ_EditorController;
    const places = (page?.childComponents.data ?? []).map(({ eid, x, y, width, height, angle }) => {
      // Places and sizes are rounded, so tiny remainders of a calculation do not count as a
      // change. The angle is compared as it is.
      return [eid, `${Math.round(x)},${Math.round(y)} ${Math.round(width)}x${Math.round(height)} ${angle}`];
    });
    return { places: Object.fromEntries(places) as Record<string, string>, steps: page?.undo.length ?? 0 };
  });

test('each gesture on the canvas does one thing, and one undo takes it back', async () => {
  const { editor: window } = await openProject(await shareApplication(), components);
  const hand = new Hand(window);
  const before = await read(window);
  for (const { does, act, gives, steps = 1 } of gestures) {
    // The gestures share one window, so what the last one left selected or open is dismissed
    // first.
    await hand.press('Escape', 'Escape');
    await act(hand);
    // The changed components are laid over the places from the start, so one that moves without
    // being named fails the gesture.
    await expect.poll(() => read(window), { message: does }).toEqual({ places: { ...before.places, ...gives }, steps });
    // A gesture without a step has nothing to take back, and the state must already be the one
    // from the start.
    if (steps > 0) await hand.press('Control+z');
    await expect.poll(() => read(window), { message: `${does}, undone` }).toEqual(before);
  }
});

test('zooming leaves what is under the pointer where it is', async () => {
  const { editor: window } = await openProject(await shareApplication(), components);
  const hand = new Hand(window);
  // This is the middle of "a", so the middle of its box on the screen tells where the point under
  // the pointer went.
  await hand.to([150, 130]);
  const middle = async () => {
    const { x = 0, y = 0, width = 0, height = 0 } = (await window.locator('#a').boundingBox()) ?? {};
    return [x + width / 2, y + height / 2];
  };
  const before = await middle();
  await window.keyboard.down('Control');
  // Single large turns stand beside many tiny ones in both directions, as a wheel and a touchpad
  // give them. They add up to -58, so the zoom does not end where it began.
  for (const delta of [-8, -60, -30, 20, ...Array(20).fill(-3), ...Array(20).fill(4)]) {
    await window.mouse.wheel(0, delta);
    await window.waitForTimeout(20);
    const [x = 0, y = 0] = await middle();
    // The distance is measured from the first place and not from the last one, so small errors
    // cannot add up unnoticed.
    expect(Math.hypot(x - (before[0] ?? 0), y - (before[1] ?? 0))).toBeLessThan(1.5);
  }
  // Without any zooming the point would hold still too, so the scale must have changed.
  await expect.poll(() => window.evaluate(() => qz_main.editorController?.SCALE)).not.toBe(1);
});

test('while Space is held the page stays where it is until it is dragged, also with a tool in hand', async () => {
  const { editor: window } = await openProject(await shareApplication(), components);
  const hand = new Hand(window);
  const place = async () => {
    const { x = 0, y = 0 } = (await window.locator('#a').boundingBox()) ?? {};
    return [Math.round(x), Math.round(y)];
  };
  const [x = 0, y = 0] = await place();
  for (const tool of ['Escape', 'r']) {
    await hand.press(tool);
    await hand.to([300, 250]);
    // Space pressed again and again without a release is a held key that repeats. None of the
    // repeats may move the page.
    for (let times = 0; times < 20; times++) await window.keyboard.down('Space');
    await expect.poll(place).toEqual([x, y]);
    await hand.drag([300, 250], [260, 230]);
    await expect.poll(place).toEqual([x - 40, y - 20]);
    // Dragging back by the same way restores the place, so the round with the other tool can
    // expect the same numbers.
    await hand.drag([300, 250], [340, 270]);
    await window.keyboard.up('Space');
  }
  // Nothing was drawn or moved while Space was held, even with the tool of the "r" key in hand.
  await expect.poll(async () => (await read(window)).steps).toBe(0);
  // Once Space is released that tool works again, and the same kind of drag now leaves one step.
  await hand.drag([300, 200], [360, 260], 'Alt');
  await expect.poll(async () => (await read(window)).steps).toBe(1);
});
