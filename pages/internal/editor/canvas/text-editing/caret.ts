import { caretSigns } from '#common/utils/word-hunks.ts';

const [startSign, endSign] = caretSigns as unknown as [string, string];

/** Reads a written text, with a sign at each end of the selection. The element is afterwards as it was. */
export function readWithCaret(element: HTMLElement, range: Range, read: () => string): string {
  if (!element.contains(range.startContainer) || !element.contains(range.endContainer)) return read();
  const { startContainer, startOffset, endContainer, endOffset } = range;
  const takeEnd = putSign(endContainer, endOffset, endSign);
  const takeStart = putSign(startContainer, startOffset, startSign);
  const text = read();
  takeStart();
  takeEnd();
  range.setStart(startContainer, startOffset);
  range.setEnd(endContainer, endOffset);
  return text;
}

/** Answers what takes it away again. No text is divided, so that all places in it stay what they are. */
function putSign(node: Node, offset: number, sign: string): () => void {
  if (node instanceof Text) {
    node.insertData(offset, sign);
    return () => node.deleteData(offset, 1);
  }
  const text = new Text(sign);
  node.insertBefore(text, node.childNodes[offset] ?? null);
  return () => text.remove();
}

/** Takes the signs of the selection out of an element, and selects the range between them. */
export function takeCaret(element: HTMLElement, range: Range): void {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  for (let node = texts.nextNode() as Text | null; node; node = texts.nextNode() as Text | null) {
    for (const sign of [startSign, endSign]) {
      const offset = node.data.indexOf(sign);
      if (offset < 0) continue;
      node.deleteData(offset, 1);
      if (sign === startSign) range.setStart(node, offset);
      else range.setEnd(node, offset);
    }
  }
}

export const withoutCaret = (text: string): string => text.replaceAll(startSign, '').replaceAll(endSign, '');

/** Puts something in the place of the selection in a text with its signs; without them at the end. */
export function writeAtCaret(text: string, typed: string): string {
  const [start, end] = [text.indexOf(startSign), text.indexOf(endSign)];
  return start < 0 || end < start ? text + typed : text.slice(0, start) + typed + text.slice(end);
}
