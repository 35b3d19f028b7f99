/*
 * Tries out the feature that a news entry tells of, by clicking an element of the page or by
 * adding something through the top bar's controller. Callers ask `check` first, since `run` itself
 * looks at no rights.
 */
import type { WhatsNewEntry } from '#contract/records/LandingRecord.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';

type Action = NonNullable<WhatsNewEntry['action']>;

/** Shows a new feature on the open project. */
export const QZ_ShowMe = {
  check(editor: EditorController, action: Action): { visible: boolean; allowed: boolean; message: string } {
    if ('press' in action) return { visible: document.getElementById(action.press) !== null, allowed: true, message: '' };
    return {
      visible: editor.hasFeature('topbarController'),
      allowed: editor.rights.mayAdd,
      message: 'Open a board that you can edit to try this.',
    };
  },

  // An element or controller that is gone by now makes this do nothing, without an error.
  async run(editor: EditorController, action: Action): Promise<void> {
    if ('press' in action) document.getElementById(action.press)?.click();
    else await (await editor.use('topbarController'))?.add(action.add);
  },
};
