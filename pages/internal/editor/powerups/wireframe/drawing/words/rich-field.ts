import { richMarkup, richRuns, type StyledRun } from './rich-text.ts';

// Styled words in an editable element, where people write them without seeing the marks.

export type StyleCommand = 'bold' | 'italic' | 'underline';

type Look = Required<Omit<StyledRun, 't'>>;
const plain: Look = { b: false, i: false, u: false };

export function richFill(field: HTMLElement, markup: string): void {
  field.replaceChildren(
    ...richRuns(markup).map(({ t, b, i, u }) => {
      let words: Node = document.createTextNode(t);
      for (const [name, isSet] of [['u', u] as const, ['i', i] as const, ['b', b] as const]) {
        if (!isSet) continue;
        const element = document.createElement(name);
        element.append(words);
        words = element;
      }
      return words;
    }),
  );
}

/** What is written in the field, with marks. Each block and each break begins a line, as they do on the screen. */
export function richRead(field: HTMLElement): string {
  const runs: StyledRun[] = [];
  const read = (parent: Node, look: Look) => {
    for (const node of parent.childNodes) {
      if (node instanceof Text) runs.push({ t: node.data.replaceAll('\u00a0', ' '), ...look });
      if (!(node instanceof HTMLElement)) continue;
      if (node.tagName === 'BR') {
        // A block needs the last one to have a height.
        const holdsLineOpen = parent !== field && isBlock(parent) && node === parent.lastChild;
        if (!holdsLineOpen) runs.push({ t: '\n', ...look });
        continue;
      }
      if (isBlock(node) && runs.length > 0) runs.push({ t: '\n', ...look });
      read(node, lookOf(node, look));
    }
  };
  read(field, plain);
  return richMarkup(runs);
}

const isBlock = (node: Node) => node instanceof HTMLElement && /^(DIV|P)$/.test(node.tagName);

function lookOf({ tagName, style }: HTMLElement, around: Look): Look {
  const { fontWeight, fontStyle, textDecoration, textDecorationLine } = style;
  const decoration = textDecoration || textDecorationLine;
  return {
    b: fontWeight ? /^(bold|bolder|[6-9]00)$/.test(fontWeight) : around.b || /^(B|STRONG)$/.test(tagName),
    i: fontStyle ? fontStyle === 'italic' : around.i || /^(I|EM)$/.test(tagName),
    u: decoration ? decoration.includes('underline') : around.u || tagName === 'U',
  };
}

/** Whether some of the selected words have the style; for a caret, whether the next letter will. */
export function richHas(field: HTMLElement, command: StyleCommand): boolean {
  const selection = document.getSelection();
  if (!selection?.anchorNode || !field.contains(selection.anchorNode)) return false;
  if (selection.isCollapsed) return document.queryCommandState(command);
  const range = selection.getRangeAt(0);
  const texts = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (selectedIn(text, range).trim() && isStyled(text.parentElement as HTMLElement, field, command)) return true;
  }
  return false;
}

function selectedIn(text: Text, range: Range): string {
  if (!range.intersectsNode(text)) return '';
  const start = text === range.startContainer ? range.startOffset : 0;
  return text.data.slice(start, text === range.endContainer ? range.endOffset : undefined);
}

function isStyled(element: HTMLElement, field: HTMLElement, command: StyleCommand): boolean {
  const { fontWeight, fontStyle } = getComputedStyle(element);
  if (command === 'bold') return Number(fontWeight) >= 600;
  if (command === 'italic') return fontStyle === 'italic';
  // Unlike the others, a line below the words is not inherited: it belongs to the element that has it.
  for (let next: HTMLElement | null = element; next; next = next === field ? null : next.parentElement) {
    if (getComputedStyle(next).textDecorationLine.includes('underline')) return true;
  }
  return false;
}

/** Gives the selected words the style, or takes it from them; without a selection the next letters have it. */
export function richToggle(field: HTMLElement, command: StyleCommand): void {
  const selection = document.getSelection();
  if (selection?.anchorNode && field.contains(selection.anchorNode)) document.execCommand(command);
}
