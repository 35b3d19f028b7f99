/*
 * Builds a button that shows the head at one end of a path and opens a popover with a button for
 * each head. A stored value is a head's name followed by its side, such as "arrowLeft". `headOf`
 * takes the side off to find the current head, and a choice puts it back on before it is written.
 */
import { html, render, type TemplateResult } from 'lit';
import { linesThrough } from '#common/utils/points.ts';
import type { Property } from '#common/widgets/fields/property.ts';
import { closePopovers, openPopover } from '#common/widgets/popover.ts';
import { drawHead, type HeadName, heads, placeHead } from '../base/heads.ts';
import { headOf } from './draw-path.ts';

type Ending = 'Left' | 'Right';

/** Shows the head of one end, and offers the others. */
export function headBox<End extends Ending>(
  label: string,
  end: End,
  { value = 'noArrow' as never, write }: Property<`${HeadName}${End}`>,
): TemplateResult {
  const open = ({ currentTarget }: Event) => {
    const list = Object.assign(document.createElement('div'), { className: 'qz-popover editor-heads', role: 'dialog', ariaLabel: label });
    const choose = (name: HeadName) => {
      closePopovers(list.parentElement ?? undefined);
      write(`${name}${end}`);
    };
    const button = (name: HeadName) =>
      html`<button class="qz-tool" aria-label=${heads[name].label} aria-pressed=${name === headOf(value)} @click=${() => choose(name)}>${sample(name, end)}</button>`;
    // Rendered once for each opening, so the pressed button reflects the value at that moment; a
    // choice closes the list.
    render((Object.keys(heads) as HeadName[]).map(button), list);
    openPopover(currentTarget as HTMLElement, list);
  };
  return html`<button class="qz-btn" aria-label=${label} data-tooltip aria-haspopup="dialog" @click=${open}>${sample(headOf(value), end)}</button>`;
}

function sample(name: HeadName, end: Ending): TemplateResult {
  // A left head has its tip at x 1 and its line coming from 43; a right one is the mirror image.
  const [tip, tail] = (end === 'Left' ? [1, 43] : [43, 1]).map((x) => ({ x, y: 8 })) as [
    { x: number; y: number },
    { x: number; y: number },
  ];
  const head = placeHead(name, tip, tail, 2);
  return html`<svg class="editor-head" aria-hidden="true"><path d=${linesThrough([tail, head.neck])} />${drawHead(head)}</svg>`;
}
