import { listWriter } from '../list-writer.ts';

export default listWriter({
  asked: 'QZ_SpinningWheel_ID',
  field: 'generatedwheel',
  items: 'options',
  textOf: String,
  itemFor: (text) => text,
});
