/*
 * Plays a window whose own persona edits are still unconfirmed when a persona of another writer
 * arrives. The edits are queued in `OwnEdits`, repeated on the tree, and handed to `confirm` one
 * by one after `take` has run.
 */
import { expect, test } from 'vitest';
import type { NumberedEdit } from '#contract/rooms/edits.ts';
import { readSidebarPersonas, type SidebarRecord, sidebarSection } from '../model/saved/sidebar-personas.ts';
import { canvasAtHand } from '../testing/canvas-at-hand.ts';
import { OwnEdits } from './OwnEdits.ts';
import { SharedTree } from './SharedTree.ts';

test('a new persona keeps what was written in it, and one that was deleted stays away, when the service tells late that it has them', async () => {
  const { editor } = await canvasAtHand();
  const own = new OwnEdits('ada');
  const tree = new SharedTree(editor, own, 0);
  const act = (op: 'upsert' | 'delete', record: SidebarRecord) => own.add({ cmd: 'sidebarConceptBuilder', op, record }, '');
  act('upsert', { cid: 'kept', eid: 'a', characterBio: 'First' });
  act('upsert', { cid: 'gone', eid: 'b' });
  act('upsert', { cid: 'kept', characterBio: 'Second' });
  act('delete', { cid: 'gone' });
  tree.repeat(own.of(''));
  const record = { cid: 'hers', eid: 'c', characterBio: 'Of Grace' };
  tree.take({ cmd: 'sidebarConceptBuilder', op: 'upsert', record, document: '', writer: 'grace', number: 1, seq: 1 } as NumberedEdit);
  // Grace's edit holds seq 1, so the four own edits get 2 to 5. The first has an `eid` and moves
  // 'kept' behind Grace's persona; the third has none and moves nothing.
  for (const number of [1, 2, 3, 4]) tree.confirm(number + 1, own.confirm({ document: '', writer: 'ada', number }));
  const shown = readSidebarPersonas(editor.projectSections.get(sidebarSection)).map(({ characterBio }) => characterBio);
  expect(shown).toEqual(['Of Grace', 'Second']);
});
