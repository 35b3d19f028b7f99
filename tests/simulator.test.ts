/*
 * Drives the simulator component from its start screen to its exported files. The first test puts
 * each of three models into one shared component and undoes it again; the second lets two editors
 * work on one model, exports it and opens it as a visitor. Both start from the same empty
 * component, and the helpers find it by its cid and read the cards inside it, so that two windows
 * can be compared by the texts they show.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { boxOf } from './harness/box-of.ts';
import { expectSame } from './harness/expect-same.ts';
import { openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { openTogether } from './harness/open-together.ts';
import { keepToLookAt, photograph } from './harness/photograph.ts';
import { save } from './harness/save.ts';
import { shareApplication } from './harness/share-application.ts';
import { typeInField } from './harness/type-in-field.ts';

const empty = '<component type="QZ_DataSimulator_ID" eid="k" cid="k" x="20" y="60" w="1080" h="748"><settings></settings></component>';

const inside = (window: Page) => window.locator('#k');
/**
 * While the component is not there, the empty object stands in for it and the flag reads as
 * undefined, so the wait goes on instead of throwing.
 */
const loaded = (window: Page) =>
  window.waitForFunction(() => Reflect.get(qz_main.editorController?.page?.getComponentByCID('k') ?? {}, 'embedLoaded'));
const valueOn = (window: Page, card: string) => inside(window).locator('.sim-card', { hasText: card }).locator('.sim-value').first();
const cardsOf = (window: Page) => inside(window).locator('.sim-value').allInnerTexts();

test('each model that one can begin with is drawn whole, and undone in one step', async () => {
  const app = await shareApplication({ settings: { QZ_AI: 'off' } });
  const { editor } = await openProject(app, [empty]);
  await editor.setViewportSize({ width: 1900, height: 1700 });
  await inside(editor).getByText('What would you like to simulate?').waitFor();
  await photograph(editor, 'start');
  for (const name of ['SaaS growth', 'Waiting times', 'Opening in five']) {
    await inside(editor).getByRole('button', { name }).click();
    await inside(editor).getByRole('slider', { name: 'Time' }).waitFor();
    await loaded(editor);
    // Counts the cards that hold none of the four kinds of content. No cards at all would also
    // give 0, which is why the slider and the loaded flag are awaited first.
    await expect.poll(() => inside(editor).locator('.sim-card:not(:has(canvas, svg, b, td))').count()).toBe(0);
    await photograph(editor, name.replaceAll(' ', '-'));
    // The next turn of the loop presses a button of the start screen, so this single undo has to
    // take away the whole model.
    await editor.keyboard.press('Control+z');
  }
});

