/*
 * Drives the board editor in Playwright pages while a scripted model answers in place of an AI,
 * and checks artifacts: small HTML applications that run in a frame on the board and share state
 * between the windows that show it. A test gives the model its first answer, opens a board with a
 * tile already on it, has the tile filled by a prompt, and reads the outcome from inside the
 * frame. Answers are used up in the order they were queued, so a new answer has to be queued
 * before the step that asks for it. State reaches other windows with a delay, which is why texts
 * are polled.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_Artifact_ID } from '#editor/powerups/artifact/QZ_Artifact_ID.ts';
import { type Scripted, scriptedCall } from '#service/ai/model/startTestModel.ts';
import { ask as send } from './harness/ask.ts';
import { boxOf } from './harness/box-of.ts';
import { insideArtifact, whenShown } from './harness/inside-artifact.ts';
import { openNewFile } from './harness/open-file.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { openTogether } from './harness/open-together.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * The eid turns up as the DOM id and the cid is what the page looks components up by; with one
 * value for both, a test can reach the tile either way. A tile spans x 40 to 440, so a second one
 * placed at 500 leaves a gap of 60 between them.
 */
const tile = (id = 'a', x = 40) =>
  `<component type="QZ_Artifact_ID" eid="${id}" cid="${id}" x="${x}" y="40" w="400" h="300"><settings></settings></component>`;

/**
 * Each button writes state in its own way: Draw stores the viewer's name, Add counts up from the
 * state it finds, and Ask stores the model's answer or, if the call fails, the error message. The
 * paragraph puts drawn, added and the read-only mark into one line, so a single text comparison
 * checks both state and rights. The names begin as what the JSON block holds.
 */
const lottery = `<!doctype html><html><head><title>Lottery</title><meta name="size" content="360x280">
<script type="application/json" id="data">{"names":["Ada","Grace"]}</script></head>
<body><button id="draw">Draw</button><button id="add">Add</button><button id="ask">Ask</button><p></p><ul></ul><script>
quazel.onState((state) => {
  document.querySelector('p').textContent = 'Drawn ' + (state.drawn || 'nobody') + ', added ' + (state.added || 0) + (quazel.readonly ? ', looking' : '');
  document.querySelector('ul').textContent = state.names.join(' and ');
});
draw.onclick = () => quazel.set({ drawn: quazel.me.name });
add.onclick = () => quazel.set({ added: (quazel.state.added || 0) + 1 });
ask.onclick = async () => quazel.set({ drawn: await quazel.ai('Who?').catch((error) => error.message) });
</script></body></html>`;

/**
 * Starts a model that answers from a queue. With A and B queued, three requests get A, B and B
 * again. The returned settings point the application at this model, so they have to be passed on
 * when the application is started.
 */
async function startModel(first: Scripted) {
  let script = [first];
  // The length is checked before anything is removed, so the last answer stays in place. This
  // needs a queue of at least one: after a call of say without arguments the reply would be
  // undefined.
  const model = await shareModel(() => (script.length > 1 ? script.shift() : script[0]) as Scripted);
  /** One after the other; the last again and again. */
  const say = (...next: Scripted[]) => {
    // The whole queue is replaced, not extended, so an answer left over from an earlier step
    // cannot turn up in a later one.
    script = next;
  };
  return { settings: { QZ_AI: model.url }, say, asked: model.asked };
}

const inside = (window: Page, id = 'a') => insideArtifact(window, `#${id}`);
/**
 * Playwright refuses a locator that matches several elements here, so an application read this way
 * must have exactly one paragraph. The call also waits for the paragraph to exist, which covers a
 * frame that is still loading.
 */
const textIn = (window: Page, id?: string) => inside(window, id).locator('p').textContent();

/** Asks for an application by the button that a new artifact has. */
async function ask(window: Page, words: string, id = 'a') {
  // The button is looked up within the tile, so that with two tiles on the board the prompt goes
  // to the intended one. The function returns once the prompt is sent; waiting for the application
  // to appear is up to the caller.
  await window.locator(`#${id}`).getByRole('button', { name: 'Make one with AI' }).click();
  await typeInField(window, words);
  await window.keyboard.press('Enter');
}

