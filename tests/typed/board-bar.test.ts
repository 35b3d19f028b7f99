import { expect, test } from 'vitest';
import { fromBar, walkEditor } from './walk-editor.ts';

test.runIf(process.env.QZ_WALK)(
  'what is typed anywhere that one reaches from the bar of a board is there again, however one leaves',
  async () => {
    expect(await walkEditor('mindcove', 3, fromBar)).toEqual([]);
  },
);
