import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';

const controller = new Lazy('boardStarter', async () => (await import('./QZ_BoardStarter.ts')).QZ_BoardStarter);

/** A board that was just made opens with a panel that names and begins it. */
export const starter: Feature = {
  controller,
  parts: { overCanvas: () => qz_main.boardStarter?.draw() },
  keys: { always: { Escape: () => qz_main.boardStarter?.hide() ?? false } },
  start(editor) {
    const address = new URL(location.href);
    if (!qz_main.NEWPROJECT || address.searchParams.get('startwith') !== 'starter' || !editor.EDITOR) return;
    // Loaded again, it is a board like any other.
    for (const name of ['startwith', 'newproject']) address.searchParams.delete(name);
    history.replaceState(history.state, '', address);
    return controller.run((starter) => starter.show())();
  },
};