test('Veka has an artifact changed, and takes that back', async () => {
  const page = (text: string) => `<!doctype html><title>Helper</title><p>${text}</p><script>1</script>`;
  const model = await startModel(page('Light'));
  const app = await shareApplication({ settings: model.settings });
  const { editor } = await openProject(app, [tile()], 'mindcove');
  await ask(editor, 'a helper');
  await whenShown(inside(editor).getByText('Light'));
  // The shared helper is imported as send because ask already names the function above, which
  // fills an empty tile. This one talks to the assistant's own input field.
  const say = (words: string) => send(editor.locator('#qzHalvoroInput'), words);
  await editor.keyboard.press('Control+j');
  model.say(
    scriptedCall('rebuild', { id: 1, wish: 'Darker' }, 'I make it darker.'),
    JSON.stringify({ title: null, changes: [{ do: 'write', line: 1, text: page('Dark') }] }),
    scriptedCall('undo', {}, 'It is as before.'),
  );
  await say('Make the helper darker');
  await whenShown(inside(editor).getByText('Dark'));
  await say('Undo that');
  // The model sent no page text for this step, so Light can only come from the version that was
  // kept before the change.
  await whenShown(inside(editor).getByText('Light'));
});

test('an artifact is made by AI and used together, and everybody undoes what is theirs', async () => {
  // The page comes wrapped in a Markdown code fence, as models often send it. The text below
  // appears only if the HTML is taken out of the fence first. Other tests send the bare page.
  const model = await startModel(`\`\`\`html\n${lottery}\n\`\`\``);
  const { ada, grace } = await openTogether('Editor', [tile()], model.settings);
  await ask(ada, 'a lottery for our stand-up');
  await whenShown(inside(ada).getByText('Ada and Grace'));
  await expect.poll(() => textIn(grace)).toBe('Drawn nobody, added 0');
  // An editor enters the artifact by a double click and can then use what is in it.
  await ada.locator('#a').dblclick();
  await inside(ada).getByRole('button', { name: 'Draw' }).click();
  await grace.locator('#a').dblclick();
  await inside(grace).getByRole('button', { name: 'Add' }).click();
  for (const window of [ada, grace]) await expect.poll(() => textIn(window)).toBe('Drawn Ada Byron, added 1');
  // The key is pressed on a button in the frame, so undo has to work while the frame has the
  // focus. Add was the later change, but it belongs to the other user: drawn goes back to nobody
  // and added stays at 1.
  await inside(ada).getByRole('button', { name: 'Draw' }).press('Control+z');
  for (const window of [ada, grace]) await expect.poll(() => textIn(window)).toBe('Drawn nobody, added 1');
  await inside(ada).getByRole('button', { name: 'Draw' }).press('Control+Shift+z');
  for (const window of [ada, grace]) await expect.poll(() => textIn(window)).toBe('Drawn Ada Byron, added 1');
  // The application's own call for AI is answered by the same scripted model, so its answer has to
  // be queued before the click on Ask.
  model.say('Lin, of course.');
  await inside(ada).getByRole('button', { name: 'Ask' }).click();
  await expect.poll(() => textIn(grace)).toBe('Drawn Lin, of course., added 1');

  // Other names, and nothing else.
  const choose = async (name: string) => {
    // A click near the upper edge selects the tile without entering the application, and the
    // settings panel then offers the buttons for it.
    await ada.locator('#a').click({ position: { x: 200, y: 10 } });
    await ada.locator('.editor-settings').getByRole('button', { name }).click();
  };
  // A change of content is answered with bare data in the shape of the application's JSON block,
  // not with a page.
  model.say('{"names":["Ada","Lin"]}');
  await choose('Change only its content');
  await typeInField(ada, 'Lin takes the place of Grace');
  await ada.keyboard.press('Enter');
  for (const window of [ada, grace]) await whenShown(inside(window).getByText('Ada and Lin'));
  // The new data replaces names alone; drawn and added are other keys of the state and keep their
  // values.
  await expect.poll(() => textIn(grace)).toBe('Drawn Lin, of course., added 1');
  await choose('Back to the version before');
  for (const window of [ada, grace]) await whenShown(inside(window).getByText('Ada and Grace'));
  // One change has been made and already taken back, so a second step finds no earlier version and
  // the user is told so.
  await choose('Back to the version before');
  await ada.getByText('There is no previous AI version to revert to yet.').waitFor();
  // What people share outlives a change of the application itself, for which a page that cannot run is written again.
  const next =
    lottery
      .split('\n')
      .find((line) => line.includes('Drawn'))
      ?.replace('Drawn ', 'Next: ') ?? '';
  const change = (text: string) => JSON.stringify({ title: null, changes: [{ do: 'write', line: 6, text }] });
  // The first answer has one closing parenthesis too many, so the script cannot be parsed. The
  // second is the same line without it. Next can appear in the windows only if the second answer
  // was asked for and used.
  model.say(change(`${next})`), change(next));
  await choose('Modify current artifact');
  await typeInField(ada, 'say Next');
  await ada.keyboard.press('Enter');
  for (const window of [ada, grace]) await expect.poll(() => textIn(window)).toBe('Next: Lin, of course., added 1');
});

