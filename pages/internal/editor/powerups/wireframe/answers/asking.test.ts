/*
 * Checks, in a browser with an opened wireframe frame, how wireframes deal with AI tools. One part
 * is what they tell: size, data and prompts. The other is what they do with an answer: a changed
 * screen, a new colour, a new frame. The connection is replaced by mocks on the global qz_main, so
 * no request leaves the page, and the tests read the arguments that the mocks got. The last tests
 * cover who may ask at all, the making of prototypes and the filling of empty pictures.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import type { ToldScreen } from '#contract/ai/wireframe.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { askFor } from '#editor/generating/batch/ask-for.ts';
import { loadAITools } from '#editor/generating/load-ai-tools.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { TITLEBAR } from '../../base/TitleBar.ts';
import type { QZ_Wireframe_ID } from '../QZ_Wireframe_ID.ts';

const button = { id: 'a', type: 'button', x: 16, y: 100, w: 358, h: 40, props: { text: 'Go' } };
/**
 * The frame is 844 high without its title bar, which is added here and taken off again in the
 * checks below.
 */
const open = (nodes: readonly object[]) =>
  openPowerUp<QZ_Wireframe_ID>(
    storedPowerUp('QZ_Wireframe_ID', 'wireframeData', encodeDocument({ version: 1, nodes, device: 'phone' }), {
      w: 390,
      h: 844 + TITLEBAR,
    }),
  );

test('other programs are told of the screen inside its device, and of its size as far as that is fixed', async () => {
  const { powerUp } = await open([button]);
  // A function, since the size has to be read again after each change of the size mode.
  const told = () => [powerUp.getScreenSize(), powerUp.getSizeConstraint()];
  // A height of 0 means that it is not fixed. The data below still gives 780, the height of the
  // screen inside its device, which is less than the 844 of the frame.
  expect(told()).toEqual([{ w: 390, h: 0 }, 'The screen is fixed at 390 wide and scrolls down: keep "w" at 390.']);
  expect(JSON.parse(powerUp.getAIData())).toEqual({ device: 'phone', w: 390, h: 780, nodes: [button] });
  powerUp.setSizeMode('fit');
  const fixed = 'The screen is fixed at 390x780 and does not scroll: keep "w" at 390, "h" at 780, and every widget inside it.';
  expect(told()).toEqual([{ w: 390, h: 780 }, fixed]);
  expect(powerUp.getModifyPrompt('green')).toMatch(
    /^Modify this current wireframe with this prompt: 'green'\. Here .*\}'\. .* every widget inside it\. $/,
  );
  powerUp.setSizeMode('free');
  // Nothing is fixed in this mode, so both numbers are 0, the constraint is empty, and the prompt
  // ends without a sentence about the size.
  expect(told()).toEqual([{ w: 0, h: 0 }, '']);
  expect(powerUp.getModifyPrompt('green')).toMatch(/no widget cover another one\. $/);
  // A prompt of blanks adds no words: just two spaces stand between "Kanban" and "from".
  expect(powerUp.getConvertPrompt('  ', 'QZ_Kanban_ID', 'Kanban')).toMatch(
    /^Convert it to Kanban {2}from this existing wireframe data \(a UI screen of typed widgets with px positions and their text props; extract the data from this json\) : '\{.*\}' $/,
  );
  expect(powerUp.getReferenceData()).toMatchObject({ width: 390, wireframeReference: { theme: 'outline', nodes: [button] } });
});

test('a changed screen that another program returns keeps the size of its device', async () => {
  const { powerUp } = await open([button]);
  // The answer carries the height of 780 that the frame has told. Taking it over as the size of
  // the frame would shrink it, so 844 is expected afterwards.
  const page = { ...JSON.parse(powerUp.getAIData()), nodes: [{ ...button, props: { text: 'Gone' } }] };
  powerUp.sendGenText({ data: { generatedwireframe: JSON.stringify(page) } });
  expect([powerUp.width, powerUp.height - TITLEBAR, powerUp.document?.nodes[0]?.props]).toEqual([390, 844, { text: 'Gone' }]);
});

test('a green button has the green of the whole screen where widgets have no colours of their own', async () => {
  const { powerUp } = await open([button]);
  const paint = (color: string) =>
    powerUp.sendGenText({ data: { generatedwireframe: JSON.stringify({ steps: [{ do: 'style', id: 'a', color }] }) } });
  const told = () => (powerUp.generatedContent as ToldScreen).widgets.map(({ color }) => color);
  paint('#2e7d32');
  // In the theme that the frame opens with, the colour for one button becomes the accent of the
  // whole screen, and the button is told without a colour. With hifi it is the reverse: the button
  // has its own colour and the accent stays as it was.
  expect([powerUp.wireAccent, ...told()]).toEqual(['#2e7d32', undefined]);
  powerUp.wireTheme = 'hifi';
  paint('#c62828');
  expect([powerUp.wireAccent, ...told()]).toEqual(['#2e7d32', '#c62828']);
  // The same colour a second time changes nothing, and that counts as an error instead of passing
  // silently.
  expect(() => paint('#c62828')).toThrow('The AI has found nothing to change.');
});

