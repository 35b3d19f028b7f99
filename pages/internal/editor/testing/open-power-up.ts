import '../window/editor.css';
import { onTestFinished } from 'vitest';
import { page } from 'vitest/browser';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { EditorController } from '../canvas/EditorController.ts';
import type { PowerUp } from '../powerups/base/PowerUp.ts';
import { openTestEditor } from './openTestEditor.ts';

/** The XML of a power-up with its stored document. */
export const storedPowerUp = (type: string, property: string, data: string, { eid = 'k', x = 20, w = 632, h = 300 } = {}): string =>
  `<component type="${type}" eid="${eid}" cid="${eid}" x="${x}" y="60" w="${w}" h="${h}"><settings><property name="${property}" type="String">${data}</property></settings></component>`;

/** Opens a page of these components for Ada, until the power-up "k" among them has drawn. */
export async function openPowerUp<Kind extends { readonly width: number }>(components: string, role: 'Owner' | 'Reviewer' = 'Owner') {
  const end = new AbortController();
  onTestFinished(() => {
    // Questions too: one that a failed test has left would hold back the dialogs of all that follow.
    for (const dialog of document.querySelectorAll('dialog')) dialog.close();
    end.abort();
  });
  class Controller extends EditorController {
    override readonly lifetime = end.signal;
  }
  const text = `<component type="Page" w="0" h="0"><settings></settings><children>${components}</children></component>`;
  const { editor } = await openTestEditor({ one: text }, undefined, role, {}, { Controller });
  QZ_UserSession.setUser({ username: 'ada@example.com', firstName: 'Ada', lastName: 'Byron' });
  document.body.append(editor.canvas.floats);
  editor.start();
  editor.zoomTo(1);
  const powerUp = editor.page?.getComponentByCID('k') as unknown as Kind;
  editor.showBox({ x: 0, y: 0, width: powerUp.width + 68, height: 400 });
  await editor.whenLoaded(60_000);
  const { ground } = powerUp as unknown as Pick<PowerUp, 'ground'>;
  // By its text, which the library would go by, it would be lost with the first change.
  ground.dataset.testid = 'inside';
  const all = (selector: string) => [...ground.querySelectorAll<HTMLElement>(selector)];
  return { editor, powerUp, inside: page.getByTestId('inside'), all };
}