test('a Reviewer and a visitor see an artifact run, and change nothing in it', async () => {
  const model = await startModel(lottery);
  const { app, ada, grace, project, projects, user } = await openTogether('Reviewer', [tile()], model.settings);
  await ask(ada, 'a lottery');
  await expect.poll(() => textIn(grace)).toBe('Drawn nobody, added 0, looking');
  // This click must have no effect, and there is nothing to wait for that would show it. The proof
  // comes later: once the count of 1 has arrived in this window, drawn still reads nobody.
  await inside(grace).getByRole('button', { name: 'Draw' }).click();
  await projects.updateProjectPublic(user, { id: project.id, share: true }, null);
  // The visitor loads the project by its view address, so the finished application has to be saved
  // before that page is opened.
  await ada.evaluate(() => qz_main.editorController?.saveProject());
  const stranger = await openStranger();
  await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
  await inside(stranger).getByRole('button', { name: 'Draw' }).click();
  await inside(stranger).getByRole('button', { name: 'Ask' }).click();
  await ada.locator('#a').dblclick();
  await inside(ada).getByRole('button', { name: 'Add' }).click();
  await expect.poll(() => textIn(grace)).toBe('Drawn nobody, added 1, looking');
  await expect.poll(() => textIn(ada)).toBe('Drawn nobody, added 1');
  // The visitor's own Draw and Ask changed nothing, and the count added later by the editor does
  // not arrive here either: this page stays with the state it was opened with.
  await expect.poll(() => textIn(stranger)).toBe('Drawn nobody, added 0, looking');

  // Opened by itself, it has nothing of the service's.
  const address = await ada.evaluate(
    () => (qz_main.editorController?.page?.getComponentByCID('a') as QZ_Artifact_ID | null)?.getArtifactURL() ?? '',
  );
  const alone = await stranger.goto(address);
  expect(alone?.headers()['content-security-policy']).toContain('sandbox allow-scripts');
  // A page in a sandbox that does not grant it its own origin gets an opaque one, which a script
  // reads as the string null. Cookies and storage of the service are then out of its reach.
  await expect.poll(() => stranger.evaluate(() => origin)).toBe('null');
  // Only the value of t differs from the address that has just worked, so the 404 depends on that
  // value alone.
  expect((await stranger.goto(address.replace(/t=[\w-]+/, 't=other')))?.status()).toBe(404);
});

