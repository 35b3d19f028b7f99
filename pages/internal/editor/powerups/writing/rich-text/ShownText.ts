import type { JSONContent } from '@tiptap/core';
import { drawRichText, type FormatLooks } from './looks.ts';

/** A document at rest. With each change only the blocks that are others now are drawn anew, so that frames and players go on. */
export class ShownText {
  readonly element = Object.assign(document.createElement('div'), { className: 'written-text', dir: 'auto' });
  private blocks: readonly string[] = [];

  constructor(private readonly looks: FormatLooks) {}

  show({ content = [] }: JSONContent): HTMLElement {
    const { element, blocks: before } = this;
    const now = content.map((block) => JSON.stringify(isHeading(block) ? { ...block, attrs: { ...block.attrs, id: '' } } : block));
    const most = Math.min(before.length, now.length);
    let [start, end] = [0, 0];
    while (start < most && before[start] === now[start]) start++;
    while (end < most - start && before.at(-1 - end) === now.at(-1 - end)) end++;
    for (let index = start; index < before.length - end; index++) element.children[start]?.remove();
    const next = element.children[start] ?? null;
    for (const block of content.slice(start, now.length - end)) element.insertBefore(drawRichText(block, this.looks), next);
    this.blocks = now;
    // One whose id is not stored has another each time.
    for (const [index, block] of content.entries()) {
      const shown = isHeading(block) && element.children[index];
      if (shown instanceof HTMLElement && shown.dataset.id !== block.attrs?.id) shown.dataset.id = block.attrs?.id;
    }
    return element;
  }
}

const isHeading = ({ type }: JSONContent): boolean => type === 'heading';
