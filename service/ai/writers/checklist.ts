import { checklist } from '#contract/ai/list.ts';
import { listWriter } from '../lines/list-writer.ts';

const tick = /^\[( |x)\]\s*/i;
const lineOf = (task: unknown, isDone: unknown) => `[${isDone ? 'x' : ' '}] ${task}`;

/** A task that is done says so in its line, so that the model can tick it. */
export default listWriter({
  asked: 'QZ_CheckList_ID',
  answers: checklist,
  textsIn: ({ items }) => items.map((item) => (typeof item === 'string' ? lineOf(item, false) : lineOf(item.task, item.done))),
  field: 'generatedtodo',
  items: 'data',
  textOf: (task) => lineOf(Object(task).item, Object(task).checked),
  itemFor(text, before) {
    const [, mark] = tick.exec(text) ?? [];
    return { item: text.replace(tick, ''), checked: mark ? mark !== ' ' : Object(before).checked === true };
  },
});