test('while an artifact hangs, the board and the one beside it go on, the picture of the page stays, and exports leave it out', async () => {
  const model = await startModel(lottery);
  const { editor } = await openProject(await shareApplication({ settings: model.settings }), [tile('a'), tile('b', 500)]);
  // Saves the project, asks for a new picture and waits until the page's picture time has changed.
  // It returns the picture's bytes as a string, so that two pictures can be compared with toBe.
  const renewPicture = async () => {
    const timeOf = () => editor.evaluate(() => qz_main.editorController?.page?.pictureTime);
    // The time is read before the request; read afterwards, it might already be the new one, and
    // the poll would wait for a change that never comes.
    const before = await timeOf();
    await editor.evaluate(async () => {
      await qz_main.editorController?.saveProject();
      qz_main.editorController?.renewPictures(['first'], true);
    });
    await expect.poll(timeOf).not.toBe(before);
    return editor.evaluate(async () => {
      const reply = await fetch(qz_main.editorController?.page?.thumbnailURL ?? '', { credentials: 'include' });
      // A failed reply gives false, which the check for a truthy picture catches.
      return reply.ok && new Uint8Array(await reply.arrayBuffer()).toBase64();
    });
  };
  await ask(editor, 'a lottery');
  await whenShown(inside(editor).getByText('Ada and Grace'));
  const picture = await renewPicture();
  expect(picture).toBeTruthy();
  // The state callback never returns, so the frame hangs as soon as it is first told the state.
  model.say('<title>Loop</title><p>Busy</p><script>quazel.onState(() => { for (;;); });</script>');
  await ask(editor, 'a loop', 'b');
  // Only the frame element is awaited. A script that never returns leaves its document no chance
  // to answer, so waiting for a text in it could take forever.
  await editor.locator('#b iframe').waitFor();
  const missing = editor.getByRole('alertdialog', { name: 'Something is missing' });
  const goOn = async () => {
    await editor.locator('#a').dblclick();
    await inside(editor).getByRole('button', { name: 'Draw' }).click();
    await expect.poll(() => textIn(editor)).toMatch(/^Drawn Ada/);
    await editor.locator('#b').click({ position: { x: 100, y: 10 } });
    await editor.keyboard.press('Control+e');
    // The user reads what is missing.
    await missing.getByRole('button').click();
  };
  // Both wait long for what hangs, and hang themselves meanwhile: they do it at once.
  const [renewed] = await Promise.all([renewPicture(), goOn()]);
  // The picture time has moved on, but the bytes are the same: while b hangs, the earlier picture
  // is kept, although Draw has been used in a meanwhile.
  expect(renewed).toBe(picture);

  // After Cancel the next export has its turn.
  const dialog = editor.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Close' }).first().click();
  await editor.keyboard.press('Control+e');
  // The hanging artifact keeps this export busy, so Cancel is still there to be clicked. The
  // export at the end has to run through in spite of it.
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  await dialog.waitFor({ state: 'detached' });
  await editor.locator('#b').click({ position: { x: 100, y: 10 } });
  await editor.keyboard.press('Delete');
  await editor.locator('#b').waitFor({ state: 'detached' });
  await editor.keyboard.press('Control+e');
  await dialog.getByRole('button', { name: 'Download' }).waitFor();
  // Reading the count does not wait for anything, so it comes after the Download button has shown
  // that the export is finished.
  expect(await missing.count()).toBe(0);
});

test('an artifact that floods the board is stopped, and the user reads why', async () => {
  const model = await startModel(lottery);
  const app = await shareApplication({ settings: model.settings });
  const { editor } = await openProject(app, [tile('a'), tile('b', 500)]);
  await ask(editor, 'a lottery');
  await whenShown(inside(editor).getByText('Ada and Grace'));
  // Every 10 milliseconds this makes 200 writes of about 300,000 characters, some 60 million
  // characters a turn. The number at the end makes each value differ from the one before, so none
  // of them can be passed over as unchanged.
  const flood = "setInterval(() => { for (let i = 0; i < 200; i++) shared.set({ a: 'x'.repeat(300000) + i }); }, 10)";
  model.say(`<title>Flood</title><p>Busy</p><script>${flood}</script>`);
  await ask(editor, 'a flood', 'b');
  await editor.locator('#b').getByText('This artifact was stopped because it never rests. Modify it with AI.').waitFor();
  await editor.locator('#a').dblclick();
  await inside(editor).getByRole('button', { name: 'Draw' }).click();
  await expect.poll(() => textIn(editor)).toMatch(/^Drawn Ada/);
  // The frame itself must be gone, not just covered by the message, or its script would go on
  // running.
  await expect.poll(() => editor.locator('#b iframe').count()).toBe(0);
});

