/*
 * Plays a co-editor's part against an open editor. othersChange reads a power-up's document,
 * applies one of its named changes and hands the whole new text to takeFromOthers, which passes it
 * through a SharedPage to the page. It finds the editor in the global qz_main, so that must be set
 * first.
 */
import type { DocumentChanges } from '#contract/powerups/document.ts';
import type { Change } from '#contract/rooms/changes.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { PowerUp } from '../powerups/base/PowerUp.ts';
import { OwnEdits } from '../room/OwnEdits.ts';
import { SharedPage } from '../room/SharedPage.ts';

/** A co-editor's change of the open page arrives. */
export async function takeFromOthers(editor: EditorController, change: Change): Promise<void> {
  const { page } = editor;
  if (!page) throw new Error('No page is open');
  // Comes before the removal, while the components are still on the page.
  if (change.type === 'removeComponents') editor.leaveInside(change.cids);
  const shared = new SharedPage(page, new OwnEdits('us'), 0);
  await shared.prepare(change);
  await shared.take({ cmd: 'changesync', changeobj: change, seq: 1 } as never);
  editor.followWriting();
}

/** A co-editor does one of its changes to the document of a power-up. */
export async function othersChange(
  powerUp: Pick<PowerUp<unknown, DocumentChanges<never>>, 'changes' | 'cid' | 'mergedTexts'>,
  name: string,
  ...fields: readonly unknown[]
): Promise<void> {
  const [propName] = powerUp.mergedTexts;
  const { form, data, readText } = powerUp as unknown as { form: PowerUp['form']; data: string; readText(text: string): unknown };
  // Taken off its object, the method has lost its `this`, so it is given back here.
  const document = readText.call(powerUp, data);
  const change = Reflect.get(powerUp.changes, name) as (document: unknown, ...fields: readonly unknown[]) => unknown;
  // The change works on the document in place; its answer isn't used.
  change(document, ...fields);
  await takeFromOthers(
    qz_main.editorController as EditorController,
    { type: 'propSingle', cid: powerUp.cid, propName, propValue: form.write(document) } as Change,
  );
}
