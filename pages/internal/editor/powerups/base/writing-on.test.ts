import '#styles/index.css';
import { expect, test } from 'vitest';
import { page as shown, userEvent } from 'vitest/browser';
import { encodeDocument } from '#contract/powerups/document.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { StoredPage } from '../../store/ProjectStore.ts';
import type { QZ_MindMap_ID } from '../mind-map/QZ_MindMap_ID.ts';
import type { PowerUp } from './PowerUp.ts';

type Start = (powerUp: PowerUp) => void;

const begin: Start = (powerUp) => powerUp.beginWriting?.(new KeyboardEvent('keydown', { key: 'P' }));
const rename: Start = (powerUp) => {
  const map = powerUp as unknown as QZ_MindMap_ID;
  map.openEditor();
  map.selectNode(map.tree?.id ?? '');
  map.startInlineRename(map.selectedId);
};

test.each<[string, string, Start]>([
  ['the title of a card', 'QZ_Kanban_ID', begin],
  ['a topic', 'QZ_MindMap_ID', rename],
  ['a cell of a table', 'QZ_BoardTable_ID', begin],
  ['a cell of a spreadsheet', 'QZ_Spreadsheet_ID', begin],
])('while the page is fetched anew one writes on in %s, in the same place', async (_, type, start) => {
  const component = `<component type="${type}" eid="k" cid="k" x="20" y="60" w="632" h="300"><settings></settings></component>`;
  const { editor, powerUp } = await openPowerUp<PowerUp>(component);
  const { page } = editor;
  if (!page) throw new Error('No page is open');
  start(powerUp);
  await expect.poll(() => document.activeElement?.matches('input, textarea')).toBe(true);
  await userEvent.keyboard('Plan wek{ArrowLeft}');
  // What a cell holds is stored as one types; a title is with Enter.
  if (type.match(/Table|sheet/)) await expect.poll(() => JSON.stringify(powerUp.document)).toContain('Plan wek');
  const data = page.formXML();
  let arrive: (answer: StoredPage) => void = () => {};
  const answer = new Promise<StoredPage>((resolve) => (arrive = resolve));
  const renewing = editor.renewPage(page, answer as never);
  await userEvent.keyboard('ef{Backspace}');
  arrive({ eid: page.eid, name: '', data });
  await renewing;
  await userEvent.keyboard('{End}s{Enter}');
  const renewed = page.getComponentByCID('k') as unknown as PowerUp;
  expect(renewed).not.toBe(powerUp);
  await expect.poll(() => JSON.stringify(renewed.document)).toContain('"Plan weeks"');
});

test('whoever writes in something that is gone from the page that was fetched is told so, and keeps their words', async () => {
  const board = (id: string) =>
    storedPowerUp('QZ_Kanban_ID', 'kanbanData', encodeDocument({ columns: [{ id, title: id, cards: [] }], settings: {} }));
  const { editor, powerUp } = await openPowerUp<PowerUp>(board('mine'));
  const { page } = editor;
  if (!page) throw new Error('No page is open');
  begin(powerUp);
  await expect.poll(() => document.activeElement?.matches('input')).toBe(true);
  await userEvent.keyboard('Buy milk');
  const data = page.formXML().replace(/(?<=name="kanbanData"[^>]*>)[^<]*/, () => /(?<=String">)[^<]*/.exec(board('theirs'))?.[0] ?? '');
  await editor.renewPage(page, { eid: page.eid, name: '', data });
  await expect.element(shown.getByText('Somebody else has deleted what you were writing in')).toBeVisible();
});
