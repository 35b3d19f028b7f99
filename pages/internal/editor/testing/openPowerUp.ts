/*
 * Builds the XML of a page with one power-up, opens it in a test editor and gives access to what
 * its iframe has drawn. The editor starts, zooms, shows the box around the power-up and waits for
 * loading before the frame is looked up. pullBy sends pointer events straight to an element of
 * such a frame, wherever the real pointer is.
 */
import '../../../styles/index.css';
import '../window/editor.css';
import { onTestFinished } from 'vitest';
import { page } from 'vitest/browser';
import { encodeDocument } from '../../../../contract/powerups/frame.ts';
import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import { closeDialogs } from '../../common/widgets/dialog.ts';
import { EditorController } from '../canvas/EditorController.ts';
import type { PowerUp } from '../components/powerups/base/PowerUp.ts';
import { openTestEditor } from './openTestEditor.ts';

export interface StoredPowerUp {
  readonly type: string;
  readonly width: number;
  readonly height: number;
  /** Its documents, by their properties. */
  readonly documents: Record<string, unknown>;
}

/** An editor with one power-up, whose page is drawn. It ends with the test. */
export async function openPowerUp<Kind extends Pick<PowerUp, 'frame'>>(stored: StoredPowerUp, role: 'Owner' | 'Reviewer' = 'Owner') {
  const end = new AbortController();
  // Registered first, so that dialogs close and the lifetime ends also when a later step of the
  // opening fails.
  onTestFinished(() => {
    closeDialogs();
    end.abort();
  });
  class Controller extends EditorController {
    override readonly lifetime = end.signal;
  }
  const { type, width, height, documents } = stored;
  const properties = Object.entries(documents).map(
    ([name, value]) => `<property name="${name}" type="String">${encodeDocument(value)}</property>`,
  );
  const component = `<component type="${type}" eid="p" cid="p" x="20" y="60" w="${width}" h="${height}"><settings>${properties.join('')}</settings></component>`;
  const one = `<component type="Page" w="0" h="0"><settings></settings><children>${component}</children></component>`;
  const { editor } = await openTestEditor({ one }, undefined, role, {}, { Controller });
  QZ_UserSession.setUser({ username: 'ada@example.com', firstName: 'Ada', lastName: 'Byron' });
  document.body.append(editor.canvas.floats);
  editor.start();
  editor.zoomTo(1);
  // For 600 by 300 the power-up, at 20 and 60, ends at 620 and 360; the box of 640 by 380 leaves
  // 20 beyond it.
  editor.showBox({ x: 0, y: 0, width: width + 40, height: height + 80 });
  await editor.whenLoaded(25_000);
  const powerUp = editor.page?.getComponentByCID('p') as unknown as Kind;
  const inside = page.frameLocator(page.elementLocator(powerUp.frame.element as HTMLIFrameElement));
  // Asks the frame's document anew at each call; without such a document the list is empty.
  const all = (selector: string) => [...(powerUp.frame.element?.contentDocument?.querySelectorAll<HTMLElement>(selector) ?? [])];
  return { editor, powerUp, inside, all };
}

/** Presses the middle of an element of a frame, moves the pointer that far, and lets go. */
export function pullBy(element: HTMLElement | undefined, dx: number, dy: number): void {
  // Without an element nothing is sent. One at x 10 and 40 wide is pressed at 30; with dx 5 it is
  // let go at 35.
  const { x = 0, y = 0, width = 0, height = 0 } = element?.getBoundingClientRect() ?? {};
  const point = (type: string, way: number) =>
    element?.dispatchEvent(
      new PointerEvent(type, { bubbles: true, clientX: x + width / 2 + dx * way, clientY: y + height / 2 + dy * way }),
    );
  point('pointerdown', 0);
  point('pointermove', 1);
  point('pointerup', 1);
}
