/** A letter of a rich text, with the elements around it, the outermost first. */
export interface Letter {
  readonly sign: string;
  readonly around: readonly Element[];
}

const blocks = 'div, p, ul, ol, li, h1, h2, h3, h4, h5, h6, blockquote';
export const isBlock = (element: Element): boolean => element.matches(blocks);

/** The letters that show, with a line feed where a line or a block ends. Nothing in the text runs or loads. */
export function lettersOf(rich: string): Letter[] {
  const template = document.createElement('template');
  template.innerHTML = rich;
  const letters: Letter[] = [];
  const endLine = (around: readonly Element[]) => {
    if (letters.length > 0 && letters.at(-1)?.sign !== '\n') letters.push({ sign: '\n', around });
  };
  const read = (parent: Node, around: readonly Element[]) => {
    for (const node of parent.childNodes) {
      if (node instanceof Text) for (const sign of node.data.replaceAll('\u00a0', ' ')) letters.push({ sign, around });
      if (!(node instanceof Element) || node.matches('script, style')) continue;
      if (node.localName === 'br') letters.push({ sign: '\n', around });
      if (isBlock(node)) endLine(around);
      read(node, [...around, node]);
      if (isBlock(node) && node.nextSibling) endLine([...around, node]);
    }
  };
  read(template.content, []);
  return letters;
}

/** The markup of letters. Those that had an element in common still share it. */
export function markupOfLetters(letters: readonly Letter[]): string {
  const root = document.createElement('div');
  const open: { readonly element: Element; readonly copy: Element }[] = [];
  const enter = (around: readonly Element[]): Element => {
    const same = around.findIndex((element, index) => open[index]?.element !== element);
    open.splice(same < 0 ? around.length : same);
    for (const element of around.slice(open.length)) {
      const copy = element.cloneNode(false) as Element;
      (open.at(-1)?.copy ?? root).append(copy);
      open.push({ element, copy });
    }
    return open.at(-1)?.copy ?? root;
  };
  const lines = linesOf(letters);
  for (const [index, { signs, ground }] of lines.entries()) {
    for (const { sign, around } of signs) enter(around).append(sign);
    const next = lines[index + 1];
    // Another block begins a line by itself.
    if (next && (signs.length === 0 || next.ground.at(-1) === ground.at(-1))) enter(ground).append(document.createElement('br'));
  }
  root.normalize();
  return root.innerHTML.replaceAll(/ (?= )/g, '&nbsp;');
}

interface Line {
  readonly signs: readonly Letter[];
  /** The blocks that it lies in. */
  readonly ground: readonly Element[];
}

/** A line whose letters have no blocks goes on as the one before it: in a list it is a point of its own. */
function linesOf(letters: readonly Letter[]): readonly Line[] {
  const lines: Letter[][] = [[]];
  const ends: Letter[] = [];
  for (const letter of letters) {
    if (letter.sign !== '\n') lines.at(-1)?.push(letter);
    else {
      ends.push(letter);
      lines.push([]);
    }
  }
  let last: readonly Element[] = [];
  return lines.map((line, index) => {
    const grounds = (line.length > 0 ? line : ends.slice(index, index + 1)).map(({ around }) => around.filter(isBlock));
    const own = grounds.reduce((most, each) => (each.length > most.length ? each : most), []);
    const isPoint = last.at(-1)?.localName === 'li';
    const next = isPoint ? [...last.slice(0, -1), last.at(-1)?.cloneNode(false) as Element] : last;
    last = own.length > 0 ? own : next;
    const ground = last;
    return { ground, signs: line.map(({ sign, around }) => ({ sign, around: [...ground, ...around.filter((each) => !isBlock(each))] })) };
  });
}
