/*
 * Lets the user choose items with the editor's picker and links them to the application. What the
 * application asked for is narrowed first, then the picker runs with a check on each item, and the
 * answer is built from the links made at the end. `board.picker` holds the running choice, so a
 * second request meanwhile is refused as busy.
 */
import { html } from 'lit';
import { plainWords } from '#common/utils/plain-words.ts';
import { cutText } from '#contract/cut-text.ts';
import { MAX_ITEMS, type Operation } from './ArtifactBoard.ts';
import { kindMatch, kindPhrase } from './kinds.ts';
import { Refused } from './Refused.ts';
import { textsIn } from './seeing.ts';

/** The user points at items on the page, and says whether the application may change them. */
export const pick: Operation<'pick'> = async (board, { kinds, multiple, edit }) => {
  const { comp, editor } = board;
  if (board.picker) throw new Refused('busy');
  // With no usable kind left, any item can be chosen and the title says "an item".
  const asked = textsIn(kinds)
    .filter(({ length }) => length < 40)
    .slice(0, 20);
  const several = multiple === true;
  // The checkbox appears only if the application asked to edit, so the user can withhold that
  // right but not add it.
  let mayEdit = edit === true;
  const allow = ({ currentTarget }: Event) => {
    mayEdit = (currentTarget as HTMLInputElement).checked;
  };
  const tools = () =>
    html`<label class="qz-check"><input type="checkbox" checked @change=${allow} />It may change ${several ? 'them' : 'it'}</label>`;
  const title = cutText(plainWords(comp.text), 40) || 'this artifact';
  // An application in focus mode would cover what is to be clicked.
  if (editor.focusComp) editor.exitFocusMode();
  const choosing = editor.pickComponents('artifact', `Click ${kindPhrase(asked)}${several ? ', or several,' : ''} for ${title}`, {
    several,
    // An empty text lets the item be chosen.
    refusalOf(item, count) {
      if (board.isAsking(item)) return 'An artifact cannot choose itself';
      if (!kindMatch(item, asked)) return `Only ${kindPhrase(asked)} can be chosen here`;
      return count < MAX_ITEMS ? '' : `No more than ${MAX_ITEMS} can be chosen`;
    },
    ...(mayEdit && { tools }),
  });
  board.picker = choosing;
  const items = await choosing;
  board.picker = null;
  if (!items) throw new Refused('cancelled');
  // Checked after the wait, as linking needs the right to write at that moment.
  board.mustWrite();
  board.addLinks(items, mayEdit, false);
  return { items: board.show(items) };
};
