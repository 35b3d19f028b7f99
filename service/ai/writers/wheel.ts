import { titledList } from '#contract/ai/list.ts';
import { listWriter } from '../lines/list-writer.ts';

export default listWriter({
  asked: 'QZ_SpinningWheel_ID',
  answers: titledList,
  textsIn: ({ items }) => items,
  field: 'generatedwheel',
  items: 'options',
  textOf: String,
  itemFor: (text) => text,
});
