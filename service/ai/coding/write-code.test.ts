/*
 * Checks what `withStyles` puts into a page, also on a second pass, and that code without a
 * framework comes back unchanged.
 */
import { expect, test } from 'vitest';
import { codeTypeOf } from '#contract/code-types.ts';
import { withStyles } from './write-code.ts';

test('a page loads its framework and its own fonts once; other code has neither', () => {
  const page = '<html><head><title>Fair</title></head><body>Fair</body></html>';
  const once = withStyles(page, codeTypeOf('ct_bootstrap'), ['Open Sans', 'Lobster"><script>']);
  expect(once).toContain('/open-sans/700.css');
  expect(once).toContain('<style>body { font-family: "Open Sans", sans-serif }</style>');
  expect(once).not.toContain('<script>');
  // The link from the first pass is taken out before the new one goes in, which leaves one.
  expect(withStyles(once, codeTypeOf('ct_bootstrap'), []).match(/bootstrap\.min\.css/g)).toHaveLength(1);
  expect(withStyles('struct Fair {}', codeTypeOf('ct_ios_sdk'), ['Lobster'])).toBe('struct Fair {}');
});