test('a screen that is asked for on a whiteboard is a wireframe there', async () => {
  const { editor } = await open([button]);
  const words = { widget: 'button', text: 'Book', items: [], icon: '' };
  const generatedwireframe = JSON.stringify({ title: 'Barber', device: 'phone', menu: [], sections: [{ rows: [[words]] }] });
  const askAI = vi.fn(async (_cmd: string, _asked: object) => ({ cmd: '', reqid: '', data: { generatedwireframe } }));
  Object.assign(qz_main, { IDEAMODE: true, rtc: { askAI } });
  const envelope = await askFor({ kind: 'screen', title: 'Barber', brief: 'Booking' }, new AbortController().signal);
  // The connection is gone before the results are shown, so placing them has to work from the
  // envelope alone.
  Object.assign(qz_main, { rtc: null });
  const [made] = (await (await loadAITools(editor)).showResults(envelope)) as unknown as QZ_Wireframe_ID[];
  expect(askAI.mock.calls[0]?.[1]).toMatchObject({ comptype: 'QZ_Wireframe_ID' });
  expect([made?.width, made?.height, made?.getFrameTitle()]).toEqual([390, 844 + TITLEBAR, 'Barber']);
  // The answer lists only a button. The bar above it is added when the screen is made.
  expect(made?.document?.nodes.map(({ type }) => type)).toEqual(['appbar', 'button']);
});

test('whoever may only look is not asked for a prompt', async () => {
  const { editor, powerUp } = await open([button]);
  // Looking only is tried first, so that a menu opened in the second round cannot count for it.
  for (const mayEdit of [false, true]) {
    editor.clearSelection();
    editor.EDITOR = mayEdit;
    powerUp.openAIMenu();
    expect(editor.lastQuickSetting !== null).toBe(mayEdit);
  }
});

test('frames with widgets become one prototype, for which the user may say how it behaves', async () => {
  const { editor, powerUp } = await open([button]);
  // A frame that has no source for a prototype, as one without widgets.
  const empty = { getPrototypeSource: () => undefined } as never;
  const makePrototypeFromSelection = vi.fn();
  qz_main.FILEMODE = true;
  // Nobody answers a dialog here, so in FILEMODE the call has to settle without one.
  await powerUp.convertFramesToPrototype([powerUp]);
  qz_main.FILEMODE = false;
  vi.spyOn(editor, 'aiManagerController', 'get').mockReturnValue({ makePrototypeFromSelection });
  await powerUp.convertFramesToPrototype([empty]);
  await expect.element(screen.getByText('Add some widgets to the wireframe first')).toBeVisible();
  const answer = async (name: string) => {
    // The promise is kept and awaited only after the click, since it stays open as long as the
    // dialog does.
    const asked = powerUp.convertFramesToPrototype([empty, powerUp]);
    await expect.element(screen.getByRole('dialog', { name: 'Convert this wireframe into an interactive prototype' })).toBeVisible();
    await screen.getByRole('textbox', { name: 'Prompt' }).fill(' calm ');
    await screen.getByRole('button', { name, exact: true }).click();
    await asked;
  };
  await answer('Cancel');
  await answer('Convert');
  await powerUp.convertFramesToPrototype([powerUp], { prompt: 'fast' });
  // Two calls in all: Cancel makes none, Convert passes the prompt without its outer blanks, and a
  // prompt that is given makes the dialog needless. The empty frame is left out of the list.
  expect(makePrototypeFromSelection.mock.calls).toEqual([
    [null, [powerUp], { prompt: 'calm' }],
    [null, [powerUp], { prompt: 'fast' }],
  ]);
  expect(powerUp.getPrototypeSource()).toMatchObject({
    title: 'Wireframe',
    width: 390,
    height: 844,
    wireframe: { origin: location.origin },
  });
});

test('pictures are asked for where there are empty ones, and never for a file of this machine', async () => {
  // p has a name, q already has a picture, and r has neither, but a heading starts 10 pixels below
  // it. So q is not asked for, and r is described by the words of that heading. The title of the
  // frame follows both descriptions.
  const pictures = [
    { id: 'p', type: 'image', name: 'A barber', x: 16, y: 0, w: 100, h: 80 },
    { id: 'q', type: 'image', x: 16, y: 90, w: 100, h: 80, props: { src: '/there.png' } },
    { id: 'r', type: 'image', x: 16, y: 180, w: 100, h: 80 },
    { id: 't', type: 'heading', x: 16, y: 270, w: 100, h: 40, props: { text: 'Our shop' } },
  ];
  const { powerUp } = await open(pictures);
  const generateAIComp = vi.fn(async (_data: object) => ({}));
  Object.assign(qz_main, { rtc: { generateAIComp, aiCredits: { totalCredits: 0, availableCredits: 1, writes: ['QZ_Wireframe_ID'] } } });
  qz_main.FILEMODE = true;
  // In FILEMODE nothing is requested, although two pictures are empty and there is credit left.
  expect(powerUp.fillImages()).toBe(false);
  qz_main.FILEMODE = false;
  expect(powerUp.fillImages('in black and white')).toBe(true);
  // The first argument holds the request. Of those after it, only the id of the frame and its type
  // are checked.
  const [data, ...rest] = (generateAIComp.mock.calls as unknown[][])[0] ?? [];
  expect(data).toMatchObject({
    prompt: 'in black and white',
    userPrompt: 'in black and white',
    fillPictures: true,
    modify: true,
    device: 'phone',
    pictures: [
      { id: 'p', shows: 'A barber, Wireframe' },
      { id: 'r', shows: 'Our shop, Wireframe' },
    ],
  });
  expect(rest.slice(0, 2)).toEqual([powerUp.eid, 'QZ_Wireframe_ID']);
  // A frame whose only picture is already there has nothing to fill, and the answer is false.
  expect((await open([pictures[1] as object])).powerUp.fillImages()).toBe(false);
});
