/*
 * Drives the whole application, in real windows, through writing, printing and sharing text on a
 * board. Both tests put parts on a board as markup and hand them to `openProject`. The first then
 * follows one project from its owner, who prints a text and shares the board, to a visitor in a
 * context of their own, and reads the results from the PDF and the clipboard. The second types in
 * pieces between uses of the tools, and compares the joined text.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { htmlEncode } from '#contract/markup.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { type Op, withOps } from '#contract/powerups/rich-text.ts';
import { glimpse } from './harness/glimpse.ts';
import { openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { shareApplication } from './harness/share-application.ts';

const red =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAoAAAAKCAYAAACNMs+9AAAAFUlEQVR42mP8z8BQz0AEYBxVSF+FABJADveWkH6oAAAAAElFTkSuQmCC';
/**
 * The list goes four levels deep because its marks alternate in print: "•" for One and Three, "-"
 * for Two and Four.
 */
const text = `# Launch plan\n\n![Red](${red})\n\n- [x] Interviews\n\n> A quote\n\n- One\n  - Two\n    - Three\n      - Four\n`;
/**
 * The JSON is full of quotes and can hold tags, which would otherwise be read as part of the
 * markup around it.
 */
const stored = (ops: readonly Op[]) => htmlEncode(JSON.stringify(withOps({}, ops)));
/**
 * `replace` changes only the first `>`, which is enough while the quote's is the only one in
 * `text`. In the operations, a line's format sits on the line break that ends it: "Notes" becomes
 * a heading through the "\n" after it, and "first();" becomes code the same way.
 */
const texts = [
  `<component type="QZ_Markdown2_ID" eid="m" cid="m" x="40" y="40" w="420" h="300"><settings><property name="markdowntext" type="String">${text.replace('>', '&gt;')}</property></settings></component>`,
  `<component type="QZ_CodeBlock_ID" eid="c" cid="c" x="500" y="40" w="400" h="300"><settings><property name="doctext" type="String">${encodeDocument({ blocks: [{ type: 'codemirror', content: 'const a = "<b>";' }], title: 'Sum' })}</property></settings></component>`,
  `<component type="QZ_Document_ID" eid="d" cid="d" x="40" y="440" w="420" h="300"><settings><property name="doctext" type="String">${stored(
    [
      { insert: 'Notes' },
      { insert: '\n', attributes: { header: 2 } },
      { insert: { qzhtmlframe: { block: '<html><b id="clock"></b><script>clock.textContent = "It is " + (1 + 1)</script></html>' } } },
      { insert: '\nfirst();' },
      { insert: '\n', attributes: { 'code-block': true } },
    ],
  )}</property></settings></component>`,
];

test('a document is printed, and a visitor copies code and opens a picture in full size but writes nothing', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, texts);
  const file = join(app.profileFolder, 'plan.pdf');
  // The answer has to be in place before the export asks where to save.
  await app.answer('showSaveDialog', file);
  await editor.locator('#m').click({ position: { x: 300, y: 30 } });
  await editor.locator('.editor-settings').getByRole('button', { name: 'Export', exact: true }).click();
  await glimpse(editor, 'PDF exported', () => editor.getByRole('menuitem', { name: 'PDF', exact: true }).click());
  expect(execFileSync('pdftotext', ['-layout', file, '-']).toString()).toMatch(
    /Launch plan\s+\[x\] +Interviews\s+A quote\s+• One\s+- Two\s+• Three\s+- Four/,
  );
  expect(execFileSync('pdfinfo', [file]).toString()).toMatch(/^Title: +Launch plan$/m);

  // Sharing goes straight to the service's manager, and must be done before the visitor opens the
  // address.
  await (await app.service())
    .manager<QZ_ProjectManager>('QZ_ProjectManager', user)
    .updateProjectPublic(user, { id: project.id, share: true }, null);
  const stranger = await openStranger();
  await stranger.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
  // The source holds only "It is " and a sum, so "It is 2" can appear only once the script in the
  // frame has run.
  await stranger.frameLocator('#d iframe').getByText('It is 2').waitFor();
  await stranger.locator('#d pre').hover();
  await glimpse(stranger, 'Copied code', () => stranger.locator('#d').getByRole('button', { name: 'Copy' }).click());
  await expect.poll(() => stranger.evaluate(() => navigator.clipboard.readText())).toBe('first();');
  await glimpse(stranger, 'Code copied to clipboard!', () => stranger.getByRole('button', { name: 'Copy Code' }).click());
  // The text differs from what was copied before, so the poll cannot pass on the old content. Its
  // `<b>` must come back as plain characters.
  await expect.poll(() => stranger.evaluate(() => navigator.clipboard.readText())).toBe('const a = "<b>";');
  await stranger.getByRole('img', { name: 'Red' }).click();
  await stranger.getByRole('dialog', { name: 'Picture viewer' }).waitFor();
  // The viewer has to close first, so that the double clicks below reach the texts.
  await stranger.keyboard.press('Escape');
  await stranger.getByText('Notes').dblclick();
  await stranger.keyboard.type('Mine');
  await stranger.getByText('Interviews').dblclick();
  await stranger.keyboard.type('Mine');
  // For the owner a double click opens one of these editors, as the next test relies on. None may
  // exist anywhere on the visitor's page.
  await expect.poll(() => stranger.locator('.cm-editor, .written-view').count()).toBe(0);
});

