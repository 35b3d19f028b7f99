const unit = '  ';

/**
 * The places at which blanks are put in, or taken out, to indent a selection of code: the starts of the lines that it touches. A caret gets
 * them where it stands. `length` is the number of blanks to take out there.
 */
export function indents(text: string, from: number, to: number, isOut: boolean): { readonly at: number; readonly length: number }[] {
  if (from === to && !isOut) return [{ at: from, length: 0 }];
  const starts = [text.lastIndexOf('\n', from - 1) + 1];
  // A selection that ends at the very start of a line leaves that out.
  for (let at = text.indexOf('\n', from); at >= 0 && at < to - 1; at = text.indexOf('\n', at + 1)) starts.push(at + 1);
  if (from === 0) starts[0] = 0;
  if (!isOut) return starts.map((at) => ({ at, length: 0 }));
  return starts.flatMap((at) => {
    const { length } = /^ {0,2}/.exec(text.slice(at, at + 2))?.[0] ?? '';
    return length > 0 ? { at, length } : [];
  });
}

/** Indents the selected lines by two blanks, or takes up to two off each, in a field or an element that one writes code in. */
export function indentSelected(field: HTMLElement, isOut: boolean): void {
  const isField = field instanceof HTMLTextAreaElement;
  const text = isField ? field.value : field.textContent;
  const [from, to] = isField ? [field.selectionStart, field.selectionEnd] : selectedIn(field);
  const select = (first: number, last: number) => {
    if (isField) field.setSelectionRange(first, last);
    else getSelection()?.setBaseAndExtent(...pointAt(field, first), ...pointAt(field, last));
  };
  const places = indents(text, from, to, isOut);
  // The last one first, so that the others stay where they are. Like typing, each can be undone.
  for (const { at, length } of places.toReversed()) {
    select(at, at + length);
    if (length > 0) document.execCommand('delete');
    else document.execCommand('insertText', false, unit);
  }
  if (from === to && !isOut) return;
  const grown = places.reduce((sum, { length }) => sum + (length > 0 ? -length : unit.length), 0);
  const start = from === 0 ? 0 : text.lastIndexOf('\n', from - 1) + 1;
  const foot = text.indexOf('\n', to > from ? to - 1 : to);
  select(start, (foot < 0 ? text.length : foot) + grown);
}

function selectedIn(field: HTMLElement): [number, number] {
  const range = getSelection()?.getRangeAt(0);
  if (!range) return [0, 0];
  const before = document.createRange();
  before.selectNodeContents(field);
  before.setEnd(range.startContainer, range.startOffset);
  const start = before.toString().length;
  return [start, start + range.toString().length];
}

function pointAt(field: HTMLElement, place: number): [Node, number] {
  const texts = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
  let rest = place;
  while (texts.nextNode()) {
    const { length } = texts.currentNode as Text;
    if (rest <= length) return [texts.currentNode, rest];
    rest -= length;
  }
  return [field, field.childNodes.length];
}
