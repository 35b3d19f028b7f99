/*
 * Times the opening of a page full of Kanban boards against inserting the markup that such an
 * opening leaves behind. The boards share one encoded document and differ in id and place. A
 * first, untimed opening supplies the markup for the bare side, so it has to be complete before
 * the two are compared.
 */
import { encodeDocument } from '#contract/powerups/document.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { openEditor } from './support/editor.ts';
import { fromEmpty } from './support/opening.ts';

const columns = Array.from({ length: 3 }, (_, list) => ({
  id: `list${list}`,
  title: `List ${list}`,
  color: '#2196f3',
  cards: Array.from({ length: 9 }, (_, index) => ({
    id: `${list}-${index}`,
    title: `Card ${index}`,
    description: 'Some words, see example.com',
    priority: 'low',
    dueDate: '2027-03-05',
    labels: [{ color: '#61bd4f', text: 'Research' }],
    assignees: [{ name: 'Grace Okafor' }],
  })),
}));
const data = `<settings><property name="kanbanData" type="String">${encodeDocument({ columns, settings: {} })}</property></settings>`;
const count = amount(50, 2);
const boards = Array.from({ length: count }, (_, index) => {
  // Ten boards to a row: board 23 stands at x 2880 and y 2600, with 36 between neighbours and 100
  // between rows.
  const place = `x="${(index % 10) * 960}" y="${Math.floor(index / 10) * 1300}" w="924" h="1200"`;
  return `<component type="QZ_Kanban_ID" eid="c${index}" cid="c${index}" ${place}>${data}</component>`;
});
const text = `<component type="Page" w="0" h="0"><settings></settings><children>${boards.join('')}</children></component>`;

const editor = await openEditor();
editor.SCALE = 0.1;

async function open(): Promise<void> {
  await editor.show(text);
  await editor.whenLoaded(60_000);
  const shown = editor.canvas.pages.querySelectorAll('.kanban-card').length;
  // Three lists of nine cards make 27 a board, so 50 boards must show 1350. An opening that ends
  // too early thus fails instead of giving a time that is too good.
  if (shown !== count * 27) throw new Error(`Only ${shown} cards are drawn`);
}

await open();
/**
 * Read after the opening above has passed its count, else the bare side would insert less than
 * ours draws.
 */
const markup = editor.canvas.pages.innerHTML;

/** Opening a page of 50 Kanban boards with 27 cards each until all are drawn, against the bare browser inserting the finished markup. */
export default {
  limit: 2,
  ours: fromEmpty(editor, open),
  bare: fromEmpty(editor, () => {
    editor.canvas.pages.innerHTML = markup;
  }),
} satisfies Benchmark;
