/*
 * Follows one frame of a storyboard through its dialogs while two people have it open. Ada adds a
 * character, has pictures generated for it and for the frame, and uploads a sound; Grace comments
 * on the same frame and must see Ada's choice appear. The pictures come from a local painter, so
 * the outcome does not depend on a real AI. On the way the screens are photographed at fixed
 * points.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { encodeDocument } from '#contract/powerups/document.ts';
import { openTogether } from './harness/open-together.ts';
import { photograph } from './harness/photograph.ts';
import { startPainter } from './harness/start-painter.ts';

const story = {
  scenes: [
    {
      id: 's',
      title: 'Main Story',
      frames: [
        { id: 'a', title: 'The find', description: 'Ida pulls a letter from behind a shelf. See example.com for more' },
        { id: 'b', title: 'The door', comments: [{ id: 'c', text: 'Closer?', author: 'Grace Hopper', authorEmail: 'grace@example.com' }] },
      ],
    },
  ],
  settings: {
    boardTitle: 'The late letter',
    storyboardSettings: {
      features: { enableCharacters: true, enableScenes: true },
      frameNumber: { format: 'padded', prefix: 'Shot' },
      customFields: [
        { id: 'camera', name: 'Camera', type: 'dropdown', options: ['Wide', 'Close', 'Medium'] },
        { id: 'seconds', name: 'Seconds', type: 'number', placeholder: '5' },
        { id: 'music', name: 'Music', type: 'audio' },
        { id: 'done', name: 'Filmed', type: 'checkbox' },
      ],
    },
  },
};

/**
 * The whole story travels as one encoded property of the component, so both windows begin with the
 * same scenes, fields and comment.
 */
const board = `<component type="QZ_StoryBoard_ID" eid="k" cid="k" x="20" y="60" w="1000" h="480">
  <settings><property name="storyboardData" type="String">${encodeDocument(story)}</property></settings></component>`;

const inside = (window: Page) => window.locator('.powerup');
/**
 * Takes the first match, because the same name may occur on more than one button.
 */
const button = (window: Page, name: string) => window.getByRole('button', { name, exact: true }).first();
const item = (window: Page, name: string) => window.getByRole('menuitem', { name, exact: true });

test('a frame gets a character whom the AI has drawn, and a sound, while a co-editor writes in it', async () => {
  // The AI is switched off as such, and only the making of pictures is given an address, that of
  // the painter.
  const { ada, grace } = await openTogether('Editor', [board], { QZ_AI: 'off', QZ_AI_PICTURES: await startPainter() });
  for (const window of [ada, grace]) {
    await window.setViewportSize({ width: 1500, height: 860 });
    await inside(window).waitFor();
    // The double click lands near the top of the component and opens it for editing, in both
    // windows.
    await window.locator('#k').dblclick({ position: { x: 500, y: 20 } });
  }
  await inside(ada).getByText('The find').click();
  await inside(grace).getByText('The find').click();
  await ada.getByLabel('Camera').selectOption('Close');
  await grace.getByRole('textbox', { name: 'Comment' }).fill('From below?');
  await grace.keyboard.press('Enter');
  // Grace's comment must reach Ada while she has the same frame open and has just changed a field
  // of it.
  await ada.getByText('From below?').waitFor();
  await photograph(ada, 'frame');

  // The button shows the field and its value; until someone is chosen the value is again
  // "Character", later it is "Ida".
  await button(ada, 'Character: Character').click();
  await photograph(ada, 'frame-character');
  await item(ada, 'Add Character').click();
  await ada.getByRole('dialog', { name: 'Character' }).getByRole('textbox', { name: 'Title' }).fill('Ida');
  await ada.keyboard.press('Enter');
  await button(ada, 'Generate with AI').click();
  // The prompt is filled in from the title just given, so the title has to be entered first.
  await expect.poll(() => ada.getByRole('textbox', { name: 'Prompt' }).inputValue()).toBe('A portrait of Ida');
  await photograph(ada, 'character');
  await ada.getByRole('textbox', { name: 'Prompt' }).press('Enter');
  await button(ada, 'View picture').waitFor();
  await ada.keyboard.press('Escape');
  // The new character was made in a view of its own, and has to be picked for the frame
  // afterwards.
  await button(ada, 'Frames').click();
  await inside(ada).getByText('The find').click();
  await button(ada, 'Character: Character').click();
  await ada.getByRole('menuitemcheckbox', { name: 'Ida' }).click();
  await button(ada, 'Character: Ida').waitFor();

  await button(ada, 'Generate with AI').click();
  await photograph(ada, 'frame-generate');
  await button(ada, 'Generate').click();
  await button(ada, 'View cover').waitFor();
  await button(ada, 'Select Audio: Music').click();
  // The chooser is awaited along with the click that opens it, so that the event is not missed.
  const [chooser] = await Promise.all([ada.waitForEvent('filechooser'), button(ada, 'Upload').click()]);
  await chooser.setFiles({
    name: 'song.mp3',
    mimeType: 'audio/mpeg',
    buffer: Buffer.from([0xff, 0xfb, 0x90, 0x64, ...Array(2000).fill(0)]),
  });
  await ada.getByText('song.mp3').waitFor();
  await photograph(ada, 'frame-full');
  // Grace's dialog has stayed open since the start, and takes over the character without being
  // opened again.
  await grace.getByRole('dialog', { name: 'Frame' }).getByRole('button', { name: 'Character: Ida' }).waitFor();
  await grace.keyboard.press('Escape');
  await photograph(grace, 'board');
});
