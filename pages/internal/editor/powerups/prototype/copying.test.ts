/*
 * Copies a prototype together with one of its two frames through writeCopy and readCopy, then adds
 * the result to the same page. Copies get ids of their own, so a reference to a frame that came
 * along has to follow its copy, while the rest of the stored record stays as it was.
 */
import '../../components/base/kinds.ts';
import { expect, test } from 'vitest';
import { encodeDocument } from '#contract/powerups/document.ts';
import { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { type Copy, readCopy, writeCopy } from '../../model/saved/copy-document.ts';
import { QZ_PrototypeLite_ID } from './QZ_PrototypeLite_ID.ts';

test('a copied prototype is made of the frames that were copied with it, and still shows what is stored', async () => {
  const page = new QZ_Page();
  Object.assign(globalThis, { qz_main: { editorController: { page } } });
  const named = () => ({ eid: crypto.randomUUID(), cid: crypto.randomUUID() });
  const [frame, other] = [new QZ_Rectangle2(), new QZ_Rectangle2()].map((each) => Object.assign(each, named()));
  const prototype = Object.assign(new QZ_PrototypeLite_ID(), named());
  const pointer = { cid: prototype.cid, version: '1', entry: 'index.html', token: 'secret', path: `prototype/${prototype.cid}/1` };
  // Two references are stored, but only the first frame goes into the copy below. The second
  // therefore has to keep its old cid.
  prototype.prototypeData = encodeDocument({ pointer, frameRefs: [frame?.cid, other?.cid] });
  for (const each of [frame, other, prototype]) if (each) page.addComponent(each);

  const copy = (await readCopy(writeCopy([frame as QZ_Rectangle2, prototype], page))) as Copy;
  const [copiedFrame, copied] = copy.addTo(page, {}) as [QZ_Rectangle2, QZ_PrototypeLite_ID];
  expect(copied.cid).not.toBe(prototype.cid);
  // The pointer still names the cid and path of the first prototype, which is where the stored
  // pages lie.
  expect(copied.readText(copied.prototypeData)).toEqual({ pointer, frameRefs: [copiedFrame.cid, other?.cid] });
});
