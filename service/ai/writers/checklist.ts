import { listWriter } from '../list-writer.ts';

const tick = /^\[( |x)\]\s*/i;

/** A task that is done says so in its line, so that the model can tick it. */
export default listWriter({
  asked: 'QZ_CheckList_ID',
  field: 'generatedtodo',
  items: 'data',
  textOf: (task) => `[${Object(task).checked ? 'x' : ' '}] ${Object(task).item}`,
  itemFor(text, before) {
    const [, mark] = tick.exec(text) ?? [];
    return { item: text.replace(tick, ''), checked: mark ? mark !== ' ' : Object(before).checked === true };
  },
});