test('after a tool or a dialog that is cancelled, what one types next goes on in the text', async () => {
  const part = (type: string, id: string, place: string) =>
    `<component type="${type}" eid="${id}" cid="${id}" ${place} w="380" h="100"><settings></settings></component>`;
  const app = await shareApplication();
  const parts = [
    part('QZ_Markdown2_ID', 'm', 'x="60" y="120"'),
    part('QZ_CodeBlock_ID', 'c', 'x="500" y="120"'),
    part('QZ_Document_ID', 'd', 'x="60" y="300"'),
    part('QZ_Spreadsheet_ID', 's', 'x="500" y="300"'),
  ];
  const { editor } = await openProject(app, parts, 'mindcove');
  const tools = editor.getByRole('toolbar', { name: 'Quick settings' });
  const press = (name: string) => tools.getByRole('button', { name, exact: true }).click();
  const cancel = () => editor.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  // Keys go to whatever has the focus, not to a given part. No step clicks back into the text, so
  // a tool that kept the focus would leave a gap in the result.
  const type = (text: string) => editor.keyboard.type(text);
  /** The toolbar of one text may lie over the next. */
  const finish = async (id: string, text: string) => {
    await expect.poll(() => editor.locator(`#${id}`).innerText()).toContain(text);
    // The parts span x 60 to 880 and begin at y 120, so in the board's measures this point lies
    // beside and above them all.
    await editor.locator('.editor-holder').click({ position: { x: 1100, y: 60 } });
  };

  await editor.locator('#m').dblclick();
  await editor.locator('#m .written-view').waitFor();
  await type('one ');
  await press('Bold');
  await type('two');
  await finish('m', 'one two');

  await editor.locator('#c').dblclick({ position: { x: 200, y: 60 } });
  await editor.locator('#c .cm-editor').waitFor();
  await type('a');
  await press('Line numbers');
  await type('b');
  await tools.getByLabel('Language').selectOption({ label: 'CSS' });
  await type('c');
  await editor.locator('#c').getByRole('button', { name: 'Copy Code' }).click();
  await type('d');
  await finish('c', 'abcd');

  await editor.locator('#d').dblclick();
  await editor.locator('#d .written-view').waitFor();
  await type('one ');
  await press('More');
  await editor.getByRole('menuitem', { name: 'Label…' }).click();
  await cancel();
  await type('two ');
  // Selects the word just typed, which brings up the toolbar for selections.
  await editor.keyboard.press('Control+Shift+ArrowLeft');
  await editor.getByRole('toolbar', { name: 'Selection' }).getByRole('button', { name: 'Link', exact: true }).click();
  await cancel();
  // The selection outlasts the cancelled dialog, so this puts the caret at its end. Without it
  // "three" would replace "two " and leave "one three".
  await editor.keyboard.press('ArrowRight');
  await type('three');
  await finish('d', 'one two three');

  // `force` skips Playwright's checks that the cell can take the click, such as whether something
  // lies over it.
  await editor.locator('#s td[data-row="1"][data-col="1"]').dblclick({ force: true });
  await type('abc');
  await press('Bold');
  await type('d');
  await editor.keyboard.press('Enter');
  await finish('s', 'abcd');
});
