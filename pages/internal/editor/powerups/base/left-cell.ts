import { mergePlainWords } from '#common/utils/merge-words.ts';
import { caretSigns } from '#common/utils/word-hunks.ts';
import type { LeftWriting } from '#editor/model/QZ_Component.ts';

/** What stood in the field of a cell, and where its user was in it. */
export interface LeftCell extends LeftWriting {
  readonly caret: number;
}

export const leftCell = ({ value, selectionEnd }: HTMLTextAreaElement): LeftCell => ({ words: value, caret: selectionEnd });

/** The caret stands between the same words again, whatever others have written in the cell meanwhile. */
export function goOnAt(field: HTMLTextAreaElement, { words, caret }: LeftCell): void {
  const place = mergePlainWords(words, words.slice(0, caret) + caretSigns + words.slice(caret), field.value).indexOf(caretSigns);
  if (place >= 0) field.setSelectionRange(place, place);
}
