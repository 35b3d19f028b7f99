/*
 * Connects focus mode to the editor: its toolbar over the canvas, the Escape key, and the address
 * that opens a component in focus.
 */
import { nothing } from 'lit';
import type { EditorController } from '../../canvas/EditorController.ts';
import { addressPart, writeAddress } from '../../canvas/view/address.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

/** Focus mode, in which one component fills the window. */
export const focus: Feature = {
  controller: new Lazy('focusController', async () => (await import('./FocusController.ts')).FocusController),
  isPublic: true,
  parts: { overCanvas: () => qz_main.focusController?.bar() ?? nothing },
  keys: { editing: { Escape: leaveFocus }, viewing: { Escape: leaveFocus } },
  // A cid that finds no component is taken out of the address, so that it does not go on naming
  // one.
  addressed(editor) {
    const cid = addressPart('focus');
    const component = cid && editor.getComponentByCId(cid);
    if (component) void editor.enterFocusMode(component);
    else if (cid) writeAddress({ focus: null });
  },
};

/**
 * Outside focus mode this changes nothing and returns the falsy focusMode.
 */
function leaveFocus(editor: EditorController): unknown {
  return editor.focusMode && editor.exitFocusMode();
}
