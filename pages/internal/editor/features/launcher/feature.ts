/*
 * Puts the launcher over the canvas while somebody edits, and offers to show or hide it in the
 * project menu outside mini mode. The launcher's code is imported lazily.
 */
import { nothing } from 'lit';
import { getCookie, setCookie } from '#common/utils/cookies.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('quickLauncher', async () => (await import('./QuickLauncher.ts')).QuickLauncher);
const bar = controller.draw((launcher) => launcher.bar());

/** A bar at the foot of the canvas with the kinds that are drawn most. Mini mode always has it. */
export const launcher: Feature = {
  controller,
  parts: {
    overCanvas: ({ isEditing, SELECTMODE }) => (isEditing && !SELECTMODE && (qz_main.noSidebarMode || isWanted()) ? bar() : nothing),
  },
  menus: {
    project: (editor) => [
      editor.isEditing &&
        !qz_main.noSidebarMode && { label: `${isWanted() ? 'Hide' : 'Show'} Quicklauncher`, run: () => toggleQuickLauncher(editor) },
    ],
  },
};

function isWanted(): boolean {
  // The cookie is read once, and after that the value in `qz_main` counts. Anything but "true", or
  // no cookie, means hidden.
  qz_main.showLauncher ??= getCookie('showquicklauncher') === 'true';
  return qz_main.showLauncher;
}

function toggleQuickLauncher(editor: EditorController): void {
  // Both places are written: `qz_main` for the redraw that follows, and the cookie for the next
  // visit.
  qz_main.showLauncher = !isWanted();
  setCookie('showquicklauncher', String(qz_main.showLauncher));
  editor.redraw();
}