test('two people turn knobs at once, and a visitor only for themselves; it plays, is pinned and leaves as files', async () => {
  const { app, ada, grace, user, project, projects } = await openTogether('Editor', [empty], { QZ_AI: 'off' });
  for (const window of [ada, grace]) await window.setViewportSize({ width: 1900, height: 1700 });
  await inside(ada).getByRole('button', { name: 'Opening in five' }).click();
  const price = (window: Page) => inside(window).getByRole('slider', { name: 'Sales to each customer' });
  await price(grace).waitFor();
  await Promise.all([ada, grace].map(loaded));
  await expectSame(ada, grace, cardsOf);
  // The texts come in document order, so before[0] further down is the first card's value as it
  // was before any knob moved.
  const before = await cardsOf(ada);

  // Ada holds one knob while Grace turns another.
  const box = await boxOf(price(ada));
  // The knob is gripped at 27% of the slider's width and drawn to 70%: on a slider 200 pixels
  // wide, from 54 to 140. The button stays down until Grace's change has arrived.
  const y = box.y + box.height / 2;
  await ada.mouse.move(box.x + box.width * 0.27, y);
  await ada.mouse.down();
  await ada.mouse.move(box.x + box.width * 0.7, y, { steps: 5 });
  await expect.poll(() => valueOn(ada, 'Sales a quarter').innerText()).not.toBe(before[0]);
  await inside(grace).getByRole('button', { name: 'More: Quarters between openings' }).click();
  // Ada must see Grace's 3 while her own mouse button is still down, so a change from outside has
  // to come through in the middle of a drag.
  await inside(ada).locator('.sim-stepper', { hasText: '3' }).waitFor();
  await ada.mouse.up();
  await expectSame(ada, grace, cardsOf);
  await expectSame(ada, grace, (window) => price(window).inputValue());

  await inside(ada).getByRole('button', { name: 'Pin this scenario' }).click();
  await inside(ada).getByRole('button', { name: 'To large markets' }).click();
  await inside(ada).getByText('vs pinned').first().waitFor();
  await photograph(ada, 'pinned');
  // The undo is aimed at the switch to large markets, the last step. The comparison with the
  // pinned scenario has to outlast it.
  await ada.keyboard.press('Control+z');
  await expect.poll(() => inside(ada).getByText('vs pinned').count()).toBeGreaterThan(0);
  await inside(ada).getByRole('button', { name: 'Play' }).click();
  const shownQuarter = () => inside(ada).getByRole('slider', { name: 'Time' }).inputValue();
  // The slider gives its value as text, hence the Number. Nobody touches it here, so only playing
  // can carry it past 3.
  await expect.poll(async () => Number(await shownQuarter())).toBeGreaterThan(3);
  await photograph(ada, 'playing');

  // The map beneath the colours can be moved, and says what was pressed.
  const map = inside(ada).locator('.sim-map').first();
  // The top edge gets a name of its own because y already holds the height at which the knob was
  // dragged.
  const { x, y: top, width, height } = await boxOf(map);
  await ada.mouse.click(x + width * 0.53, top + height * 0.33);
  await map.locator('.map-card', { hasText: 'Germany' }).waitFor();
  await photograph(ada, 'live-map');

  // The anchored pattern matches a button whose whole text is Export, not one that merely contains
  // the word.
  const toolbar = async (entry: string) => {
    await ada.locator('.qz-btn', { hasText: /^Export$/ }).click();
    await ada.getByRole('menuitem', { name: entry, exact: true }).click();
  };
  await inside(ada).getByRole('heading', { name: 'Opening in five countries' }).dblclick();
  await typeInField(ada, 'Five countries');
  await ada.keyboard.press('Enter');
  await inside(grace).getByText('Five countries').waitFor();
  // A file that is not there yet reads as an empty text, so the polls below simply look again. The
  // names follow the new title: 'Five countries' becomes five_countries.
  const file = (name: string) => readFile(join(app.profileFolder, 'downloads', name), 'utf8').catch(() => '');
  await toolbar('CSV');
  await expect.poll(() => file('five_countries.csv')).toMatch(/^quarter,Advertising a quarter,.* \(pinned\)/);
  await toolbar('JSON');
  await expect.poll(async () => JSON.parse((await file('five_countries.json')) || '{}').title).toBe('Five countries');
  const paper = join(app.profileFolder, 'report.pdf');
  // The path is laid ready before the menu entry is pressed, since the save dialog is answered
  // from it.
  await app.answer('showSaveDialog', paper);
  await toolbar('PDF');
  await expect.poll(async () => (await readFile(paper).catch(() => '')).length).toBeGreaterThan(50_000);
  await keepToLookAt('report.pdf', await readFile(paper));

  await save(ada);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, null);
  const stranger = await openStranger();
  await stranger.setViewportSize({ width: 1900, height: 1700 });
  await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
  await price(stranger).waitFor();
  await loaded(stranger);
  const seen = await cardsOf(stranger);
  await price(stranger).focus();
  await stranger.keyboard.press('End');
  // The texts are joined because toBe compares arrays by identity: two separate readings would
  // differ at once, even with equal values.
  await expect.poll(async () => (await cardsOf(stranger)).join()).not.toBe(seen.join());
  await photograph(stranger, 'visitor');
});
