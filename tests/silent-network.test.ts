/*
 * Cuts the network of one member's computer while a board holds an unsaved shape, then checks that
 * the window still closes and that the shape is there on reopening. The order carries the test:
 * one rectangle is saved while the network answers, a second is drawn after hush, and hear comes
 * before the board is opened again.
 */
import { expect, test } from 'vitest';
import { closeWindow, pressToClose } from './harness/close-window.ts';
import { whyNoNetwork } from './harness/start-network.ts';
import { host, startTeam } from './harness/start-team.ts';

const password = 'correct horse';

test.skipIf(whyNoNetwork)(
  'in a network that swallows everything a window closes, or asks, within seconds, and what it held comes back',
  async () => {
    const team = await startTeam(['ada']);
    const key = /signup\?key=(\S+)/.exec(team.log.text)?.[1] ?? '';
    const [[status] = []] = await team.ask('ada', [['signup', { key, username: 'ada@example.test', firstName: 'Ada', password }]]);
    expect(status).toBe(204);
    const app = await team.startApplication('ada', { team: `https://${host}/` });
    const start = await app.page('signin');
    await start.getByLabel('Email').fill('ada@example.test');
    await start.getByLabel('Password').fill(password);
    await start.keyboard.press('Enter');
    const board = await app.page('mindcove-editorview');
    await board.waitForFunction(() => qz_main.editorController?.pageloaded);
    const draw = () => board.evaluate(async () => void (await qz_main.editorController?.createComponent('QZ_Rectangle2', 40, 40)));
    await draw();
    await board.evaluate(() => qz_main.editorController?.saveProject());
    // This second window has to be open before the silence, because it is the one that asks for
    // the board again once the board's own window is gone.
    await app.ask(board, 'openWindow', 'files.html');
    const files = await app.page('files');

    team.computers.ada.hush();
    await draw();
    await closeWindow(board);
    await board.getByText('Project is not saved.').waitFor({ timeout: 20_000 });
    await pressToClose(board.getByRole('alertdialog').getByRole('button', { name: 'Close' }));
    await expect.poll(() => board.isClosed(), { timeout: 10_000 }).toBe(true);

    team.computers.ada.hear();
    // A closed page still tells its last address. Its path loses the leading slash, so that
    // openWindow gets the same form as 'files.html' above.
    const { pathname, search } = new URL(board.url());
    await app.ask(files, 'openWindow', `${pathname.slice(1)}${search}`);
    const again = await app.page('mindcove-editorview');
    // One saved rectangle and one drawn in silence make 2; a count of 1 would mean that the
    // unsaved one was lost.
    await expect.poll(() => again.evaluate(() => qz_main.editorController?.page?.childComponents.size())).toBe(2);
  },
);
