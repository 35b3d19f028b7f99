import { expect, test } from 'vitest';
import { z } from 'zod';
import { jsonOf } from '#contract/shapes.ts';
import { parseJSON } from './parse-json.ts';

test('many small values are refused before they take the memory; a long text is not', () => {
  expect(() => parseJSON(`[${'[],'.repeat(5_000_000)}0]`)).toThrow('too many values');
  const text = { page: '"[,\\{'.repeat(1_000_000), 'a\\': ['\\"', 1] };
  expect(parseJSON(JSON.stringify(text))).toEqual(text);
  expect(() => parseJSON('{"a')).toThrow(SyntaxError);
  // A text that holds JSON itself may hide them.
  expect(jsonOf(z.unknown()).safeParse(`[${'{},'.repeat(5_000_000)}0]`).success).toBe(false);
});
