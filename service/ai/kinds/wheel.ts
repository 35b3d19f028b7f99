/*
 * Configures `listKind` for items that are plain texts, passed through unchanged.
 */
import { listKind } from '../list-kind.ts';

export default listKind({
  asked: 'QZ_SpinningWheel_ID',
  field: 'generatedwheel',
  items: 'options',
  textOf: String,
  itemFor: (text) => text,
});
