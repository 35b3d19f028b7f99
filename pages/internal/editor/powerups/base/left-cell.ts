import { caretSigns, mergePlainWords } from '#common/utils/merge-words.ts';

/** What stood in the field of a cell, and where its user was in it. */
export interface LeftCell {
  readonly text: string;
  readonly caret: number;
}

export const leftCell = ({ value, selectionEnd }: HTMLTextAreaElement): LeftCell => ({ text: value, caret: selectionEnd });

/** The caret stands between the same words again, whatever others have written in the cell meanwhile. */
export function goOnAt(field: HTMLTextAreaElement, { text, caret }: LeftCell): void {
  const place = mergePlainWords(text, text.slice(0, caret) + caretSigns + text.slice(caret), field.value).indexOf(caretSigns);
  if (place >= 0) field.setSelectionRange(place, place);
}
