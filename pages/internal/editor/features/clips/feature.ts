/*
 * Puts the clip box into the editor: a launcher in the bar, progress over the canvas and a tray
 * that is set up after the first paint. The box itself sits behind a `Lazy` controller, and both
 * drawn parts show nothing while `qz_main.clipBox` is unset.
 */
import { nothing } from 'lit';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { afterPaint } from '#common/utils/next-frame.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('clipBox', async () => (await import('./EditorClipBox.ts')).EditorClipBox);

const check = controller.run((box) => box.check());

/** Lists in the bar what the user's browser has taken from web pages, and turns it into content of the board. */
export const clips: Feature = {
  controller,
  notInSuggestMode: true,
  notOffline: true,
  parts: {
    barRight: (editor) => (mayTake(editor) && qz_main.clipBox?.launcher()) || nothing,
    overCanvas: () => qz_main.clipBox?.progress() ?? nothing,
  },
  async start(editor) {
    await afterPaint();
    const { PUBLIC, OFFLINE, RENDER, READMODE } = qz_main;
    // Stands before the import, so that windows which get no tray do not load its code either.
    if (PUBLIC || OFFLINE || RENDER || READMODE || !QZ_UserSession.getUser().username) return;
    const { startTray } = await import('./start-tray.ts');
    await startTray(editor, check);
  },
};

const mayTake = ({ isEditing, page }: EditorController) => isEditing && page !== null;
