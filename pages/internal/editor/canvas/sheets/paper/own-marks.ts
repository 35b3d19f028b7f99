/** What a style sheet may say of what it puts before or behind the content of an element. */
const copied = [
  ...[
    'display',
    'position',
    'float',
    'top',
    'right',
    'bottom',
    'left',
    'width',
    'height',
    'box-sizing',
    'margin',
    'padding',
    'vertical-align',
  ],
  ...['border', 'border-radius', 'background-color', 'background-image', 'background-size', 'background-position', 'background-repeat'],
  ...['color', 'font', 'text-align', 'white-space', 'place-items', 'place-content', 'opacity'],
];

/**
 * Makes elements of what style sheets put before and behind others, such as the numbers of lines or the box of a task: nobody can ask where that
 * stands.
 */
export function makeElements(root: Element): void {
  const counts = new Map<string, number>();
  const count = (change: string, isSet = false) => {
    for (const [, name = '', by] of change.matchAll(/([\w-]+) (-?\d+)/g))
      counts.set(name, (isSet ? 0 : (counts.get(name) ?? 0)) + Number(by));
  };
  const found: (() => void)[] = [];
  for (const element of root.querySelectorAll<HTMLElement>('*')) {
    if (element instanceof SVGElement) continue;
    const { counterReset } = getComputedStyle(element);
    if (counterReset !== 'none') count(counterReset, true);
    for (const side of ['before', 'after'] as const) {
      const css = getComputedStyle(element, `::${side}`);
      if (css.content === 'none' || css.content === 'normal' || css.display === 'none') continue;
      if (css.counterIncrement !== 'none') count(css.counterIncrement);
      const mark = document.createElement('span');
      mark.textContent = textOf(css.content, counts);
      const isPlaced = css.position === 'absolute';
      const look = copied.map((name) => [name, css.getPropertyValue(name)] as const);
      found.push(() => {
        for (const [name, value] of look) mark.style.setProperty(name, value);
        element.classList.add(`has-own-${side}`);
        // One that has a place of its own comes last, so that the first child is still the first for the style sheets.
        element[side === 'before' && !isPlaced ? 'prepend' : 'append'](mark);
      });
    }
  }
  // To look at one after another was added would lay out the page each time.
  for (const make of found) make();
}

function textOf(content: string, counts: ReadonlyMap<string, number>): string {
  const [, counter] = /^counter\(([\w-]+)/.exec(content) ?? [];
  const [text = '""'] = /^"(?:[^"\\]|\\.)*"/.exec(content) ?? [];
  return counter ? String(counts.get(counter) ?? 0) : text.slice(1, -1).replaceAll(/\\(.)/g, '$1');
}