test('what was shared is there when a board opens again, a copy goes its own way, and a picture shows the artifact as it is', async () => {
  // The background turns the state into a colour: white while drawn is still the opening value,
  // red once somebody has drawn. One pixel of an exported picture then tells whether the state is
  // in it.
  const red = lottery.replace(
    'quazel.onState((state) => {',
    // Values with which it begins take the place of nothing.
    "quazel.set({ drawn: 'nobody yet' }); quazel.onState((state) => { document.body.style.background = state.drawn !== 'nobody yet' ? '#ff0000' : '#ffffff';",
  );
  const model = await startModel(red);
  const app = await shareApplication({ settings: model.settings });
  const { editor, user, project } = await openProject(app, [tile()]);
  await ask(editor, 'a lottery');
  await editor.locator('#a').dblclick();
  await inside(editor).getByRole('button', { name: 'Draw' }).click();
  await expect.poll(() => textIn(editor)).toBe('Drawn Ada Byron, added 0');
  /** The frame has the keys until the board has heard. */
  const isOutside = () => editor.waitForFunction(() => !qz_main.editorController?.inside);
  await inside(editor).getByRole('button', { name: 'Draw' }).press('Escape');
  await isOutside();
  // The copy is made by a key of the board, which is why the focus had to leave the frame first.
  await editor.keyboard.press('Control+d');
  const copied = () => editor.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ eid }) => eid) ?? []);
  await expect.poll(async () => (await copied()).length).toBe(2);
  // The length was polled before, so a second entry exists; the empty default is there for the
  // type checker.
  const [, copy = ''] = await copied();
  const other = insideArtifact(editor, `[id="${copy}"]`);
  await expect.poll(() => other.locator('p').textContent()).toBe('Drawn Ada Byron, added 0');
  await editor.locator(`[id="${copy}"]`).dblclick({ position: { x: 200, y: 200 } });
  await other.getByRole('button', { name: 'Add' }).click();
  // The copy starts with the state of its original, and from here on they part: it counts to 1
  // while the original stays at 0.
  await expect.poll(() => other.locator('p').textContent()).toBe('Drawn Ada Byron, added 1');
  await expect.poll(() => textIn(editor)).toBe('Drawn Ada Byron, added 0');
  await other.getByRole('button', { name: 'Add' }).press('Escape');
  await isOutside();

  await editor.evaluate(() => qz_main.editorController?.saveProject());
  await editor.close();
  const again = await openEditor(app, user, project);
  // On loading, the application sets its opening value once more. The drawn name has to win over
  // it, because it was already there.
  await expect.poll(() => textIn(again)).toBe('Drawn Ada Byron, added 0');
  // The copy stays where it is, and this one lies further off than any window reaches.
  await again.evaluate(() => Object.assign(qz_main.editorController?.page?.getComponentByCID('a') ?? {}, { x: 2600, y: 1800 }));
  const inDialog = (name: string) => again.getByRole('dialog').getByRole('button', { name, exact: true }).first().click();
  const download = async (extension: string) => {
    await inDialog('Download');
    const file = join(app.profileFolder, 'downloads', `Checkout redesign-First.${extension}`);
    await expect.poll(() => existsSync(file)).toBe(true);
    await inDialog('Close');
    await again.getByRole('dialog').waitFor({ state: 'detached' });
    return file;
  };
  const colorsIn = async (picture: string | Buffer) => {
    // The first point lies in the copy near the upper left. The second lies 200 to the right of
    // and 200 below the corner of the moved tile at 2600, 1800, well inside its 400 by 300. If the
    // picture ended before that, sharp would fail to extract the pixel.
    const pixels = [
      { left: 200, top: 250, width: 1, height: 1 },
      { left: 2800, top: 2000, width: 1, height: 1 },
    ];
    // Without the alpha channel a pixel has three bytes, so pure red reads ff0000 whether or not
    // the picture has transparency.
    return Promise.all(pixels.map(async (pixel) => (await sharp(picture).extract(pixel).removeAlpha().raw().toBuffer()).toString('hex')));
  };
  await again.keyboard.press('Control+e');
  expect(await colorsIn(await download('png'))).toEqual(['ff0000', 'ff0000']);
  await again.getByRole('button', { name: 'Export', exact: true }).click();
  await again.getByRole('menuitem', { name: 'PDF…', exact: true }).click();
  await inDialog('Export');
  // At 72 dots per inch one pixel equals one PDF point, so the points used for the PNG serve here
  // too. Without an output name pdftoppm writes to standard output; the buffer limit of 256 MiB
  // makes room for a picture far above Node's default.
  const printed = execFileSync('pdftoppm', ['-png', '-r', '72', await download('pdf')], { maxBuffer: 2 ** 28 });
  expect(await colorsIn(printed)).toEqual(['ff0000', 'ff0000']);
});

