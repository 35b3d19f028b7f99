import { keptHere } from '#common/kept/drawer.ts';
import { keepTyped } from '#common/kept/typing.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Kanban_ID } from '#editor/powerups/kanban/QZ_Kanban_ID.ts';
import type { randomNumbers } from '#editor/testing/random-edits.ts';
import { writers } from './write-words.ts';

type Random = ReturnType<typeof randomNumbers>;

/** The words of the writers in these tests: each is unlike any other. */
const words = /(?:ada|grace)\d+x/g;

/** Maps take a machine without a graphics card a second for each frame. */
const kinds = [...writers].filter(([kind]) => !/Map/.test(kind) || kind === 'QZ_MindMap_ID');

/** Somebody who writes, or who deletes, cuts and restores meanwhile. What they had before their eyes as they threw it away is noted. */
export const actApart = (editor: EditorController, random: Random, restore: () => Promise<void>) => {
  const thrown = new Set<string>();
  const wordsShown = () => new Set(decoded(editor.page?.formXML() ?? '').match(words));
  const components = () => editor.page?.childComponents.data ?? [];
  const remove = () => {
    const component = random.pick(components());
    if (component) editor.editManager.deleteComponent([component]);
  };

  return {
    /** From now on it is known what this window throws away. */
    noteThrown(): void {
      for (const name of ['edit', 'execUndo', 'execRedo'] as const) {
        const act = QZ_ChangeManager[name].bind(QZ_ChangeManager) as (...given: unknown[]) => unknown;
        Object.assign(QZ_ChangeManager, {
          [name]: (...given: unknown[]) => {
            const before = wordsShown();
            const result = act(...given);
            for (const word of wordsShown()) before.delete(word);
            for (const word of before) thrown.add(word);
            return result;
          },
        });
      }
    },

    thrown: () => [...thrown],

    /** An own component of each kind that one can write in, and three notes. */
    async beginAnew(): Promise<void> {
      const { page } = editor;
      const remove = () => {
        for (const { eid } of components().toReversed()) page?.removeComponent(eid);
      };
      if (page) QZ_ChangeManager.edit([page], remove);
      // Two of one id would be on the page after an undo.
      page?.undo.splice(0);
      const add = (kind: string, cid: string, x: number) =>
        editor.invokeComponent(kind, 'new_noundo', x, 0, { values: { cid }, noselectcomp: true });
      for (const [kind] of kinds) await add(kind, kind, 0);
      for (const [index, cid] of ['a', 'b', 'c'].entries()) await add('QZ_Note2', cid, index * 300);
      const revisions = await editor.use('revisionController');
      await revisions?.addRevision('Milestone');
    },

    /** Throws something away in one of the ways there are, or brings it back. */
    async throwAway(): Promise<string> {
      const action = random.pick(['delete', 'delete', 'delete', 'cut', 'undo', 'undo', 'restore', 'delete a card', 'delete a card']);
      if (!editor.EDITOR || !editor.pageloaded) return '';
      if (action === 'delete') remove();
      else if (action === 'undo') QZ_ChangeManager.execUndo();
      else if (action === 'restore') await restore();
      else if (action === 'cut') {
        editor.selectItems([random.pick(components())].flat().filter(Boolean));
        editor.editManager.cutComponent();
        await editor.editManager.pasteInPlace();
      } else {
        const board = components().find(({ NAME }) => NAME === 'QZ_Kanban_ID') as QZ_Kanban_ID | undefined;
        const cards = board?.document?.columns.flatMap((column) => column.cards) ?? [];
        if (board && cards.length > 0) QZ_ChangeManager.edit([board], () => board.change('deletecard', { cardId: random.pick(cards).id }));
      }
      return action;
    },

    /** Writes a word into some kind of component. Answers the kind, and nothing where none is there. */
    writeSomewhere(word: string): string {
      const [kind, write] = random.pick(kinds);
      const component = components().find(({ NAME }) => NAME === kind);
      if (!component || !editor.EDITOR || !editor.pageloaded) return '';
      // After a revision it has another id.
      write({ getComponentByCID: () => component } as never, word, random);
      return wordsShown().has(word) ? kind : '';
    },

    /** Goes into a note, to write by the keys. False where there is none. */
    beginNote(): boolean {
      if (!editor.EDITOR || !editor.pageloaded) return false;
      const notes = components().filter(({ NAME }) => NAME === 'QZ_Note2');
      if (notes.length === 0) return false;
      editor.selectItems([random.pick(notes)]);
      editor.editText();
      return editor.textEditor !== null;
    },

    /** All that is kept on this machine for the writer. */
    async drawer(): Promise<string[]> {
      await keepTyped();
      // What the next window goes on with by itself is offered to nobody.
      const offered = (await keptHere()).filter(({ isLeft, words }) => !isLeft || words);
      return offered.map(({ words, copied = '' }) => decoded(`${words}\n${copied}`));
    },

    board: () => decoded(editor.page?.formXML() ?? ''),
  };
};

/** Power-ups keep their documents URI-encoded. */
const decoded = (text: string) => text.replaceAll(/%[\dA-F]{2}/g, ' ');
