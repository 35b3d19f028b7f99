/*
 * Checks that deleting a pack, uninstalling a powerup and leaving a shared project each wait for
 * an answer in a dialog before the service is called. Every case runs its removal twice against
 * one canvas and one log of calls, first cancelled and then confirmed, so the log has to be empty
 * after the first round and hold one id after the second.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { leaveItem } from '#subjects/workspaces/items.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { PackController } from '../features/packs/PackController.ts';
import { PowerupController } from '../features/powerups/PowerupController.ts';
import { canvasAtHand } from '../testing/canvas-at-hand.ts';
import { fakeService } from '../testing/fake-service.ts';
import { pressInDialog } from '../testing/press.ts';

beforeEach(() => {
  vi.spyOn(QZ_UserSession, 'getUser').mockReturnValue({ username: 'ada', password: 'key', company: 'own' } as never);
});

const thing = { id: 'it', name: 'It', title: 'It' };

test.each<[action: string, call: string, remove: (editor: EditorController) => Promise<unknown>]>([
  ['Delete', 'deletePack', (editor) => new PackController(editor).deletePackHandler(thing as never)],
  ['Uninstall', 'uninstallPowerup', (editor) => new PowerupController(editor).uninstall(thing as never)],
  ['Remove', 'deleteSharedProject', () => leaveItem(Object.assign(new QZ_Project(), thing))],
])('"%s" asks, and only then calls %s, for just that', async (action, call, remove) => {
  const { editor } = await canvasAtHand();
  Object.assign(qz_main, { logController: { getAudience: async () => ({ members: [] }), announceItem() {} } });
  const calls = fakeService({ [call]: () => null });
  const removed = () => calls.filter(([method]) => method === call).map(([, , id]) => id);
  for (const [button, expected] of [
    ['Cancel', []],
    [action, [thing.id]],
  ] as const) {
    // The removal stays pending until its dialog is answered, so it is kept here and not awaited
    // yet.
    const removing = remove(editor).catch(() => {});
    await pressInDialog(button);
    // A cancelled removal ends by itself, and only after its end does an empty log prove anything.
    // A confirmed one is followed just until its call arrives.
    await (button === 'Cancel' ? removing : vi.waitUntil(() => removed().length > 0, 30_000));
    expect(removed(), button).toEqual(expected);
  }
});
