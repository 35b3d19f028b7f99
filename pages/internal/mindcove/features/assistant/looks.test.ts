/*
 * Carries out editing steps on a test board of three notes, then checks the components themselves
 * and, for looks, what the board search reports of them. Each test opens its own board, so none
 * depends on another's changes. Edits in the model's form are parsed, shortened and then carried
 * out, while the other steps go straight to carryOut.
 */
import { expect, test } from 'vitest';
import { type BoardEdit, edit } from '#contract/ai/board-work.ts';
import { searchBoardComponents } from '#editor/generating/board/search.ts';
import { carryOut } from '#editor/generating/carry-out.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { editInShort } from '#service/ai/assistant/edit-in-short.ts';
import { openTestBoard, storedNote } from '../../testing/openTestBoard.ts';

async function open() {
  const { editor, page } = await openTestBoard(storedNote('a', 100, 200) + storedNote('b', 400, 200) + storedNote('c', 700, 200));
  const things = ['a', 'b', 'c'].map((cid) => ({ cid, type: 'QZ_Note2' }));
  // The last argument answers with nothing made and no problems, and the signal is never aborted
  // because its controller is not kept.
  const work = (...steps: Parameters<typeof carryOut>[2]) =>
    carryOut(editor, page, steps, new AbortController().signal, async () => ({ made: [], problems: [] }));
  const change = (given: Partial<BoardEdit>) => {
    // Ids count from one: id 1 is things[0], the note 'a'. The cast hides that an id beyond the
    // list gives undefined.
    const step = editInShort(edit.parse(given), (id) => things[id - 1] as (typeof things)[number]);
    return work({ do: 'edit', ...step, isFree: true });
  };
  const find = (cid: string) => page.getComponentByCID(cid) as QZ_Component & Record<string, unknown>;
  const told = (cid: string) => searchBoardComponents(page, { isWhole: true }).components.find((each) => each.cid === cid);
  return { page, things, work, change, find, told };
}

test('bold, alignment, edges, arrows and the order of things change as a model says it, and it reads them so', async () => {
  const { page, things, change, find, told } = await open();
  const { problems } = await change({
    change: [{ id: 1, bold: true, align: 'center', line: 'dashed', lineColour: '#E5484D', layer: 'front' }],
    connect: [{ from: 1, to: 2, line: 'dotted', heads: 'both', way: 'straight' }],
  });
  expect(problems).toEqual([]);
  expect(find('a')).toMatchObject({ fontWeight: 'bold', textAlign: 'center', borderType: 'dashed', borderColor: '#E5484D' });
  expect(told('a')).toMatchObject({ looks: 'bold, center, edge: dashed' });
  const arrow = page.childComponents.data.find(({ CONNECTOR }) => CONNECTOR) as QZ_Component;
  expect(arrow).toMatchObject({ arrowStyle: 'dotted', arrowHeadStart: 'arrowLeft', arrowHeadEnd: 'arrowRight', arrowType: 'line' });
  // The end of the list is the front, so a, b, c becomes b, c, a. The new arrow is a child of the
  // page too and has to be left out.
  expect(page.childComponents.data.filter(({ CONNECTOR }) => !CONNECTOR).map(({ cid }) => cid)).toEqual(['b', 'c', 'a']);
  // The arrow becomes the fourth thing, which is what lets the next change address it as id 4.
  things.push({ cid: arrow.cid, type: arrow.NAME });
  expect(
    (
      await change({
        change: [
          { id: 4, line: 'solid', heads: 'end' },
          { id: 1, layer: 'back', bold: false },
        ],
      })
    ).problems,
  ).toEqual([]);
  expect(arrow).toMatchObject({ arrowStyle: 'solid', arrowHeadStart: 'noArrowLeft' });
  expect([page.childComponents.data[0]?.cid, find('a').fontWeight]).toEqual(['a', 'normal']);
});

test('a shape of the library is filled with another colour, and tells it', async () => {
  const { page, work, told } = await open();
  const shape = await qz_main.editorController?.newComponent('QZ_ImageComp');
  Object.assign(shape ?? {}, { imageID: '/shapes/general/decision.svg', currentColorsData: '{"#ffffff":"#fdf1d3","#1f2925":"#5B6B64"}' });
  page.addComponent(shape as QZ_Component);
  const cid = shape?.cid ?? '';
  const { problems } = await work({ do: 'edit', c: [{ id: cid, fc: ['#FFD6D6'], ft: 'solid' }], removed: [], isFree: false });
  expect([problems, told(cid)]).toEqual([[], expect.objectContaining({ color: '#FFD6D6' })]);
  // Only the value under #ffffff changes, from #fdf1d3 to #FFD6D6. The keys and the second pair
  // must stay as they were.
  expect(JSON.parse(String(Reflect.get(shape ?? {}, 'currentColorsData')))).toEqual({ '#ffffff': '#FFD6D6', '#1f2925': '#5B6B64' });
});

test('a copy lies beside what it was made of, and one undo takes it away', async () => {
  const { page, work, find } = await open();
  const before = page.formXML();
  const { made, takeBack } = await work({ do: 'copy', cids: ['a'] });
  expect(made).toEqual([expect.objectContaining({ text: find('a').text })]);
  expect([made[0]?.cid === 'a', page.childComponents.size()]).toEqual([false, 4]);
  // Array elements are evaluated from left to right, so takeBack has run before formXML reads the
  // page.
  expect([takeBack(), page.formXML()]).toEqual([true, before]);

  const other = await work({ do: 'copy', cids: ['a', 'b'], c: [{ id: 'b', text: 'Other' }] });
  // The stored notes have cids of one letter, so a longer cid marks a copy.
  const copies = page.childComponents.data.filter(({ cid }) => cid.length > 1).map((copy) => String(Reflect.get(copy, 'text')));
  // Both sides are sorted because the order of the copies does not matter here. The new text is
  // given under the source's id 'b', yet must reach only its copy.
  expect([copies.sort(), find('b').text === 'Other']).toEqual([[find('a').text, 'Other'].sort(), false]);
  expect([other.takeBack(), page.formXML()]).toEqual([true, before]);
});
