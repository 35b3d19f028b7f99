import { expect, test } from 'vitest';
import { catalogText } from '../pages/internal/editor/components/powerups/wireframe/drawing/catalogue.ts';
import { render } from '../pages/internal/editor/components/powerups/wireframe/drawing/screen.ts';

test('screens are drawn, and agents told of the widgets, also where there is no page', () => {
  const nodes = [{ id: 'go', type: 'button', x: 20, y: 20, w: 140, h: 40, props: { text: 'Sign up' } }];
  expect(render({ nodes }, { device: 'phone', theme: 'sketch' })).toContain('>Sign up</text>');
  expect(catalogText()).toContain('button (140x40)');
});
