/*
 * Opens a small project in a test editor and follows one symbol instance from its outdated text to
 * the master's, counting the fetches on the way.
 */
import { expect, test, vi } from 'vitest';
import { openTestEditor } from '../openTestEditor.ts';

const rectangle = (attributes: string, text: string) =>
  `<component type="QZ_Rectangle2" ${attributes}><settings><property name="text" type="String">${text}</property></settings></component>`;
/**
 * `symbolcid` names the `cid` of the component in the master, whose text is 'new' while this one
 * still has 'old'.
 */
const instance = rectangle('eid="i" cid="i" groupid="g" symbol="s1" symbolcid="m"', 'old');
const page = `<component type="Page"><settings></settings><children>${instance}</children><qzgroup id="g" symbol="true" symbolid="s1"></qzgroup></component>`;
const master = `<library version="1.0">${rectangle('eid="m" cid="m"', 'new')}</library>`;

test('an opened page shows what changed in its symbols; only masters that it uses are fetched, and once', async () => {
  const loadSymbols = vi.fn(async () => [{ id: 's1', data: master }]);
  const projectXML = '<qzproject><page eid="a" pageName="a" updatedSymbols="s1,s2"></page><page eid="b" pageName="b"></page></qzproject>';
  const { editor, pageOf } = await openTestEditor({ a: page, b: '' }, projectXML, 'Owner', { loadSymbols });
  // The project lists s1 and s2 as updated, but the page has only s1, so the one call gets ['s1'].
  // Taking over the master's text leaves no undo step.
  expect([document.querySelector('.qzWFCompCls')?.textContent, loadSymbols.mock.calls, editor.page?.undo.length]).toEqual([
    'new',
    [[['s1']]],
    0,
  ]);
  await editor.viewPage(pageOf('b'));
  await editor.viewPage(pageOf('a'));
  expect(loadSymbols).toHaveBeenCalledOnce();
  // Saving the page empties its list of updated symbols.
  await editor.savePage(pageOf('a'));
  expect(pageOf('a').updatedSymbols).toBe('');
});
