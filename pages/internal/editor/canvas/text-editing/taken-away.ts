import { holdsWords } from '#common/kept/holds-words.ts';
import { htmlEncode } from '#common/utils/escaping.ts';
import { deletedByOthers, rest, restUntilPause } from '#common/widgets/lost-words.ts';
import { getRefactoredText, writtenText } from '../../components/base/layers.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { EditorController } from '../EditorController.ts';
import { loseWork } from '../project/lost-work.ts';
import { withoutCaret, writeAtCaret } from './caret.ts';
import type { TextComponent } from './TextEditor.ts';

/** A text that somebody is writing; `written` may have the signs of the caret. */
interface Begun {
  readonly component: TextComponent;
  readonly written: string;
}

/** A co-editor has deleted what the user is writing in: only the writer says whether it comes back, with all words, also those to come. */
export function leaveDeleted(editor: EditorController, begun: Begun): void {
  const { page } = editor;
  const { component } = begun;
  if (!page) return;
  const lose = (text: string) => {
    component.text = withoutCaret(text);
    const words = writtenText(component);
    const isThere = () => {
      const now = page.getComponentByCID(component.cid);
      return now !== null && holdsWords(writtenText(now), words);
    };
    loseWork(editor, deletedByOthers, [{ page, component, words, isThere }]);
  };
  restUntilPause(rest, (typed) => lose(withRest(begun, typed)));
  editor.stopEditingText();
  lose(begun.written);
}

/** The user may only look from now on. A text that they go on writing is kept as it would be. */
export function leaveReadonly(editor: EditorController, reason: string): void {
  const { page, textEditor } = editor;
  if (!textEditor || !page) {
    restUntilPause(rest);
    return;
  }
  const { component } = textEditor;
  const begun = { component, written: textEditor.handOver().written };
  restUntilPause(rest, (typed) => loseWork(editor, reason, [{ page, words: wordsOfText(component, withRest(begun, typed)) }]));
}

/** A page was read anew while the user wrote there, and they have gone to another one: what it lacks of their words is offered. */
export function leaveBehind(editor: EditorController, page: QZ_Page, cid: string, words: string): void {
  const isThere = () => {
    const stored = Object.values(page.getComponentByCID(cid)?.e2xml.settings.properties ?? {});
    return stored.some((text) => typeof text === 'string' && holdsWords(text, words));
  };
  loseWork(editor, `“${page.pageName}” has changed while you were writing there`, [{ page, words, isThere }]);
}

/** The plain words of what was written in a component, which may have the signs of the caret. */
export function wordsOfText({ plainText }: TextComponent, written: string): string {
  const text = withoutCaret(written);
  return plainText === undefined ? getRefactoredText(text) : text;
}

/** What was written, with what was typed after it in its place. */
export function withRest({ component, written }: Begun, typed: string): string {
  const isPlain = component.plainText !== undefined;
  return writeAtCaret(written, isPlain ? typed : htmlEncode(typed).replaceAll('\n', '<br>'));
}
