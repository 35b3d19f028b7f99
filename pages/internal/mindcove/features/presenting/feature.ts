import { display_ActionIndicator } from '#common/utils/notices.ts';
import { ctrl } from '#common/utils/platform.ts';
import { endNotice } from '#common/widgets/notice.ts';
import { canvasCommands } from '#editor/canvas/input/canvas-commands.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';
import { hasInteractions } from '#editor/model/interactions.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import type { BoardInteractController } from './BoardInteractController.ts';

/** The tools stay while one plays, and what they have done there can be taken back. */
const history = [canvasCommands.undo, canvasCommands.redo].map((command) => {
  const isOffered = (editor: BoardController) => editor.PLAYMODE && editor.mayDraw();
  return { ...command, works: 'viewing' as const, isOffered, run: (editor: BoardController) => isOffered(editor) && command.run(editor) };
});

/** Play mode, in which an editor pans the board and follows its links, as a viewer does. */
export const play: Feature<BoardController> = {
  notInSuggestMode: true,
  mode: {
    id: 'qzPlayModePlayChip',
    title: 'Play',
    hint: 'Interact and pan',
    icon: 'hand-stop',
    shortcut: 'Ctrl+P',
    isOffered: (editor) => editor.EDITOR,
    isOn: (editor) => editor.PLAYMODE,
    enter: (editor) => editor.enterPlayMode(),
    leave: stopPlaying,
  },
  commands: [{ label: 'Play mode', keys: ['Ctrl+p'], works: 'always', isOffered: ({ EDITOR }) => EDITOR, run: playByKey }, ...history],
  keys: {
    // The first press leaves what is in focus.
    viewing: { Escape: (editor) => editor.PLAYMODE && !editor.focusMode && stopPlaying(editor) },
  },
  addressed(editor) {
    editor.focusItemsFromURL();
    editor.applyPlayModeFromURL();
  },
};

/** Whoever wanted to print learns why nothing can be moved. */
function playByKey(editor: BoardController): void {
  editor.enterPlayMode();
  if (editor.PLAYMODE) display_ActionIndicator(wayBack(), 6000);
}

function stopPlaying(editor: BoardController): void {
  editor.exitPlayMode();
  endNotice(wayBack());
}

const wayBack = () => `This is the Play mode. ${ctrl('E')} leads back to editing.`;

const interact = new Lazy('interactController', async () => (await import('./BoardInteractController.ts')).BoardInteractController);
const slides = new Lazy('linkController', async () => (await import('./LinkController.ts')).LinkController);
const step = (side: 'isLeft' | 'isRight' | 'isTop' | 'isBottom') => slides.run((links) => links.step(side));
const arrows = { ArrowRight: step('isRight'), ArrowLeft: step('isLeft'), ArrowDown: step('isBottom'), ArrowUp: step('isTop') };

/** Lets a key go on and back as in play mode, for a user who presents the board and has nothing selected that it would move. */
const whilePresenting = (go: () => unknown) => (editor: BoardController) =>
  qz_main.PRESENTER_MODE && qz_main.PRESENTER_OWNER && editor.selectedItems.length === 0 ? go() : false;

/** A component's one link, and the slide show that internal links make of a board. */
export const links: Feature<BoardController> = {
  controller: interact,
  isPublic: true,
  menus: {
    selection: ({ selectedItems: [owner, other] }) => {
      if (!owner || other || 'CONNECTOR' in owner) return [];
      const run = (name: 'addWebLink' | 'addScroll2Comp' | 'removeWebLink') =>
        interact.run((controller) => (controller as BoardInteractController)[name](owner));
      return [
        { label: 'Add Web Link', icon: 'world', run: run('addWebLink') },
        { label: 'Add Internal Link', icon: 'link', run: run('addScroll2Comp') },
        hasInteractions(owner) && { label: 'Remove Link', icon: 'unlink', run: run('removeWebLink') },
      ];
    },
  },
  commands: Object.entries(arrows).map(([key, run]) => ({ label: 'Go from slide to slide', keys: [key], works: 'viewing', run })),
  keys: {
    editing: Object.fromEntries(Object.entries(arrows).map(([key, go]) => [key, whilePresenting(go)])),
  },
  viewerClick: slides.run((links, _component, event) => links.click(event)),
  viewChanged(editor) {
    qz_main.linkController?.hover.close();
    // For who goes through the links by keys
    if (editor.isViewing) void slides.load();
  },
  selectionChanged: () => qz_main.linkController?.hover.close(),
  start(editor) {
    const wake = (event: PointerEvent) => {
      if (qz_main.linkController || !(event.target as Element).closest('.qzWFCompCls')) return;
      const component = editor.loadedComponentAt(event);
      if (component && (editor.isViewing || component.GROUPID || hasInteractions(component))) void slides.load();
    };
    editor.canvas.holder.addEventListener('pointerover', wake, { signal: editor.lifetime });
    // A power-up that is looked at keeps its clicks.
    const tap = (event: MouseEvent) => {
      const isTap = 'pointerType' in event && event.pointerType === 'touch' && (event.target as Element).closest('.powerup');
      if (isTap && editor.isViewing && !editor.CURRENTMODE && !editor.focusMode) slides.run((links) => links.tap(event))();
    };
    editor.canvas.holder.addEventListener('click', tap, { signal: editor.lifetime, capture: true });
  },
};