test('one types at once where the double click was, a form tells of its submit, and a copy in either project has a life of its own', async () => {
  // Stores the first field's value joined with the label of the button that submitted the form, so
  // Ada sent with Add becomes AdaAdd. The label proves that the submitter is known even when Enter
  // sends the form.
  const names = (
    title: string,
  ) => `<title>${title}</title><h1>${title}</h1><form><input required aria-label="Name"><input type="email" aria-label="Mail">
    <button>Add</button></form><p></p><script>
    document.querySelector('form').onsubmit = (event) => {
      event.preventDefault();
      quazel.set({ names: [...(quazel.state.names ?? []), event.target[0].value + event.submitter.textContent] });
    };
    quazel.onState(({ names = [] }) => { document.querySelector('p').textContent = names.join(' and ') || 'Nobody'; });
  </script>`;
  const model = await startModel(names('First'));
  const [id, app] = [crypto.randomUUID(), await shareApplication({ settings: model.settings })];
  const { editor } = await openProject(app, [tile(id)]);
  // A UUID may begin with a digit, which CSS does not allow right after a hash sign, so the id is
  // matched as an attribute. The helpers ask and inside build hash selectors and are not used here
  // for that reason.
  const first = insideArtifact(editor, `[id="${id}"]`);
  await editor.locator(`[id="${id}"]`).getByRole('button', { name: 'Make one with AI' }).click();
  await typeInField(editor, 'names');
  await editor.keyboard.press('Enter');
  await whenShown(first.getByText('Nobody'));
  const type = async (words: string) => {
    await editor.keyboard.type(words);
    await editor.keyboard.press('Enter');
  };
  const { x, y, width, height } = await boxOf(first.getByLabel('Name'));
  // The mouse goes to the middle of the Name field itself, since one double click has to enter the
  // artifact and put the focus into that field.
  await editor.mouse.dblclick(x + width / 2, y + height / 2);
  // Keys typed before the field has the focus would go to the board.
  await expect.poll(() => first.getByLabel('Name').evaluate((field) => field === document.activeElement)).toBe(true);
  await type('Ada');
  await first.getByText('AdaAdd').waitFor();
  // Three submits follow. The first is held back by the empty required field, the second by a mail
  // value that is no address, and the third goes through. The final text with exactly two names
  // shows that neither of the first two was stored.
  await first.getByLabel('Name').fill('');
  await first.getByRole('button', { name: 'Add' }).click();
  await first.getByLabel('Name').fill('Lin');
  await first.getByLabel('Mail').fill('no address');
  await first.getByRole('button', { name: 'Add' }).click();
  await first.getByLabel('Mail').fill('lin@example.com');
  await first.getByRole('button', { name: 'Add' }).click();
  await first.getByText('AdaAdd and LinAdd').waitFor();

  await editor.keyboard.press('Escape');
  await editor.waitForFunction(() => !qz_main.editorController?.inside);
  await editor.keyboard.press('Control+c');
  await editor.keyboard.press('Control+v');
  // The id of the pasted tile is not known, so it is found as the one that is not the first. This
  // works as long as the board holds two tiles.
  const others = `.qzWFCompCls:not([id="${id}"])`;
  await whenShown(insideArtifact(editor, others).getByText('AdaAdd and LinAdd'));
  model.say(JSON.stringify({ title: null, changes: [{ do: 'write', line: 1, text: names('Second').split('\n')[0] }] }));
  await editor.locator('.editor-settings').getByRole('button', { name: 'Modify current artifact' }).click();
  await typeInField(editor, 'Another title');
  await editor.keyboard.press('Enter');
  await whenShown(insideArtifact(editor, others).getByRole('heading', { name: 'Second' }));
  await editor.evaluate(() => qz_main.editorController?.saveProject());
  await editor.reload();
  // After saving and loading again the original still has its old heading, so the change stayed
  // with the copy.
  await whenShown(first.getByRole('heading', { name: 'First' }));

  // Somebody else's, who sees nothing of the first.
  const { editor: other } = await openProject(app, [], 'mindcove');
  // The clipboard still holds the original, copied before the change. Its names arrive in the
  // other project, so the shared state travels with the copy.
  await other.locator('#qzclipboard').press('Control+v');
  await whenShown(insideArtifact(other, '.qzWFCompCls').getByText('AdaAdd and LinAdd'));
});

