import type { Answered, AnswerField } from '#contract/ai/answers.ts';
import { readObject } from '#contract/rooms/tally.ts';
import { closeToolbarOf } from '../../base/GeneratingToolbar.ts';
import type { OptionOrigins } from './Choosing.ts';
import type { Widget } from './Widget.ts';

/**
 * Takes the AI's answer: a JSON text in `field`, with a title and a list, and where that was changed with `from` where each has stood.
 * With `replace` it is an undo step.
 * False for an answer that is none, which changes nothing.
 */
export function takeListAnswer(
  widget: Widget & { text: string },
  [reply, replace]: readonly [Answered, boolean],
  [field, listName]: readonly [AnswerField, string],
  store: (list: unknown[], from: OptionOrigins | undefined) => void,
): boolean {
  const { editor } = widget;
  const isSelected = editor?.selectedItems.includes(widget);
  const { title, [listName]: list, from } = readObject(reply.data?.[field]);
  if (!Array.isArray(list)) return false;
  closeToolbarOf(widget);
  const undo = widget.onPage?.undo;
  const last = undo?.at(-1);
  widget.edit(() => {
    if (typeof title === 'string') widget.text = title;
    store(
      list,
      Array.isArray(from) ? list.map((_, index) => (Number.isInteger(from[index]) ? Number(from[index]) : undefined)) : undefined,
    );
  });
  // The user may have gone to another page while the answer was on its way.
  if (!replace && undo?.at(-1) !== last) undo?.pop();
  if (isSelected) editor?.selectItems([widget]);
  return true;
}
