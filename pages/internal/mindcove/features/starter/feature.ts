import { holdKeysFor } from '#common/utils/keys.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';

const controller = new Lazy('boardStarter', async () => (await import('./QZ_BoardStarter.ts')).QZ_BoardStarter);

/** A board that was just made opens with a panel that names and begins it. */
export const starter: Feature = {
  controller,
  parts: { overCanvas: () => qz_main.boardStarter?.draw() },
  keys: { always: { Escape: () => qz_main.boardStarter?.hide() ?? false } },
  // The starter comes with the board, and not after it.
  prepare: () => (isExpected() ? controller.run((starter) => starter.templates.open())() : undefined),
  start(editor) {
    const address = new URL(location.href);
    if (!isExpected() || !editor.EDITOR) return;
    // Loaded again, it is a board like any other.
    for (const name of ['startwith', 'newproject']) address.searchParams.delete(name);
    history.replaceState(history.state, '', address);
    // On a busy machine its code comes after the board: what is typed until then is the name all the same.
    void holdKeysFor(Promise.resolve(controller.run((starter) => starter.show())()), true);
  },
};

const isExpected = () => qz_main.NEWPROJECT === true && new URLSearchParams(location.search).get('startwith') === 'starter';
