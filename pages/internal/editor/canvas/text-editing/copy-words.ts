import { selectionAt } from '#common/utils/focus.ts';

/** What the field alone gives to its words. */
const look = ['color', 'font-family', 'font-size', 'font-weight', 'font-style'];

/**
 * Copies the selected words with their format. The browser would add the ground on which they lie: a note would get bars in the colour of the
 * board, and dark words be lost on those of a dark one.
 */
export function copyWords(event: ClipboardEvent, field: HTMLElement): void {
  const selection = selectionAt(field);
  if (!event.clipboardData || !selection?.rangeCount || selection.isCollapsed) return;
  event.preventDefault();
  const range = selection.getRangeAt(0);
  const { commonAncestorContainer: common } = range;
  let words: DocumentFragment | HTMLElement = range.cloneContents();
  for (let around: Node | null = common; around && around !== field; around = around.parentNode) {
    if (!(around instanceof HTMLElement) || !isKept(around, common)) continue;
    const copy = around.cloneNode() as HTMLElement;
    copy.append(words);
    words = copy;
  }
  const whole = document.createElement('span');
  const css = getComputedStyle(field);
  for (const name of look) whole.style.setProperty(name, css.getPropertyValue(name));
  whole.append(words);
  const plain = selection.toString();
  keepEdges(whole, plain);
  event.clipboardData.setData('text/plain', plain.replaceAll('\u00a0', ' '));
  if (field.contentEditable === 'true') event.clipboardData.setData('text/html', whole.outerHTML);
  if (event.type === 'cut') document.execCommand('delete');
}

/** Words out of a line or an item are no line: only what marks letters goes with them, and the list of several items. */
const isKept = (around: HTMLElement, common: Node) =>
  getComputedStyle(around).display === 'inline' || (around === common && around.matches('ul, ol'));

/** A space at an edge, or the end of a line there, would be lost where the words are pasted. The browser knows them in this form. */
function keepEdges(whole: HTMLElement, words: string): void {
  const isAfterLine = removeEmpty(whole, 'firstChild') && words.startsWith('\n');
  const isBeforeLine = removeEmpty(whole, 'lastChild') && words.endsWith('\n');
  const [first, last] = [edgeOf(whole, 'firstChild'), edgeOf(whole, 'lastChild')];
  if (first instanceof Text) first.data = first.data.replace(/^ /, '\u00a0');
  if (last instanceof Text) last.data = last.data.replace(/ $/, '\u00a0');
  const lineEnd = () => Object.assign(document.createElement('br'), { className: 'Apple-interchange-newline' });
  if (isAfterLine) whole.prepend(lineEnd());
  if (isBeforeLine) whole.append(lineEnd());
}

type Side = 'firstChild' | 'lastChild';

function edgeOf(node: Node, side: Side): Node {
  const child = node[side];
  return child ? edgeOf(child, side) : node;
}

/** What is selected up to the first letter of a line, or from behind its last one, brings that line without a word. Answers whether one was there. */
function removeEmpty(whole: HTMLElement, side: Side): boolean {
  const edge = edgeOf(whole, side);
  if (edge === whole || edge.textContent || !/^(#text|div|p|ul|ol|li|h\d|span|a|b|strong|i|em|u|s)$/i.test(edge.nodeName)) return false;
  edge.parentNode?.removeChild(edge);
  removeEmpty(whole, side);
  return true;
}
