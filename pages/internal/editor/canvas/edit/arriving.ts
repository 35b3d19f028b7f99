import { joinUnfinished } from '#common/unfinished.ts';
import { focusedElement, isTextField } from '#common/utils/focus.ts';
import { pressesSoFar } from '#common/utils/keys.ts';
import { isGestureUnderWay } from '#stage/run-gesture.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditManager } from './EditManager.ts';

/** In milliseconds. Whoever waits longer for something from elsewhere sees that it does not come yet. */
const longestWait = 3000;

interface Expected {
  /** It comes from elsewhere, which can take minutes: nobody waits for it so long. */
  readonly isFetched?: boolean;
  /** Letters write in it, as in a note. */
  readonly takesLetters?: boolean;
  /** What somebody reads who closes the window before it has come. */
  readonly loss?: string;
}

/** Something that the user has asked for, until it comes. */
export interface Awaited {
  /** False when nothing comes, or not in time. */
  readonly isThere: Promise<boolean>;
  readonly takesLetters: boolean;
  readonly hasGoneOn: () => boolean;
}

/** Copies, templates, pictures and revisions take a while to come to the page. `../input/README.md` tells what keys do meanwhile. */
export const arrivingOperations = {
  /** Adds something after what is on its way already. */
  addInTurn<Answer>(add: () => Promise<Answer>, expected?: Expected): Promise<Answer> {
    const { awaited } = this;
    const added = awaited ? awaited.isThere.then(add) : add();
    this.expect(added, expected);
    return added;
  },

  /**
   * Something that the user has asked for is on its way to the page. What they press next is for that, and whoever saves, exports or closes the
   * project waits for it. It answers something falsy, or an empty list, where nothing comes.
   */
  expect(coming: Promise<unknown>, expected: Expected = {}): void {
    const { isFetched = false, takesLetters = qz_main.IDEAMODE ?? false, loss = 'Something is still on its way to the page.' } = expected;
    const { page } = this.editor;
    const comes = coming.then(
      (answer) => Boolean(Array.isArray(answer) ? answer.length : answer) && page === this.editor.page,
      () => false,
    );
    const late = new Promise<boolean>((resolve) => isFetched && setTimeout(resolve, longestWait, false));
    const inTime = Promise.race([comes, late]);
    const isThere = Promise.all([inTime, this.awaited?.isThere]).then(([isThere]) => isThere);
    const latest = { isThere, takesLetters, hasGoneOn: this.watchUser() };
    this.latest = latest;
    void isThere.then(() => {
      if (this.latest === latest) this.latest = null;
    });
    const all = Promise.all([inTime, this.adding]).then(() => {});
    this.adding = all;
    void all.then(() => {
      if (this.adding === all) this.adding = null;
    });
    // It may come long after nobody waits for it.
    const end = new AbortController();
    joinUnfinished({ store: () => all, loss: () => loss }, end.signal);
    void Promise.all([comes, all]).then(() => end.abort());
  },

  /** What the next key is for, if that is still on its way, and the user at nothing else. */
  get awaited(): Awaited | null {
    return this.latest?.hasGoneOn() === false ? this.latest : null;
  },

  /** Answers whether the user is at something else since: what comes then takes neither their selection nor their keys. */
  watchUser(): () => boolean {
    const { editor } = this;
    const work = () => {
      const focused = focusedElement();
      const field = isTextField(focused) && focused;
      const menu = focused?.closest('[popover]');
      return [editor.page, editor.textEditor, editor.inside, editor.compMode, isGestureUnderWay(), field, menu];
    };
    const done = () => [editor.page?.undo.at(-1), ...editor.selectedItems];
    const [atWork, before, presses] = [work(), done(), pressesSoFar()];
    return () => {
      if (work().some((each, index) => each && each !== atWork[index])) return true;
      // Without a press it was a co-editor, or something else that has come.
      const now = done();
      return pressesSoFar() > presses && (now.length !== before.length || now.some((each, index) => each !== before[index]));
    };
  },

  /** Undoes or redoes what the user asks for: after what is on its way, and nothing else in its place. */
  replay(...step: Parameters<typeof QZ_ChangeManager.replaySoon>): void {
    const { awaited, adding, editor } = this;
    // Whoever has gone on since, as by zooming, still means the page whose content is on its way.
    const coming = awaited?.isThere ?? (editor.pageloaded ? null : adding?.then(() => true));
    if (coming) void coming.then((isThere) => isThere && QZ_ChangeManager.replaySoon(...step));
    else QZ_ChangeManager.replaySoon(...step);
  },
} satisfies ThisType<EditManager>;
