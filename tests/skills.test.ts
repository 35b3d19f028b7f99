/*
 * Follows skills, which are stored instructions for the AI, from choosing one to what the model is
 * sent. The tests cover the skills offered for a chart, the AI box of a board, skills shared in a
 * team, and a skill drafted by the model itself. Where an answer is needed, a local model gives a
 * fixed one, so the expected texts are known beforehand; elsewhere the AI is switched off. Most
 * steps wait for a visible result before the next press, because the panels replace one another.
 */
import { mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import { joinTeam } from './harness/join-team.ts';
import { openProject } from './harness/open-project.ts';
import { openTogether } from './harness/open-together.ts';
import { keepToLookAt, photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { shareModel } from './harness/share-model.ts';

/**
 * Without the exact match, 'Skills' would also find 'All Skills' and 'Back to the skills', and a
 * click on several matches fails. A pattern is not affected by the flag.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();

const chart = `<component type="QZ_VerticalBarChart" eid="chart" cid="chart" x="300" y="200" w="400" h="300"><settings></settings></component>`;

/**
 * The argument is the AI setting itself: 'off' by default, or the address of a local model for
 * tests that need answers.
 */
async function openBoard(QZ_AI = 'off'): Promise<Page> {
  const { editor } = await openProject(await shareApplication({ settings: { QZ_AI } }), [chart], 'mindcove');
  return editor;
}

test('a prompt takes a skill for what its component shows', async () => {
  const board = await openBoard();
  await board.locator('[id="chart"], [data-cid="chart"]').first().click();
  await board.locator('.editor-quick-settings').getByRole('button', { name: 'AI', exact: true }).click();
  await board.getByRole('menuitem', { name: /Generate new/ }).click();
  await photograph(board, 'prompt');
  await press(board, 'Apply a skill');
  await board.getByText('Honest chart').waitFor();
  await photograph(board, 'scoped');
  // The board shows a chart, so the list is narrowed to the one skill that suits it.
  await expect.poll(() => board.locator('.skill-card').count()).toBe(1);
  await press(board, 'Apply Honest chart');
  await board.getByPlaceholder('What should the chart show?').waitFor();
  await photograph(board, 'applied');
});

test('the AI box begins a prompt, and Veka takes it', async () => {
  // Each request gets the same sentence, since this test looks at what is asked and not at the
  // answer.
  const model = await shareModel(() => 'Here you are.');
  const board = await openBoard(model.url);
  await board.keyboard.press('/');
  await press(board, 'Mind map');
  await press(board, 'Mind map prompts');
  await board.getByRole('menuitem', { name: 'Holiday' }).click();
  await photograph(board, 'ai-box');
  await press(board, 'Prompt library');
  await board.locator('#qzPromptLibraryListing .qz-row').first().waitFor();
  await photograph(board, 'prompt-library');
  await press(board, 'Back to the prompt');
  await press(board, 'Skills');
  await board.getByRole('button', { name: 'All Skills' }).waitFor();
  await photograph(board, 'categories');
  await press(board, 'All Skills');
  await board.getByText('Plain words').waitFor();
  await photograph(board, 'all');
  await press(board, 'New skill');
  await photograph(board, 'form');
  await press(board, 'Back to the skills');
  await press(board, 'Describe a skill');
  await photograph(board, 'draft');
  await press(board, 'Back to the skills');
  await press(board, 'Apply Plain words');
  await board.locator('#qzMindcoveAIBoxRecipeIndicator').waitFor();
  await photograph(board, 'ai-box-skill');
  await press(board, 'Generate');
  // The conversation shows the prompt by its title, which proves that the one picked as 'Holiday'
  // survived the detour through the library and the skills.
  await board.locator('.qz-said', { hasText: 'Generate new: Mind map for planning a holiday' }).waitFor();
  await photograph(board, 'asked');
});

const button = `<component type="QZ_Rectangle2" eid="box" cid="box" x="60" y="60" w="200" h="80"><settings><property name="text" type="String">Send</property></settings></component>`;
const photo = `<component type="QZ_ImageComp" eid="photo" cid="photo" x="60" y="200" w="120" h="80"><settings><property name="imageID" type="String">dot</property></settings></component>`;
const dot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

test('skills of the wireframing editor: a colleague has them too, an agent gets a folder, a coding tool a prompt', async () => {
  const { app, user, member, project, ada, grace, second } = await openTogether('Editor', [button, photo], { QZ_AI: 'off' });
  const service = await app.service();
  // A guest, with whom only a project was shared, has none of the team's skills.
  await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(user.company, { id: 'team', title: 'Team' }, user);
  // The team is created just above under the id 'team', and that has to come first. Grace can find
  // the skill under 'Your team' later because of this membership.
  await joinTeam(service, user, 'team', member);
  // The uid equals the imageID in the photo component's settings; that is how the component finds
  // the uploaded picture, and why the address further down ends in /dot.
  const picture = { project: project.id, uid: 'dot', filename: 'dot.png', mime: 'image/png' };
  await service.upload(user, 'upload', picture, new Uint8Array(Buffer.from(dot, 'base64')));
  await ada.keyboard.press('Control+j');
  await press(ada, 'Skills');
  await press(ada, 'New skill');
  await ada.getByLabel('Name').fill('House forms');
  await ada.getByLabel('Instructions').fill('One column. Labels above their fields.');
  await ada.getByLabel('Hint in the prompt').fill('Which form?');
  await press(ada, 'Create Skill');
  await ada.getByText('House forms').waitFor();
  await photograph(ada, 'own');
  await press(ada, 'Apply House forms');
  await ada.getByPlaceholder('Which form?').waitFor();

  await grace.keyboard.press('Control+j');
  await press(grace, 'Skills');
  await grace.getByRole('tab', { name: 'Your team' }).click();
  await press(grace, 'More about House forms');
  await photograph(grace, 'team');
  // The skill is Ada's, so Grace may use it but is offered no Delete. The menu stays open for the
  // entry pressed below.
  await expect.poll(() => grace.getByRole('menuitem', { name: 'Delete' }).count()).toBe(0);
  const folder = await mkdtemp(join(tmpdir(), 'quazel-skill-'));
  // The answer goes to the second application, which is the one Grace works in. The chosen path
  // becomes a folder with SKILL.md inside, and the temporary parent is new for each run.
  await second.answer('showSaveDialog', join(folder, 'house-forms'));
  await grace.getByRole('menuitem', { name: /Save as agent skill/ }).click();
  await grace.getByText('~/.claude/skills/house-forms/SKILL.md').waitFor();
  await photograph(grace, 'guide');
  expect(await readFile(join(folder, 'house-forms', 'SKILL.md'), 'utf8')).toContain('Labels above their fields.');
  await press(grace, 'Back to the skills');
  await grace.getByRole('tab', { name: 'Public library' }).click();
  // A skill of the team appears among the recent ones even while the tab of the public library is
  // open.
  await grace.locator('#qzSkillsRecentSection', { hasText: 'House forms' }).waitFor();
  await photograph(grace, 'recent');
  await grace.keyboard.press('Escape');

  await ada.locator('[data-cid="box"], [id="box"]').first().click({ button: 'right' });
  await ada.getByRole('menuitem', { name: /Copy as prompt/ }).click();
  await photograph(ada, 'prompt-input');
  await press(ada, 'Prepare the prompt');
  await ada.getByText('Copy the prompt for:').waitFor();
  await photograph(ada, 'prompt-tools');
  // Copying is caught inside the page, so the test neither needs nor changes the system's
  // clipboard. It has to be in place before a tool is pressed. Until then the helper below reads
  // the word 'undefined', which matches no pattern.
  await ada.evaluate(() => {
    navigator.clipboard.writeText = async (text) => void Object.assign(window, { copied: text });
  });
  const copied = () => ada.evaluate(() => String(Reflect.get(window, 'copied')));
  await press(ada, 'Claude Code');
  await expect.poll(copied).toMatch(/http\S+design\.png/);
  const prompt = await copied();
  const [address = ''] = /http\S+design\.png/.exec(prompt) ?? [];
  // The picture is fetched from the test's own process, without the browser's session, just as a
  // coding tool would have to fetch it.
  const reply = await fetch(address);
  expect([reply.status, reply.headers.get('content-type'), prompt.includes('>Send<')]).toEqual([200, 'image/png', true]);
  await keepToLookAt('design.png', new Uint8Array(await reply.arrayBuffer()));
  await press(ada, 'Lovable');
  // This tool is told of an attachment instead of an address. The poll matters, because the text
  // for the former tool is still held until the new one replaces it.
  await expect.poll(copied).toContain('It is attached to this message.');
  await press(ada, 'Done');

  await ada.locator('[data-cid="photo"], [id="photo"]').first().click({ button: 'right' });
  await ada.getByRole('menuitem', { name: /Copy as prompt/ }).click();
  await ada.getByText('Picture', { exact: true }).click();
  await press(ada, 'Prepare the prompt');
  await press(ada, 'Claude Code');
  // The word boundary ends the address right after the picture's uid, so a longer name that merely
  // begins with dot does not count.
  await expect.poll(copied).toMatch(/http\S+\/dot\b/);
  const other = await copied();
  const [used = ''] = /http\S+\/dot\b/.exec(other) ?? [];
  // With 'Picture' chosen, the prompt has to point to the uploaded image itself and not to a
  // rendered design.
  expect([(await fetch(used)).status, other.includes('design.png')]).toEqual([200, false]);
});

test('the AI drafts a skill, the next chart follows it, and a block of HTML is looked at before it is added', async () => {
  const draft = {
    name: 'Calm charts',
    description: 'Few bars',
    instructions: 'Use at most three bars, and say the unit in the title.',
    question: 'Which numbers?',
    picture: 'bar chart',
    tags: ['data'],
  };
  // Inside this test the name means the model's answer. The markup of the same name above is still
  // what openBoard places, since that function sees only the outer one.
  const chart = { title: 'Rain in mm', labels: ['May', 'June'], series: [{ name: 'Oslo', values: [53, 68] }] };
  // The script is there on purpose, to see that it does not reach the added component. The class
  // w-64 is 64 steps of 4 pixels, which gives the width of 256 expected at the end.
  const block = { title: 'Hours', html: '<div class="w-64 bg-white p-4"><script>alert(1)</script><p>Open from nine</p></div>' };
  // The first message tells which kind of request it is: one for a skill gets the draft, one for a
  // piece of a web page gets the block, and anything else, even a request without messages, gets
  // the chart.
  const model = await shareModel(({ messages }) => {
    const [{ content } = { content: '' }] = messages;
    return JSON.stringify(
      /instructions that an AI follows/.test(String(content)) ? draft : /one piece of a web page/.test(String(content)) ? block : chart,
    );
  });
  const board = await openBoard(model.url);
  await board.locator('[id="chart"]').click();
  await board.locator('.editor-quick-settings').getByRole('button', { name: 'AI', exact: true }).click();
  await board.getByRole('menuitem', { name: /Generate new/ }).click();
  await press(board, 'Apply a skill');
  await press(board, 'Describe a skill');
  await board.getByLabel('Describe the skill').fill('charts that are calm');
  await press(board, 'Draft the skill');
  await expect.poll(() => board.getByLabel('Name').inputValue()).toBe('Calm charts');
  await photograph(board, 'drafted');
  await press(board, 'Create Skill');
  await press(board, 'Apply Calm charts');
  await board.getByPlaceholder('Which numbers?').fill('Rain in Oslo');
  await board.keyboard.press('Enter');
  await board.getByText('Rain in mm').waitFor();
  // The latest request must carry the instructions of the applied skill, not only the words typed
  // into the prompt.
  expect(JSON.stringify(model.asked.at(-1)?.messages)).toContain('at most three bars');
  await photograph(board, 'followed');

  await board.evaluate(async () => (await qz_main.editorController?.use('aiToolPanels'))?.openToolType('generate_block'));
  // The first press is made with an empty prompt and has to end in a notice. Only after that is
  // dismissed can the field be filled.
  await press(board, 'Generate');
  await board.getByRole('alertdialog', { name: 'A text prompt is required' }).waitFor();
  await press(board, 'OK');
  await board.locator('#qzBYOCGenerateWithAIPrompt').fill('opening hours');
  await press(board, 'Generate');
  // The preview is a document of its own in a frame, so a search in the board's page would not
  // find its text.
  await board.frameLocator('#qzBYOCGenerateWithAIPreviewFrame iframe').getByText('Open from nine').waitFor();
  await photograph(board, 'block');
  await press(board, 'Add to the page');
  const added = () =>
    board.evaluate(() => {
      // Before the block is added nothing is found and the result is undefined, so the poll goes
      // on until the component exists.
      const found = qz_main.editorController?.page?.childComponents.data.find(({ NAME }) => NAME === 'QZ_BYOC');
      return found && { width: found.width, hasScript: /script|alert/.test(String(Reflect.get(found, 'text'))) };
    });
  await expect.poll(added).toEqual({ width: 256, hasScript: false });
  await photograph(board, 'block-added');
});