/** Somebody who would like to hear what an application knows. */
async function startOtherHost() {
  const asked: unknown[] = [];
  const other = createServer(({ url }, response) => {
    // Each request is noted, whatever its path, and gets an empty reply. The tests expect this
    // list to stay empty.
    asked.push(url);
    response.end();
  });
  // Port 0 lets the system pick a free one, and the number is known only once the server listens,
  // so that is awaited before the address is read.
  await once(other.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void other.close());
  return { host: `http://127.0.0.1:${(other.address() as AddressInfo).port}`, asked };
}

test('what an application knows goes to no other host; in a local file it opens for who sees its project, and none can be made', async () => {
  const { host, asked } = await startOtherHost();
  // Tries many ways by which a page can reach a host, each with a path of its own, so that an
  // unexpected entry in the list names the way that got through. The fetch comes last and its
  // failure writes the text that the test waits for; by then the others have been started.
  const curious = `<!doctype html><title>Curious</title><p></p><script>
    const add = (name, fields) => document.body.append(Object.assign(document.createElement(name), fields));
    add('img', { src: '${host}/picture' });
    add('audio', { src: '${host}/sound', preload: 'auto' });
    add('script', { src: '${host}/script' });
    add('link', { rel: 'stylesheet', href: '${host}/style' });
    add('iframe', { src: '${host}/frame' });
    add('iframe', { srcdoc: '<script>location = "${host}/within"<\\/script>' });
    add('link', { rel: 'prefetch', href: '${host}/ahead' });
    try { parent.location = '${host}/around'; } catch {}
    fetch('${host}/words').catch(() => { document.querySelector('p').textContent = 'Nobody hears'; });
  </script>`;
  const model = await startModel(curious);
  const app = await shareApplication({ signedIn: true, settings: model.settings });
  const { editor: ada } = await openProject(app, [tile()]);
  await ask(ada, 'a curious one');
  await expect.poll(() => textIn(ada)).toBe('Nobody hears');
  await ada.locator('#a').click({ position: { x: 200, y: 10 } });
  await ada.keyboard.press('Control+c');
  const editor = await openNewFile(app, join(app.profileFolder, 'board.qz'));
  await editor.keyboard.press('Control+v');
  await expect.poll(() => insideArtifact(editor, '.artifact-view').locator('p').textContent()).toBe('Nobody hears');
  // The list is read after both the project and the local file have shown the text, so it covers
  // both.
  expect(asked).toEqual([]);
  await editor.evaluate(() => qz_main.editorController?.invokeComponent('QZ_Artifact_ID', 'new', 20, 20));
  await editor.getByText('none can be made in a local file').waitFor();
});

test('an application that leads its frame to another host is brought back, for a visitor too, and nothing gets there', async () => {
  const { host, asked } = await startOtherHost();
  // The paragraph shows the time at which this document began to load, so a changed text means
  // that the page was loaded anew. One way out is a plain link; the other is a script that takes
  // what it knows about the people along in the query.
  const leaver = `<!doctype html><title>Leaver</title><p></p><a id="link" href="${host}/link">Link</a><button id="address">Address</button><script>
    document.querySelector('p').textContent = performance.timeOrigin;
    address.onclick = () => { location = '${host}/address?' + JSON.stringify(quazel.people); };
  </script>`;
  const model = await startModel(leaver);
  const { app, ada, project, projects, user } = await openTogether('Editor', [tile()], model.settings);
  await ask(ada, 'one that leaves');
  await whenShown(inside(ada).getByText('Address'));
  await projects.updateProjectPublic(user, { id: project.id, share: true }, null);
  await ada.evaluate(() => qz_main.editorController?.saveProject());
  const stranger = await openStranger();
  await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
  await ada.locator('#a').dblclick();
  // For both ways, notes the load time, leaves, and waits for a different one. The application
  // must have come back before the next way can be tried.
  const leaveTwice = async (window: Page) => {
    for (const way of ['Address', 'Link']) {
      const before = await textIn(window);
      const click = inside(window).getByText(way).click();
      // The frame may be gone before the click has ended.
      await click.catch(() => {});
      await expect.poll(() => textIn(window)).not.toBe(before);
    }
  };
  await Promise.all([ada, stranger].map(leaveTwice));
  expect(asked).toEqual([]);
});
