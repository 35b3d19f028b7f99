/*
 * Runs listPublicProjects on a plain object that has just the fields it reads, once for each kind
 * of item. Either the label is selected or the notice appears, never both.
 */
import { expect, test, vi } from 'vitest';
import { spaceOpeningOperations } from './opening.ts';

test.each([
  ['a drawing', { projectType: 'uidrawing', share: true }, true],
  ['a design file', { projectType: 'designfile', share: true }, true],
  ['a power-up alone', { projectType: 'powerup', share: true }, false],
  ['a drawing without a link', { projectType: 'uidrawing', share: false }, false],
])('the public projects of a workspace with %s', (_, item, areShown) => {
  const selectLabel = vi.fn();
  const atelion = { openSpace: { id: 'plans', projects: [item] }, labelController: { selectLabel } };
  spaceOpeningOperations.listPublicProjects.call(atelion as never);
  expect(selectLabel.mock.calls).toEqual(areShown ? [['qzLabelItempublicprojects']] : []);
  expect(document.body.textContent?.includes("You don't have public projects to view.")).toBe(!areShown);
  // The notice stays in the document and would otherwise be found by the next case.
  document.body.replaceChildren();
});
